/*
 * Works out the scroll top that shows the caret at a wanted height, and scrolls there.
 * `scrollToMovingPlace` measures anew through `caretScrollTop` as blocks change height, while a
 * timer here polls for the arrival. The timers are shared: a new call cancels those of one still
 * waiting, whose `done` is then not called.
 */
import { NodeSelection } from 'prosemirror-state';
import { getLogger } from '../../../common/log/loggers';
import { getEditorInstance } from '../editor/editorInstance';
import { isTextNode } from '../page/domNodes';
import { pageBottom, scrollingPage, scrollTopFor } from './scrollingWindow';
import { scrollToMovingPlace } from './scrollToMovingPlace';

const log = getLogger('scroll');

export function notePaddingTop(): number {
  try {
    return Number.parseFloat(getComputedStyle(document.querySelector('vq-note')!).paddingTop) || 0;
  } catch (error) {
    log.error(error);
    return 0;
  }
}

/** How far down its text node a caret stands. */
function heightUpTo(text: Text, offset: number): number {
  const range = document.createRange();
  range.setStart(text, 0);
  // `setEnd` throws beyond the text's end, hence the limit.
  range.setEnd(text, Math.min(offset, text.length));
  const rects = range.getClientRects();
  return rects.length ? rects[rects.length - 1].top - rects[0].top + 10 : 10;
}

const heightOf = (node: Node | null | undefined) => (node instanceof HTMLElement ? node.offsetHeight : 0);

/** The page's scroll top at which the caret stands `offset` pixels below the window's top. */
export function caretScrollTop(offset: number): number {
  const view = getEditorInstance()?.view;
  if (!view) return 0;
  const { selection } = view.state;
  const { $anchor } = selection;
  const at = view.domAtPos(selection.anchor);
  const isBlock = selection instanceof NodeSelection && at.node.nodeName === 'VQ-NOTE';
  const isHeading = $anchor.parent.type.name === 'h';
  let start: Node | null = isBlock
    ? (at.node.childNodes[at.offset + 1] ?? at.node.childNodes[at.offset])
    : at.node;
  // A heading is measured as an element, so the text step below is passed over.
  if (isHeading) start = start?.parentElement ?? null;

  let top = 0;
  const isAtEnd = !$anchor.nodeAfter && $anchor.nodeBefore?.isText;
  if (isAtEnd && (isHeading || $anchor.parent.type.name === 'p'))
    top +=
      (isTextNode(start) ? start.parentElement : (start as Element | null))?.getBoundingClientRect().height ??
      0;
  if (isTextNode(start)) {
    top += heightUpTo(start, at.offset);
    start = start.parentElement;
  }
  // As it is drawn: offsets leave out the note's zoom.
  if (start instanceof Element) top += scrollTopFor(start.getBoundingClientRect().top);
  const before = isBlock ? heightOf(at.node.childNodes[at.offset]) : 0;
  // A tall block before the place stays in sight: with `top` 1000, `offset` 100 and `before` 300
  // the answer is 700.
  return Math.max(notePaddingTop(), top - Math.max(offset, before));
}

let pending: ReturnType<typeof setTimeout>[] = [];

/** Scrolls the caret there, and calls back once the page has arrived or can't go further. */
export function scrollCaretIntoView(offset: number, done: () => void, instant = false): void {
  pending.forEach(clearTimeout);
  const page = scrollingPage();
  const view = getEditorInstance()?.view;
  const selection = view?.state.selection;
  let target = 0;
  const aim = () => {
    // Answering nothing ends the following once the selection has changed.
    if (selection && !view.state.selection.eq(selection)) return undefined;
    target = caretScrollTop(offset);
    return target;
  };
  const finish = () => {
    pending.forEach(clearTimeout);
    pending = [];
    done();
  };
  // The page's end counts too, as a target beyond it can't be reached: 800 + 1200 - 2000 = 0.
  const hasArrived = () =>
    Math.abs(page.scrollTop - target) <= 3 ||
    Math.abs(pageBottom() + page.scrollTop - page.ownerDocument.body.scrollHeight) <= 3;
  const poll = () => {
    if (hasArrived()) finish();
    else pending[0] = setTimeout(poll);
  };
  if (view) scrollToMovingPlace(view, aim, instant ? 'instant' : 'smooth');
  // `scrollToMovingPlace` has called `aim` by now, so `target` is set before the first poll. After
  // three seconds `done` is called wherever the page stands.
  pending = [setTimeout(poll), setTimeout(finish, 3000)];
}
