import type { EditorView } from 'prosemirror-view';
import { placeKeeping } from '../../base/geometry/placeKeeping';
import { driftOf, placeAt, type ReadingPlace, returnTo } from '../../base/geometry/readingPlace';
import { frameTop, pageBottom, pageTop, scrollingWindow } from '../../base/geometry/scrollingWindow';
import { editorStore } from '../../base/store/editorStore';

/** For so long after the column has changed, paddings, tables and pictures follow it. */
const aftermath = 1000;
/** Kept free below a caret that is brought back into the window. */
const caretRoom = 20;

/** The user takes over. */
const userEvents = ['wheel', 'touchmove', 'keydown'];

/** All that makes every line break anew or take another height. */
function shapeOf(note: Element): string {
  const { width, paddingLeft, paddingRight, fontSize, fontFamily, lineHeight } = getComputedStyle(note);
  const { paragraphSpacing } = editorStore.getState().noteInformation;
  return [width, paddingLeft, paddingRight, fontSize, fontFamily, lineHeight, paragraphSpacing].join();
}

/**
 * When the window is resized, the phone turned or the note zoomed, what was at the top of the window stays there,
 * and a caret that was seen is still seen. Some web views never see to that; the others give up when a padding
 * changes.
 */
export class PlaceKeeper {
  private readonly resized = new ResizeObserver(() => this.check());
  private readonly page = scrollingWindow();
  private readonly isFramed = this.page !== window;
  /** In a frame no web view keeps the text in place when something changes above it: it is held until one acts. */
  private readonly heldAnyway = this.isFramed ? Number.POSITIVE_INFINITY : 0;
  private shape?: string;
  private windowWidth = 0;
  private scrollTop = 0;
  /** The first and the last that was seen. Where the note's beginning is seen there is nothing to keep. */
  private first?: ReadingPlace;
  private last?: ReadingPlace;
  private holdsUntil = 0;

  constructor(
    private readonly view: EditorView,
    private readonly onReshaped: () => void,
  ) {
    this.resized.observe(view.dom);
    this.page.addEventListener('scroll', this.check, { passive: true });
    if (this.isFramed) {
      // The frame grows after its note, and goes without a word to that.
      window.addEventListener('resize', this.check);
      // What a press puts into the note is meant to be seen.
      window.addEventListener('click', this.letGo, true);
      window.addEventListener('pagehide', this.stopFollowing);
    }
    for (const type of userEvents)
      window.addEventListener(type, this.letGo, { capture: true, passive: true });
    placeKeeping.catchUp = this.catchUp;
  }

  destroy(): void {
    this.resized.disconnect();
    this.stopFollowing();
    window.removeEventListener('resize', this.check);
    window.removeEventListener('click', this.letGo, true);
    window.removeEventListener('pagehide', this.stopFollowing);
    for (const type of userEvents) window.removeEventListener(type, this.letGo, true);
    if (placeKeeping.catchUp === this.catchUp) placeKeeping.catchUp = undefined;
  }

  private readonly stopFollowing = (): void => this.page.removeEventListener('scroll', this.check);

  private readonly letGo = (): void => {
    this.holdsUntil = 0;
    if (this.isFramed) requestAnimationFrame(this.check);
  };

  /** A note that hasn't been seen has no place to keep, and isn't laid out for it. */
  private readonly catchUp = (): void => {
    if (this.shape !== undefined) this.check();
  };

  private readonly check = (): void => {
    // A page that is hidden has no width for a while.
    if (!this.view.dom.offsetWidth || !window.innerWidth) return;
    const shape = shapeOf(this.view.dom);
    const isHeld = performance.now() < this.holdsUntil;
    const { page } = this;
    const hasScrolled = page.scrollY !== this.scrollTop;
    if (this.shape !== undefined && shape !== this.shape) {
      // Whoever changes the margins and scrolls in one go means it. A page that got shorter scrolls by itself.
      const { scrollHeight } = page.document.documentElement;
      const isAtEnd = page.scrollY + page.innerHeight >= scrollHeight - 1;
      const isMeant = hasScrolled && !isHeld && !isAtEnd && window.innerWidth === this.windowWidth;
      if (!isMeant) returnTo(this.first);
      this.onReshaped();
      if (isMeant || this.showCaret()) this.remember();
      this.holdsUntil = this.heldAnyway || performance.now() + aftermath;
    } else if (isHeld && !hasScrolled) returnTo(this.first);
    else if (!isHeld || !this.first || Math.abs(driftOf(this.first)) >= 1) {
      this.holdsUntil = this.heldAnyway;
      this.remember();
    }
    this.shape = shape;
    this.windowWidth = window.innerWidth;
    this.scrollTop = page.scrollY;
  };

  private remember(): void {
    const isPassed = frameTop() + this.view.dom.getBoundingClientRect().top < pageTop();
    this.first = isPassed ? placeAt(this.view, pageTop()) : undefined;
    this.last = placeAt(this.view, pageBottom());
  }

  /** Less fits into the window now. Answers whether it had to scroll. */
  private showCaret(): boolean {
    const { view, last } = this;
    if (!last || !view.hasFocus()) return false;
    const { top, bottom } = view.coordsAtPos(view.state.selection.head);
    const hidden = frameTop() + bottom - pageBottom();
    if (hidden <= 0 || frameTop() + top > last.y + driftOf(last)) return false;
    this.page.scrollBy(0, hidden + caretRoom);
    return true;
  }
}
