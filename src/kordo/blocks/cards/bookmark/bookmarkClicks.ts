/*
 * Decides what a click or tap on a bookmark card does, and tells the host app by messages.
 * clickCard takes a card that is already known, tapCard finds it from the touched element, and
 * clickCardWhileReadOnly finds it from the pointer's coordinates and hands it to clickCard. On
 * phones an editable note shows the card's options and a read-only one opens the link; elsewhere
 * the link opens in both. The boolean answers tell whether the event was dealt with.
 */
import type { Node as DocNode, ResolvedPos } from 'prosemirror-model';
import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { Gesture } from '../../../../common/dom/touchGestures';
import { addressRuns } from '../../../../common/trust/addresses';
import { analyticsHelper } from '../../../base/analytics/analyticsTracker';
import { editorConfig } from '../../../base/config/editorConfig';
import { platform } from '../../../base/config/platform';
import { HostNotifier } from '../../../base/host/hostNotifier';
import { dismissBookmarkPopover } from '../../../base/store/actions';
import { dispatchToStore, editorStore } from '../../../base/store/editorStore';
import { findAncestorPos } from '../../../base/utils/docUtils';
import { findAncestorElement } from '../../../base/utils/domUtils';
import { getMouseButton, MouseButton } from '../../../base/utils/mouseButton';
import { wholeRect } from '../../../base/utils/wholeRect';
import { canAddThread, threadListFor } from '../../../base/widgets/chrome/blockComments';

const isBookmark = (node: DocNode | null | undefined) => node?.type.name === 'bookmark';
const cardSelector = '[type="bookmark"]';

function openCardLink({ attrs: { href } }: DocNode): void {
  // An address for which addressRuns answers true is dropped silently: no message goes out, though
  // the callers still log the click.
  if (!addressRuns(href)) HostNotifier.send('openLink', { action: 'open', module: 'link', href });
}

/**
 * pos is left out of the message when it isn't given: clickCard gives none, tapCard does.
 */
function showOptions(view: EditorView, card: DocNode, element: Element | null, pos?: number): void {
  HostNotifier.send('bookmark', {
    type: 'showOptions',
    url: card.attrs.href,
    ...(pos === undefined ? undefined : { pos }),
    rect: wholeRect(element),
    canAddThread: canAddThread(),
    threadList: threadListFor(view),
  });
  analyticsHelper('editor_bookmark_click', 'note_editor_block');
}

/** The controls around the card, and the room beside it, are not the card. */
function isBesideCard(target: Element): boolean {
  // Asked first, so that a handle or hover menu counts as beside the card even if it lies within
  // the card's element.
  if (target.closest('.block-insert-handle, .block-drag-handle, [vq-hover-menu="true"]')) return true;
  // In a container but outside the card means beside it. A target outside both containers answers
  // false, so clickCard goes on.
  return !!target.closest('.bookmark-container, .bookmark-inner-container') && !target.closest(cardSelector);
}

export function clickCard(
  view: EditorView,
  node: DocNode,
  nodePos: number,
  event: MouseEvent,
  isDirect: boolean,
): boolean {
  // Comes before all checks: a right click, or one beside the card, also closes an open popover.
  if (editorStore.getState().bookmarkPopover.show) dispatchToStore(dismissBookmarkPopover());
  const button = getMouseButton(event);
  if (!isDirect || (button !== MouseButton.Left && button !== MouseButton.Middle)) return false;
  if (isBesideCard(event.target as Element) || !isBookmark(node)) return false;
  if (platform.getIsMobile()) {
    if (view.editable) showOptions(view, node, view.nodeDOM(nodePos) as Element | null);
    else openCardLink(node);
    analyticsHelper('click_bookmark', 'note_editor_block');
    return true;
  }
  // The host hears of the card's address before it is asked to open the link.
  if (view.editable) HostNotifier.send('bookmark', { type: 'update', url: node.attrs.href });
  openCardLink(node);
  analyticsHelper('click_bookmark', 'block_selection');
  return true;
}

export function tapCard(view: EditorView, { target }: Gesture): boolean {
  const element = findAncestorElement(target as Node, e => e.matches(cardSelector), 'VQ-NOTE', true);
  if (!element) return false;
  // The card is the only thing inside its block.
  const pos = view.posAtDOM(element, 0);
  const card = pos >= 0 ? view.state.doc.nodeAt(pos) : null;
  // The tap was on a card's element, so it counts as dealt with even if the document has no
  // bookmark at that position.
  if (!card || !isBookmark(card)) return true;
  // The card is selected before the host is told, so whatever the options lead to finds it as the
  // selection.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
  if (view.editable) showOptions(view, card, element, pos);
  else {
    openCardLink(card);
    analyticsHelper('click_bookmark', 'note_editor_block');
  }
  return true;
}

/**
 * Looks behind the position first, then around it, then before it. For a card of size 1 at 7, a
 * click that resolves to 8 finds it as nodeBefore, and 8 - 1 gives 7 again.
 */
function cardAt($pos: ResolvedPos): { node: DocNode; pos: number } | null {
  const { nodeAfter, nodeBefore, pos } = $pos;
  if (nodeAfter && isBookmark(nodeAfter)) return { node: nodeAfter, pos };
  const $around = findAncestorPos($pos, node => isBookmark(node));
  if ($around?.nodeAfter) return { node: $around.nodeAfter, pos: $around.pos };
  return nodeBefore && isBookmark(nodeBefore) ? { node: nodeBefore, pos: pos - nodeBefore.nodeSize } : null;
}

export function clickCardWhileReadOnly(view: EditorView, event: MouseEvent): boolean {
  // In history mode the click is left alone: no popover is closed and no link opened from here.
  if (editorConfig.getConfig().mode === 'history') return false;
  const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
  // posAtCoords gives null for a point outside the editor, and then there is no card either.
  const card = at && cardAt(view.state.doc.resolve(at.pos));
  if (!card) return false;
  if (platform.getIsMobile()) analyticsHelper('editor_bookmark_click', 'note_editor_block');
  // The card was found right here, so the click is passed as direct. The checks of button and
  // target in clickCard still apply, and it asks view.editable itself.
  return clickCard(view, card.node, card.pos, event, true);
}
