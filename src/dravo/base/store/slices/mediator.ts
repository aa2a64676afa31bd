/*
 * Keeps which editor is active, whether it is locked and which apps are enabled.
 */
import { set } from '../../../../common/store/slice';
import { pageSlice } from '../pageSlice';

interface MediatorState {
  activeApp: string | null;
  editorLocked: boolean;
  enabledApps: Record<string, boolean>;
}

export const mediator = pageSlice<MediatorState>(
  () => ({ activeApp: null, editorLocked: false, enabledApps: {} }),
  {
    SET_ACTIVE_APP: set('activeApp'),
    // Changes one app's entry and leaves the others. An app never named here has no entry at all.
    SET_ENABLED_APP: (state, { appName, isEnabled }) => ({
      ...state,
      enabledApps: { ...state.enabledApps, [appName]: Boolean(isEnabled) },
    }),
    SET_EDITOR_LOCKED: set('editorLocked'),
  },
);
