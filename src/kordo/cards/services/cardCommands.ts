/*
 * Commands that put map cards and cloud drive files into the note and report this to analytics.
 * Both first refuse addresses that addressRuns flags. A call without dispatch is answered next,
 * before anything is changed or opened, so it only asks whether the command would run.
 */
import type { Attrs } from 'prosemirror-model';
import { NodeSelection } from 'prosemirror-state';
import { addressRuns } from '../../../common/trust/addresses';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import type { CommandModule } from '../../base/commands/commandModule';
import { showCreateMapPopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { insertCardAtCaret, insertCardAtSelection } from '../insertCard';

export const baiduMapCommand: CommandModule<Attrs> = {
  execCommand({ value, state, dispatch, view }) {
    if (addressRuns(value?.baiduLink)) return false;
    if (!dispatch) return true;
    // Without a card to insert, the popover is opened to ask for an address, and the note stays as
    // it is.
    if (!value) {
      dispatchToStore(showCreateMapPopover());
      return true;
    }
    dispatch(insertCardAtCaret(state, state.schema.nodes.baidumap.create(value)));
    view.focus();
    analyticsHelper('baidumap_create_suc', 'note_editor_block');
    return true;
  },
  queryCommandValue: ({ state: { selection } }) =>
    selection instanceof NodeSelection && selection.node.type.name === 'baidumap',
};

export const baiduPanCommand: CommandModule<Attrs[]> = {
  execCommand({ value: files, state, dispatch }) {
    // One flagged path refuses the whole batch, so files are never inserted in part.
    if (files?.some(({ path }) => addressRuns(path))) return false;
    if (!dispatch) return true;
    const { tr, schema } = state;
    const cards = (files ?? []).map(({ state: status, name, mime, size, path, icon = '' }) =>
      schema.nodes.baidupan.create({ state: status, name, mime, size, path, icon }),
    );
    // The cards go into the one transaction dispatched below.
    insertCardAtSelection(tr, state, ...cards);
    analyticsHelper('baidupan_add_files_suc', 'note_editor_block');
    dispatch(tr.scrollIntoView());
    return true;
  },
};
