/*
 * Two link commands for the host: one removes links, the other hands link details on. Called
 * without dispatch, both answer true and change nothing.
 */
import type { CommandModule } from '../base/commands/commandModule';
import { removeLink, selectionHasLink } from '../base/document/linkMarks';
import { pluginKeys } from '../base/editor/pluginKeys';
import { leaveText } from '../base/writer/leaveSelection';
import type { LinkMeta } from './linkPopoverPlugin';

export const unlinkCommand: CommandModule = {
  execCommand({ state, dispatch, view }) {
    if (!dispatch) return true;
    const tr = removeLink(state.tr, view);
    // The caret leaves the text only if a link was really removed; otherwise the transaction goes
    // out as it is.
    dispatch(tr.docChanged ? leaveText(tr) : tr);
    return true;
  },
  queryCommandValue: ({ state }) => selectionHasLink(state),
};

/** Passes what the host knows about a link to the popover, or asks for the knowledge-graph panel. */
export const linkInfoCommand: CommandModule<LinkMeta['payload'] & { graph?: unknown }> = {
  execCommand({ value, state, dispatch }) {
    if (!dispatch) return true;
    // The graph panel is reached by a window event, so the editor's state gets no transaction
    // here.
    if (value?.graph) window.dispatchEvent(new CustomEvent('showLinkInfo', { detail: value }));
    else {
      const meta: LinkMeta = { updateLinkInfo: true, payload: value };
      dispatch(state.tr.setMeta(pluginKeys.link, meta));
    }
    return true;
  },
};
