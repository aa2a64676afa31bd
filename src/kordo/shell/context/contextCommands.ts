import type { CommandModule } from '../../base/commands/commandModule';
import {
  type ContextRecord,
  cleanContextInfo,
  cleanContextRecommend,
  setContextInfo,
  setContextRecommend,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

const isEmpty = (value: ContextRecord | undefined) => Object.keys(value ?? {}).length === 0;

/** The host's finds for the note; an empty object takes them away. */
export const contextCommand: CommandModule = {
  execCommand(_name, value, _state, dispatch) {
    if (dispatch && !editorStore.getState().diffMode.enabled)
      dispatchToStore(isEmpty(value) ? cleanContextRecommend() : setContextRecommend(value));
    return true;
  },
};

/** What explains those finds. */
export const contextInfoCommand: CommandModule = {
  execCommand(_name, value, _state, dispatch) {
    if (dispatch) dispatchToStore(isEmpty(value) ? cleanContextInfo() : setContextInfo(value));
    return true;
  },
};
