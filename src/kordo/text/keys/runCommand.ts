import type { EditorState } from 'prosemirror-state';
import type { Dispatch } from '../../base/commands/commandModule';
import type { CommandName } from '../../base/commands/commandNames';
import { getEditorInstance } from '../../base/editor/editorInstance';

/** Runs a command of the editor's table on a state of the caller's own. */
export function runCommand(
  name: CommandName,
  state: EditorState,
  dispatch: Dispatch | undefined,
  value?: unknown,
): boolean {
  const editor = getEditorInstance();
  if (!dispatch || !editor) return !dispatch;
  return !!editor.commands.execs.get(name)?.(name, value, state, dispatch, editor.view);
}
