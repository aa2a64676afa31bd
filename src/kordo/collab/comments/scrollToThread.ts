/*
 * Takes the reader from a thread to its place in the note. The thread is looked up in the document
 * first; if nothing carries it, a notice is shown and neither selection nor active comment
 * changes. Otherwise the selection is dispatched before scrolling, so that positions are measured
 * in the updated view, and the thread is made active last.
 */
import type { Node } from 'prosemirror-model';
import { NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { shownPart } from '../../../common/dom/shownPart';
import { platform } from '../../base/config/platform';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { popupHelpers } from '../../base/editor/popupHelpers';
import { scrollingWindow } from '../../base/geometry/scrollingWindow';
import { scrollToMovingPlace } from '../../base/geometry/scrollToMovingPlace';
import { kordoL10n } from '../../base/l10n/localizer';
import { lendCells } from '../../base/tables/LentCells';
import { selectTable } from '../../base/tables/tableSelection';
import { commentManager } from './CommentManager';
import { blockCommentsOf } from './commentAnchors';

const isAbout = (node: Node, threadId: string): boolean =>
  node.marks.some(({ type, attrs }) => type.name === 'comment' && attrs.id === threadId) ||
  blockCommentsOf(node).some(({ id }) => id === threadId);

/** The first text or block that a thread is about. */
export function findThread(doc: Node, threadId: string): { node: Node; pos: number } | null {
  let found: { node: Node; pos: number } | null = null;
  // Returning false only keeps descendants out of the node's children; its siblings are still
  // visited, so the check of found is what keeps the first match.
  doc.descendants((node, pos) => {
    if (!found && isAbout(node, threadId)) found = { node, pos };
    return !found;
  });
  return found;
}

const room = 100;

function scrollIntoReach(view: EditorView, node: Node, pos: number): void {
  // For text, pos + 1 lies within the text node, whose parent element is then taken. The element
  // is looked up at each call, since the view may have redrawn it.
  const element = () => (node.isText ? view.domAtPos(pos + 1).node.parentElement : view.nodeDOM(pos));
  if (scrollingWindow() !== window || shownPart()) {
    // In a frame as high as its note, the page around it scrolls.
    (element() as Element | null)?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    return;
  }
  const box = () => {
    const dom = element();
    return dom instanceof Element
      ? dom.getBoundingClientRect()
      : { top: view.coordsAtPos(pos).top, height: 0 };
  };
  const { top, height } = box();
  const visible = window.visualViewport?.height ?? window.innerHeight;
  // With 700 visible, a top of 620 and a height of 30, 620 + 30 + 100 reaches past 700: the page
  // scrolls by 50, which leaves 100 below the element. One above the range gets 100 over it
  // instead.
  const isBelow = top + height + room >= visible;
  if (!isBelow && top > room) return;
  scrollToMovingPlace(
    view,
    () => {
      // Measured anew at each call, while isBelow stays as first found, so the target keeps to the
      // same edge.
      const now = box();
      return window.scrollY + now.top + (isBelow ? now.height + room - visible : -room);
    },
    'smooth',
  );
}

function selectAnchor(tr: Transaction, node: Node, pos: number): Transaction {
  if (node.isInline) return tr.setSelection(TextSelection.create(tr.doc, pos));
  if (node.type.name !== 'smarttable') return tr.setSelection(NodeSelection.create(tr.doc, pos));
  // Read before selectTable works on the same transaction, as lendCells needs the selection from
  // before.
  const { selection } = tr;
  return lendCells(selectTable(tr, tr.doc.resolve(pos)), selection);
}

/** Selects what a thread is about, brings it into sight, and makes the thread the active one. */
export function scrollToThread(view: EditorView, threadId: string, notifyClient: unknown): boolean {
  const found = findThread(view.state.doc, threadId);
  if (!found) {
    popupHelpers.notifyAction({
      type: 'comment-no-origin',
      messageText: kordoL10n.t('Comment noOriginText'),
    });
    return false;
  }
  const { node, pos } = found;
  const tr = selectAnchor(view.state.tr, node, pos);
  view.dispatch(tr.setMeta(pluginKeys.comment, { ignoreSelectionChange: true }));
  if (node.type.name === 'smarttable') {
    const dom = view.nodeDOM(pos);
    if (dom instanceof Element) dom.scrollIntoView();
  } else scrollIntoReach(view, node, pos);
  if (platform.getIsDesktop()) view.focus();
  // Without an explicit boolean, the client is notified on the desktop only.
  commentManager.setActiveComment(
    [threadId],
    typeof notifyClient === 'boolean' ? notifyClient : platform.getIsDesktop(),
  );
  return true;
}
