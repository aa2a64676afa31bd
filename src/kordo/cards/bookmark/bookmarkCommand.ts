import { EditorState, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { addressRuns } from '../../../common/trust/addresses';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import type { CommandModule, Dispatch } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { findAncestorPos } from '../../base/document/findNodes';
import { type KeptRange, keepRange } from '../../base/document/keptRanges';
import { linkAroundSelection } from '../../base/document/linkMarks';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { dismissBookmarkPopover, showBookmarkLoadingStatus } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { insertCardAtCaret } from '../insertCard';

const isBookmark = (name: string | undefined) => name === 'bookmark';
const isShared = () => !!editorStore.getState().noteInformation.realtime;

interface Card {
  href?: string;
  hash?: string;
  [field: string]: unknown;
}

/** The card that the host was asked for. Until its answer comes the writer may have gone elsewhere. */
let asked: { url: string; place: KeptRange; note: object } | undefined;

/** Keeps the place of a card that the host will bring: that of the link it is made from, or the selection. */
export function expectCard(view: EditorView, url: string, isLink: boolean): void {
  const { from, to } = (isLink && linkAroundSelection(view.state)) || view.state.selection;
  asked?.place.drop();
  asked = { url, place: keepRange(view, from, to), note: noteLives.current };
}

/** A card that was asked for in another note isn't for this one. */
function isForEarlierNote({ href }: Card): boolean {
  if (!asked || asked.url !== href || asked.note === noteLives.current) return false;
  asked = undefined;
  return true;
}

function placeOf({ href }: Card): KeptRange | undefined {
  if (!asked || asked.url !== href) return;
  const { place } = asked;
  place.drop();
  asked = undefined;
  return place;
}

function insert(state: EditorState, dispatch: Dispatch, card: Card): void {
  const node = state.schema.nodes.bookmark.create(card);
  const { doc, selection } = state;
  const place = placeOf(card);
  if (!place || place.isGone || (place.from === selection.from && place.to === selection.to))
    dispatch(insertCardAtCaret(state, node));
  else {
    const asItWas = TextSelection.between(doc.resolve(place.from), doc.resolve(place.to));
    const tr = insertCardAtCaret(EditorState.create({ doc, selection: asItWas }), node);
    dispatch(tr.setSelection(selection.map(tr.doc, tr.mapping)));
  }
  if (platform.getIsMobile()) analyticsHelper('insert_block_bookmark_suc', 'note_editor_block');
}

/** Puts the card in the place of the link that it was made from. */
function transform(state: EditorState, dispatch: Dispatch, card: Card): void {
  const place = placeOf(card);
  const link = place ?? linkAroundSelection(state);
  const { tr, schema } = state;
  if (link && !place?.isGone) tr.replaceRangeWith(link.from, link.to, schema.nodes.bookmark.create(card));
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
      asked?.place.drop();
      asked = undefined;
    } else if (type === 'insert' || type === 'transform') {
      if (isForEarlierNote(card)) return false;
      (type === 'insert' ? insert : transform)(state, dispatch, card);
      if (editorStore.getState().bookmarkPopover.show) dispatchToStore(dismissBookmarkPopover());
    } else if (type === 'update') update(state, dispatch, card);
    else if (!type || type === 'create') tell({ type: 'create' });
    return true;
  },
};
