import type { CommandModule } from '../../base/commands/commandModule';
import { focusTitle } from '../../base/editor/noteHeader';
import {
  type BiDirectionalLinkState,
  hideMobileContainer,
  loadBiDirectionalLinkPage,
  showBiDirectionalLinkPage,
} from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';

/** A command that only acts on the page, and always can. */
const pageCommand = (act: (view: HTMLElement) => void): CommandModule => ({
  execCommand({ dispatch, view }) {
    if (dispatch) act(view.dom);
    return true;
  },
});

export const hideSmartTableMenuCommand = pageCommand(() => dispatchToStore(hideMobileContainer()));

export const focusHeaderCommand = pageCommand(focusTitle);

export const unselectCommand = pageCommand(note => note.blur());

/** The name of an audio mark counts once its field is left. */
export const confirmAudioMarkCommand = pageCommand(() =>
  document.querySelector<HTMLInputElement>('vq-note input')?.blur(),
);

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
    const { left, right, top, bottom } = view.coordsAtPos(pos);
    const page = view.domAtPos(pos)?.node.ownerDocument?.defaultView;
    const offset = page ? { top: top + page.scrollY, left: left + page.scrollX } : { top: 0, left: 0 };
    return { offset, left, right, top, bottom };
  },
  queryCommandEnabled: () => false,
};
