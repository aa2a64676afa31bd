import { EditorState, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { addressRuns } from '../../../common/trust/addresses';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import type { CommandModule, Dispatch } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { findAncestorPos } from '../../base/document/findNodes';
import { type KeptRange, keepRange } from '../../base/document/keptRanges';
import { linkAroundSelection } from '../../base/document/linkMarks';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { dismissBookmarkPopover, showBookmarkLoadingStatus } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { belowPassage } from '../../base/writer/placeBelow';
import { HostRequest } from '../HostRequest';
import { insertCardAtCaret, insertCardBelow, replaceWithCard } from '../insertCard';

const isBookmark = (name: string | undefined) => name === 'bookmark';

interface Card {
  href?: string;
  hash?: string;
  [field: string]: unknown;
}

/**
 * The cards that the host was asked for, by address; the latest stands last. Answered ones stay, also when their note
 * ends: the host may answer again.
 */
const requests = new Map<string | undefined, HostRequest>();

function forget(url: string | undefined): void {
  requests.get(url)?.place.drop();
  requests.delete(url);
}

function forgetAnswered(): void {
  for (const [url, { isAnswered }] of requests) if (isAnswered) requests.delete(url);
}

/** Keeps the place of a card that the host will bring: that of the link it is made from, or the selection. */
export function expectCard(view: EditorView, url: string, isLink: boolean): void {
  const { from, to } = (isLink && linkAroundSelection(view.state)) || view.state.selection;
  forget(url);
  requests.set(url, new HostRequest(keepRange(view, from, to)));
}

function insert(state: EditorState, dispatch: Dispatch, card: Card, place?: KeptRange): void {
  const node = state.schema.nodes.bookmark.create(card);
  const { doc, selection } = state;
  if (!place || (place.from === selection.from && place.to === selection.to && !place.isGone))
    dispatch(insertCardAtCaret(state, node));
  else if (place.isGone) dispatch(insertCardBelow(state, node));
  else {
    const [$from, $to] = [place.from, place.to].map(pos => doc.resolve(pos));
    // What a cell or a block holds doesn't give way.
    const asItWas = TextSelection.between($from.parent.inlineContent ? $from : $to, $to);
    const changed = insertCardAtCaret(EditorState.create({ doc, selection: asItWas }), node);
    dispatch(changed.setSelection(selection.map(changed.doc, changed.mapping)));
  }
  if (platform.getIsMobile()) analyticsHelper('insert_block_bookmark_suc', 'note_editor_block');
}

/** Puts the card in the place of the link that it was made from, or below the passage that it would part. */
function transform(state: EditorState, dispatch: Dispatch, card: Card, place?: KeptRange): void {
  const link = place ?? linkAroundSelection(state);
  const { tr, schema, doc } = state;
  if (link && !place?.isGone) {
    const node = schema.nodes.bookmark.create(card);
    const below = belowPassage(tr.doc.resolve(link.from));
    const { selection } = state;
    const isThere =
      selection instanceof TextSelection && selection.from >= link.from && selection.to <= link.to;
    if (below !== undefined) tr.insert(below, node).delete(link.from, link.to);
    else if (!isThere) tr.replaceRangeWith(link.from, link.to, node);
    else {
      const selected = TextSelection.create(doc, link.from, link.to);
      dispatch(replaceWithCard(EditorState.create({ doc, selection: selected }), node));
      return;
    }
  }
  dispatch(tr);
}

/** The linked page has changed: the selected card shows what it says now. That is nothing to undo. */
function update(state: EditorState, dispatch: Dispatch, card: Card): void {
  const { $from } = state.selection;
  const $card = isBookmark($from.nodeAfter?.type.name)
    ? $from
    : findAncestorPos($from, node => isBookmark(node.type.name));
  const attrs = $card?.nodeAfter?.attrs;
  if (!$card || !attrs || attrs.hash === card.hash || attrs.href !== card.href) return;
  const { tr } = state;
  dispatch(tr.step(new SetAttrsStep($card.pos, { ...attrs, ...card })).setMeta('addToHistory', false));
}

export const bookmarkCommand: CommandModule<
  Card & { type?: string; url?: string; error?: { type: string } }
> = {
  execCommand({ value, state, dispatch, view }) {
    const { type, url, error, ...fields } = value ?? {};
    if (!error && type === 'update' && storeSelectors.isNoteShared()) return false;
    if (addressRuns(url ?? fields.href)) return false;
    if (!dispatch) return true;
    dispatchToStore(showBookmarkLoadingStatus(false));
    const tell = (meta: object) => dispatch(state.tr.setMeta(pluginKeys.bookmark, meta));
    const card: Card = url === undefined ? fields : { ...fields, href: url };
    if (error) {
      if (['network', 'invalid', 'other'].includes(error.type)) tell({ error: error.type });
      forget([...requests.keys()].at(-1));
    } else if (type === 'insert' || type === 'transform') {
      const request = requests.get(card.href);
      // A second answer would take the place of whatever is selected by now.
      const isLate = request?.isAnswered || request?.isForEarlierNote;
      if (request) request.isAnswered = true;
      if (isLate) return false;
      const isFormOpen = editorStore.getState().bookmarkPopover.show;
      (type === 'insert' ? insert : transform)(state, dispatch, card, request?.place);
      request?.place.drop();
      if (isFormOpen) {
        dispatchToStore(dismissBookmarkPopover());
        // The form goes with the field that had the keys.
        view.focus();
      }
    } else if (type === 'update') update(state, dispatch, card);
    else if (!type || type === 'create') {
      forgetAnswered();
      tell({ type: 'create' });
    }
    return true;
  },
};
