/*
 * Two switches, for dark mode and for verbose logging, that take true or 'true' as on and any
 * other value, undefined included, as off.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { nativeLog } from '../../base/log/nativeLog';
import { applyThemeVariables } from '../../base/looks/themeVariables';
import { setDarkmode } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';

export const darkModeCommand: CommandModule = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    const dark = value === true || value === 'true';
    dispatchToStore(setDarkmode(dark));
    // Store and theme variables get the same value, so the query below agrees with what the page
    // shows.
    applyThemeVariables(dark);
    return true;
  },
  queryCommandValue: () => storeSelectors.isDarkmodeEnabled(),
};

/** Whether the host keeps the page's log in full. */
export const saveLogInfoCommand: CommandModule = {
  execCommand({ value, dispatch }) {
    if (dispatch) nativeLog.setVerboseLog(value === true || value === 'true');
    return true;
  },
};
