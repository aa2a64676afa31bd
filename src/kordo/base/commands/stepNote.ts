import { redo, undo } from 'prosemirror-history';
import type { EditorState, Transaction } from 'prosemirror-state';
import { pluginKeys } from '../editor/pluginKeys';

/** Takes one step through the note's history; of a shared note each writer has a history of his own. */
export function stepNote(
  state: EditorState,
  dispatch: ((tr: Transaction) => void) | undefined,
  direction: 'undo' | 'redo',
): void {
  const shared = pluginKeys.yUndo.getState(state)?.undoManager;
  if (shared) shared[direction]();
  else (direction === 'undo' ? undo : redo)(state, dispatch);
}
