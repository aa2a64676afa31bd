/*
 * Page-wide switches that leave the document alone: one sets dark mode through the store, the
 * other the verbosity of the native log. A call without dispatch changes nothing and answers true.
 */
import type { CommandModule } from '../../../base/commands/commandModule';
import { nativeLog } from '../../../base/log/nativeLog';
import { setDarkmode } from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import { storeSelectors } from '../../../base/store/storeSelectors';

export const darkModeCommand: CommandModule = {
  execCommand(_name, value, _state, dispatch) {
    // Just true and the string 'true' switch it on; other values, 1 included, switch it off.
    if (dispatch) dispatchToStore(setDarkmode(value === true || value === 'true'));
    return true;
  },
  queryCommandValue: () => storeSelectors.isDarkmodeEnabled(),
};

/** Whether the host keeps the page's log in full. */
export const saveLogInfoCommand: CommandModule = {
  execCommand(_name, value, _state, dispatch) {
    if (dispatch) nativeLog.setVerboseLog(value === true || value === 'true');
    return true;
  },
};
