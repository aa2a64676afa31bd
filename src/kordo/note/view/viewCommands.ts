import type { EditorView } from 'prosemirror-view';
import { applyFoldedBlocks, FoldState } from '../../base/blocks/foldedBlocks';
import type { CommandModule } from '../../base/commands/commandModule';
import { focusTitle } from '../../base/editor/noteHeader';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/editor/pageCommands';
import { asUpkeep } from '../../base/editor/sharedMetas';
import { windowCoords } from '../../base/geometry/domGeometry';
import { nativeLog } from '../../base/log/nativeLog';
import { applyThemeVariables } from '../../base/looks/themeVariables';
import { showPageLayers } from '../../base/page/pageLayers';
import {
  type BiDirectionalLinkState,
  hideMobileContainer,
  loadBiDirectionalLinkPage,
  setDarkmode,
  setDiffModeState,
  setNavbarState,
  showBiDirectionalLinkPage,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';

/** A command that only acts on the page, and always can. */
const pageCommand = (act: (view: EditorView) => void): CommandModule => ({
  execCommand({ dispatch, view }) {
    if (dispatch) act(view);
    return true;
  },
});

/** As if the sheet were pulled down. */
export const hideSmartTableMenuCommand = pageCommand(() => {
  const { state, onLeave } = editorStore.getState().mobileContainer.menus;
  if (state === 'on') onLeave?.();
  dispatchToStore(hideMobileContainer());
});

export const focusHeaderCommand = pageCommand(focusTitle);

/** Code is a field of its own in the note. */
export const unselectCommand = pageCommand(view => {
  (document.activeElement?.closest<HTMLElement>('.cm-content') ?? view.dom).blur();
});

/** The name of an audio mark counts once its field is left. */
export const confirmAudioMarkCommand = pageCommand(() => {
  const field = document.querySelector<HTMLInputElement>('vq-note input[type="text"]');
  field?.blur();
  // The browser doesn't tell of it while another window has the focus.
  if (!document.hasFocus()) field?.dispatchEvent(new FocusEvent('blur'));
});

const linkPageActions = { setup: showBiDirectionalLinkPage, update: loadBiDirectionalLinkPage };

/** The notes that link to this one, and those that it links to. */
export const graphCommand: CommandModule<Omit<BiDirectionalLinkState, 'visible'>> = {
  execCommand({ value, dispatch }) {
    const { type = '', currentNodeGuid, nodes, edges } = value ?? {};
    const isKnown = Object.hasOwn(linkPageActions, type);
    if (!dispatch) return isKnown;
    if (!isKnown) throw new Error('Invalid parameters');
    const show = linkPageActions[type as keyof typeof linkPageActions];
    dispatchToStore(show({ type, currentNodeGuid, nodes, edges }));
    return true;
  },
};

/** Where an end of the selection is, for an interface that the host puts beside it. */
export const selectionCoordsCommand: CommandModule = {
  queryCommandValue({ value, state: { selection }, view }) {
    const pos = value === 'from' ? selection.from : selection.to;
    const { left, right, top, bottom } = windowCoords(view, pos);
    const page = view.domAtPos(pos)?.node.ownerDocument?.defaultView;
    const offset = page ? { top: top + page.scrollY, left: left + page.scrollX } : { top: 0, left: 0 };
    return { offset, left, right, top, bottom };
  },
  queryCommandEnabled: () => false,
};

/** Shows the note for comparison: all of it, with nothing that could change it. */
export const diffModeCommand: CommandModule = {
  execCommand({ state: { tr }, dispatch }) {
    if (!dispatch) return true;
    dispatch(asUpkeep(applyFoldedBlocks(tr, undefined, FoldState.Open)));
    pageCommands().execCommand('active', false);
    dispatchToStore(setNavbarState(true));
    dispatchToStore(setDiffModeState({ enabled: true }));
    showPageLayers(false);
    noteLives.current.onEnd(() => dispatchToStore(setDiffModeState({ enabled: false })));
    return true;
  },
};

export const darkModeCommand: CommandModule = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    const dark = value === true || value === 'true';
    dispatchToStore(setDarkmode(dark));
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
