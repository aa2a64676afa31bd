import type { EditorState } from 'prosemirror-state';
import { addressRuns } from '../../../common/trust/addresses';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import type { CommandModule, Dispatch } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { findAncestorPos } from '../../base/document/findNodes';
import { linkAroundSelection } from '../../base/document/linkMarks';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { showBookmarkLoadingStatus } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { insertCardAtCaret } from '../insertCard';

const isBookmark = (name: string | undefined) => name === 'bookmark';
const isShared = () => !!editorStore.getState().noteInformation.realtime;

interface Card {
  href?: string;
  hash?: string;
  [field: string]: unknown;
}

function insert(state: EditorState, dispatch: Dispatch, card: Card): void {
  dispatch(insertCardAtCaret(state, state.schema.nodes.bookmark.create(card)));
  if (platform.getIsMobile()) analyticsHelper('insert_block_bookmark_suc', 'note_editor_block');
}

/** Puts the card in the place of the link that it was made from. */
function transform(state: EditorState, dispatch: Dispatch, card: Card): void {
  const link = linkAroundSelection(state);
  const { tr, schema } = state;
  if (link) tr.replaceRangeWith(link.from, link.to, schema.nodes.bookmark.create(card));
  dispatch(tr);
}

/** The linked page has changed: the selected card shows what it says now. */
function update(state: EditorState, dispatch: Dispatch, card: Card): void {
  const { $from } = state.selection;
  const $card = isBookmark($from.nodeAfter?.type.name)
    ? $from
    : findAncestorPos($from, node => isBookmark(node.type.name));
  const attrs = $card?.nodeAfter?.attrs;
  if (!$card || !attrs || attrs.hash === card.hash || attrs.href !== card.href) return;
  dispatch(state.tr.setNodeMarkup($card.pos, null, { ...attrs, ...card }));
}

export const bookmarkCommand: CommandModule<
  Card & { type?: string; url?: string; error?: { type: string } }
> = {
  execCommand({ value, state, dispatch }) {
    const { type, url, error, ...fields } = value ?? {};
    if (!error && type === 'update' && isShared()) return false;
    if (addressRuns(url ?? fields.href)) return false;
    if (!dispatch) return true;
    dispatchToStore(showBookmarkLoadingStatus(false));
    const tell = (meta: object) => dispatch(state.tr.setMeta(pluginKeys.bookmark, meta));
    const card: Card = url === undefined ? fields : { ...fields, href: url };
    if (error) {
      if (['network', 'invalid', 'other'].includes(error.type)) tell({ error: error.type });
    } else if (type === 'insert') insert(state, dispatch, card);
    else if (type === 'transform') transform(state, dispatch, card);
    else if (type === 'update') update(state, dispatch, card);
    else if (!type || type === 'create') tell({ type: 'create' });
    return true;
  },
};
