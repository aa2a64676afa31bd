/*
 * Gathers the commands for focus, caret and selection under the names by which they are called,
 * and adds the plugin that draws the selection while the editor is without the focus. The
 * virtualselection command only leaves a meta on a transaction; the plugin's state reads it, so
 * one is of no use without the other.
 */
import { inUndoSteps } from '../../base/commands/undoSteps';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { deleteCommand } from './deleteCommand';
import {
  activeCommand,
  blurCommand,
  contextMenuDomCommand,
  focusCommand,
  focusedInputCommand,
} from './focusCommands';
import {
  caretLocationCommand,
  clearSelectionCommand,
  hasSelectionCommand,
  selectAllCommand,
  selectEndCommand,
  selectionCommand,
  setRangeInMouseCommand,
} from './selectionCommands';
import { virtualCursorPlugin, virtualSelectionCommand } from './virtualCursorPlugin';

/** Where the writer is: the focus, the selection, and its picture while a panel has the focus. */
export const selectionFeature: EditorFeature = {
  commands: inUndoSteps({
    delete: deleteCommand,
    selectall: selectAllCommand,
    selection: selectionCommand,
    setselectionatend: selectEndCommand,
    clearselection: clearSelectionCommand,
    caretlocation: caretLocationCommand,
    setRangeInCurrMouse: setRangeInMouseCommand,
    focus: focusCommand,
    blur: blurCommand,
    active: activeCommand,
    focusedinput: focusedInputCommand,
    contextmenudom: contextMenuDomCommand,
    hasselection: hasSelectionCommand,
    virtualselection: virtualSelectionCommand,
  }),
  // Built anew at each call, so editors don't share a plugin instance.
  plugins: () => [virtualCursorPlugin()],
};
