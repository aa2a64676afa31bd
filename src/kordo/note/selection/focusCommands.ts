/*
 * Moves the focus into and out of the note, switches editing on and off, and reports which field
 * or context menu is in use. A call without dispatch is a dry run: the focus, blur and active
 * commands then answer without touching the page or the store. Focusing and blurring are refused
 * while the view is not editable, so setEditable has to come first on a note that is still
 * read-only.
 */
import type { EditorState } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { contextMenuTracker } from '../../base/page/contextMenuTracker';
import { focusChildNode } from '../../base/page/domNodes';
import { isInsideTextInput } from '../../base/page/textFields';
import { updateEditable } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { pickedCellAround } from '../../base/tables/cellTypeInfo';
import { focusCaret } from '../../base/writer/focusCaret';

/** In a date or member cell of a smart table there is nothing to type: a phone's keyboard stays away. */
const inCellWithoutTyping = ({ selection }: EditorState): boolean =>
  selection.empty && pickedCellAround(selection.$from) !== null;

/**
 * False means that the caret was not or would not be placed. The mobile checks come before the
 * dry-run answer, so a dry run gives the same refusals as a real call.
 */
export function focusEditor(state: EditorState, view: EditorView | undefined, isDryRun = false): boolean {
  if (!view?.editable) return false;
  const { selection } = state;
  if (platform.getIsMobile()) {
    // A selection of whole table columns counts as done without calling focusCaret.
    if (selection instanceof CellSelection && selection.isColSelection()) return true;
    if (inCellWithoutTyping(state)) return false;
  }
  if (isDryRun) return true;
  return focusCaret(view);
}

export const focusCommand: CommandModule = {
  execCommand: ({ state, dispatch, view }) => focusEditor(state, view, !dispatch),
  queryCommandValue: ({ view }) => view.hasFocus(),
};

export const blurCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    if (!view?.editable) return false;
    if (!dispatch) return true;
    const { activeElement } = document;
    // Code is a field of its own in the note.
    if (view.dom.contains(activeElement)) (activeElement as HTMLElement).blur();
    else fieldInUse()?.blur();
    // True even if no field had the focus, since the wanted state is reached either way.
    return true;
  },
};

/** Makes the note editable or read-only, and marks it as loaded. */
export function setEditable(view: EditorView, value: unknown): void {
  // The host may send the flag as text: true and 'true' allow editing, while anything else, 1 or
  // undefined for example, makes the note read-only.
  const editable = value === true || value === 'true';
  noteLives.current.access.setByHost(editable);
  dispatchToStore(updateEditable(editable));
  // Dispatched at the first call only: once the editor plugin's state says loaded, later switches
  // leave the document state alone.
  if (!pluginKeys.editor.getState(view.state)?.loaded)
    view.dispatch(view.state.tr.setMeta(pluginKeys.editor, { loaded: true }));
}

export const activeCommand: CommandModule = {
  execCommand({ value, dispatch, view }) {
    if (dispatch) setEditable(view, value);
    return true;
  },
  queryCommandValue: ({ view }) => view.editable,
};

export const focusedInputCommand: CommandModule = {
  queryCommandValue({ view }) {
    const node = focusChildNode(document.getSelection());
    const { activeElement } = document;
    // The focus and the page's selection can name different elements of one field, so either may
    // contain the other.
    const isCommentEditor =
      view.editable &&
      isInsideTextInput(node) &&
      !!activeElement?.classList.contains('__commentEditor__') &&
      (node === activeElement || activeElement.contains(node) || !!node?.contains(activeElement));
    return isCommentEditor ? 'commentEditor' : '';
  },
};

export const contextMenuDomCommand: CommandModule = {
  execCommand: ({ dispatch }) => !dispatch || contextMenuTracker.getRecord(),
  queryCommandValue: () => contextMenuTracker.getRecord(),
};
