import type { ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import type { DragRecord } from '../base/editor/viewHooks';
import type { ResourceRecord } from '../base/resources/ResourceManager';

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

declare module 'prosemirror-view' {
  interface EditorProps<P> {
    /** Adapts what is pasted; every plugin's answer goes to the next. */
    transformPastedSlice?(this: P, slice: Slice, view: EditorView, options: PasteOptions): Slice;
  }
}
