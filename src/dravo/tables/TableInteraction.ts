import type { Editor } from '../base/editor/Editor';
import type { Cell } from './model/findTables';
import type { RangeState } from './selection/navigation';

/** What the keys and the pointer know of each other in an editor's tables. */
export class TableInteraction {
  gesture: 'resizing' | 'scrolling' | 'dragging' | null = null;
  /** The pointer is extending a selection of cells just now. */
  isExtending = false;
  /** Lines are being selected from a triple click on: a selection that is set anew would go on by letters. */
  isDrawingLines = false;
  /** For a moment after a press in a cell. */
  clicked = false;
  /** The cell of the last press, until the caret has followed. */
  activeCellCandidate: Cell | null = null;
  lastRangeState: RangeState | null = null;
}

const interactions = new WeakMap<Editor, TableInteraction>();

export function interactionOf(editor: Editor): TableInteraction {
  if (!interactions.has(editor)) interactions.set(editor, new TableInteraction());
  return interactions.get(editor)!;
}
