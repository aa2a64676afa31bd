import type { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { Dispatch } from '../../base/commands/commandModule';
import type { CommandName } from '../../base/commands/commandNames';
import { getEditorInstance } from '../../base/editor/editorInstance';

/** Runs a command of the editor's table on a state of the caller's own. */
export function runCommand(
  name: CommandName,
  value: unknown,
  state: EditorState,
  dispatch: Dispatch | undefined,
  view: EditorView | undefined,
): boolean {
  if (!dispatch || !view) return true;
  return !!getEditorInstance()?.commands.execs.get(name)?.(name, value, state, dispatch, view);
}
