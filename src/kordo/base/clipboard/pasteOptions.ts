import type { ResolvedPos } from 'prosemirror-model';
import type { DragRecord } from '../editor/viewHooks';
import type { ResourceRecord } from '../resources/ResourceManager';

/** What a paste, or a drop, brings and how it is to arrive. */
export interface PasteOptions {
  values?: { type: string; value: string }[];
  /** The text arrives without marks of its own. */
  matchStyle?: boolean;
  retainStyle?: boolean;
  select?: boolean;
  /** The content was copied or dragged inside this editor. */
  vqclipboard?: boolean;
  pasteValue?: string;
  type?: string;
  resources?: ResourceRecord[];
  tableType?: string;
  /** Where the content lands; the selection's start when absent. */
  $context?: ResolvedPos;
  /** Depth of the node that must hold the content; the one around the text block when absent. */
  depth?: number;
  drop?: boolean;
  /** The editor's own drag in progress. */
  dragging?: Partial<DragRecord> | null;
}
