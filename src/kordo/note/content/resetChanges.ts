import type { EditorState } from 'prosemirror-state';
import type { Dispatch } from '../../base/commands/commandModule';
import { pluginKeys } from '../../base/editor/pluginKeys';

/** Cancels the notice of a change that the host is about to hear of, or has just saved. */
export function resetChanges(state: EditorState, dispatch?: Dispatch): boolean {
  if (!dispatch || !pluginKeys.changes.getState(state)) return false;
  dispatch(state.tr.setMeta(pluginKeys.changes, 'reset'));
  return true;
}
