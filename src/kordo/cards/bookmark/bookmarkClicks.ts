/*
 * Decides what a press or tap on a bookmark card does. A direct left or middle click opens the
 * page, and in an editable note also asks the host to look at it again. On phones the click is
 * merely swallowed and the tap does the work: it selects the card, then has the host show options,
 * or opens the link if the note is read-only. Addresses that may not be fetched are never sent to
 * be opened.
 */
import type { Node as DocNode } from 'prosemirror-model';
import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { mayFetch } from '../../../common/trust/addresses';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { tellBlock } from '../../base/document/toldBlocks';
import { commentsForMenu } from '../../base/editor/commentHooks';
import { wholeRect } from '../../base/geometry/domGeometry';
import { HostNotifier } from '../../base/host/hostNotifier';
import { findAncestorElement } from '../../base/page/domNodes';
import type { Gesture } from '../../base/page/touchGestures';
import { dismissBookmarkPopover } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { parseLinkUrl } from '../../base/text/linkUrl';
import { spareBlock } from '../../base/views/blockActions';
import { getMouseButton, MouseButton } from '../mouseButton';

const isBookmark = (node: DocNode | null | undefined) => node?.type.name === 'bookmark';
const cardSelector = '[type="bookmark"]';

/** A card stands for a web page: the host is asked to fetch or open nothing else. */
const isWebPage = ({ attrs }: DocNode) => mayFetch(parseLinkUrl(attrs.href)?.full);

function openCardLink(card: DocNode): void {
  if (isWebPage(card))
    HostNotifier.send('openLink', { action: 'open', module: 'link', href: card.attrs.href });
}

/**
 * The host gets the card's position and its rectangle on the page, so this needs the element as
 * well as the node.
 */
function showOptions(view: EditorView, card: DocNode, element: Element, pos: number): void {
  HostNotifier.send('bookmark', {
    type: 'showOptions',
    url: card.attrs.href,
    pos: tellBlock(view, pos),
    rect: wholeRect(element),
    ...commentsForMenu(view),
  });
  analyticsHelper('editor_bookmark_click', 'note_editor_block');
}

/** The controls around the card, and the room beside it, are not the card. */
function isBesideCard(target: Element): boolean {
  if (target.closest('.block-insert-handle, .block-drag-handle, [vq-hover-menu="true"]')) return true;
  // Inside the card's container but outside the card element itself, as in the margin around it.
  return !!target.closest('.bookmark-container, .bookmark-inner-container') && !target.closest(cardSelector);
}

export function clickCard(view: EditorView, node: DocNode, event: MouseEvent, isDirect: boolean): boolean {
  // Stands before the checks, so a click on other content closes an open popover too.
  if (editorStore.getState().bookmarkPopover.show) dispatchToStore(dismissBookmarkPopover());
  const button = getMouseButton(event);
  // ProseMirror calls this for each node around the click, from the inside out; only the call for
  // the innermost one is direct. Without this check a click inside nested nodes could count more
  // than once. Other buttons are left to other handlers.
  if (!isDirect || (button !== MouseButton.Left && button !== MouseButton.Middle)) return false;
  if (isBesideCard(event.target as Element) || !isBookmark(node)) return false;
  // The same touch is a tap as well, and that tells the host.
  if (platform.getIsMobile()) return true;
  // An `update` answer goes through the `bookmark` command, which changes the selected card only
  // if its address is the same and its hash differs.
  if (view.editable && isWebPage(node))
    HostNotifier.send('bookmark', { type: 'update', url: node.attrs.href });
  openCardLink(node);
  spareBlock(view);
  analyticsHelper('click_bookmark', 'block_selection');
  return true;
}

export function tapCard(view: EditorView, { target }: Gesture): boolean {
  // Returning false leaves taps outside a card to other handlers.
  const element = findAncestorElement(target as Node, e => e.matches(cardSelector), 'VQ-NOTE', true);
  if (!element) return false;
  // The card is the only thing inside its block.
  const pos = view.posAtDOM(element, 0);
  // A negative position means that the element has none in the document, so `nodeAt` isn't asked.
  const card = pos >= 0 ? view.state.doc.nodeAt(pos) : null;
  // The tap did hit a card element, so it counts as handled even though there is no bookmark node
  // to act on.
  if (!card || !isBookmark(card)) return true;
  // Selecting comes first: an `update` from the host looks for its card at the selection.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
  if (view.editable) showOptions(view, card, element, pos);
  else {
    // A read-only note has no options to show, so the tap opens the page directly.
    openCardLink(card);
    analyticsHelper('click_bookmark', 'note_editor_block');
  }
  return true;
}

/** The press or the tap has opened the link: the click that follows is no denied action. */
export function clickCardWhileReadOnly(_view: EditorView, { target }: MouseEvent): boolean {
  // Claims clicks on a card in read-only notes, except in the `history` mode.
  return editorConfig.getConfig().mode !== 'history' && !!(target as Element).closest(cardSelector);
}
