/*
 * Takes related content and its explanation from the host and puts them in the store, where the
 * panels read them. Nothing in the note's document changes.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import {
  type ContextInfoRecord,
  type ContextRecord,
  cleanContextInfo,
  cleanContextRecommend,
  setContextInfo,
  setContextRecommend,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

const hasMembers = <Value extends object>(value?: Value): value is Value =>
  Object.keys(value ?? {}).length > 0;

/** The host's finds for the note; an empty object takes them away. */
export const contextCommand: CommandModule<ContextRecord> = {
  execCommand({ value, dispatch }) {
    // Without dispatch the call only asks whether the command can run. While versions are compared
    // the finds are dropped, yet the answer is still true.
    if (dispatch && !editorStore.getState().diffMode.enabled)
      dispatchToStore(hasMembers(value) ? setContextRecommend(value) : cleanContextRecommend());
    return true;
  },
};

/** What explains those finds. */
export const contextInfoCommand: CommandModule<ContextInfoRecord> = {
  execCommand({ value, dispatch }) {
    if (dispatch) dispatchToStore(hasMembers(value) ? setContextInfo(value) : cleanContextInfo());
    return true;
  },
};
