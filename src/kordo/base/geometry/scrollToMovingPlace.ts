import type { EditorView } from 'prosemirror-view';
import { placeKeeping, scrollOnPurpose } from './placeKeeping';
import { scrollingPage } from './scrollingWindow';

/** Frames without a move after which a smooth scroll has ended, and after which no block grows any more. */
const toRest = 3;
const toSettle = 60;

const userEvents = ['wheel', 'touchstart', 'pointerdown', 'keydown'];

let stop: (() => void) | undefined;

/** Somebody else scrolls the page. */
export const stopFollowingPlace = (): void => stop?.();

/**
 * Blocks get their true height when they are first seen, on the way or at the goal. So `aim` is asked for the
 * scroll top again until that stands still, it answers nothing, the note changes or the user takes over.
 */
export function scrollToMovingPlace(
  view: EditorView,
  aim: () => number | undefined,
  behavior: ScrollBehavior,
): void {
  stopFollowingPlace();
  const page = scrollingPage();
  const first = aim();
  if (first === undefined) return;
  scrollOnPurpose(() => page.scrollTo({ top: first, behavior }));
  const { doc } = view.state;
  let target = first;
  let top = page.scrollTop;
  let hasArrived = false;
  let isCutShort = false;
  let rested = 0;
  let frame = requestAnimationFrame(follow);

  function follow(): void {
    if (!view.isDestroyed && view.state.doc === doc && keepsUp()) {
      top = page.scrollTop;
      frame = requestAnimationFrame(follow);
    } else end();
  }

  /** Answers whether there may be more to do. */
  function keepsUp(): boolean {
    hasArrived ||= Math.abs(top - target) < 1;
    rested = page.scrollTop === top ? rested + 1 : 0;
    if (!hasArrived && rested < toRest) return true;
    const wanted = aim();
    if (wanted === undefined) return false;
    if (Math.abs(wanted - target) < 1 && !isCutShort) {
      const isScrolledAway = !rested && Math.abs(page.scrollTop - target) > 2;
      return !isScrolledAway && rested < toSettle;
    }
    target = wanted;
    rested = 0;
    scrollOnPurpose(() => page.scrollTo({ top: target, behavior: 'instant' }));
    isCutShort = false;
    return true;
  }

  function end(): void {
    stop = placeKeeping.onShift = undefined;
    cancelAnimationFrame(frame);
    for (const type of userEvents) window.removeEventListener(type, end, true);
  }

  stop = end;
  placeKeeping.onShift = () => {
    isCutShort = !hasArrived;
  };
  for (const type of userEvents) window.addEventListener(type, end, { capture: true, passive: true });
}
