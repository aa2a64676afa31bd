/*
 * Scrolls an element by itself while the pointer is held or dragged near its edges. Mouse and drag
 * events only set a speed, and a loop of animation frames turns it into movement until the speed
 * is zero. Listeners on the document last from a press or drag to its end; those on the element
 * stay until destroy is called.
 */
import { rectInWindow } from '../../../base/geometry/domGeometry';

interface ScrollerOptions {
  /** What is scrolled. */
  elt: HTMLElement;
  /** How far from an edge the pointer begins to scroll. */
  thickness?: number;
  /** Pixels a millisecond at the very edge. */
  maxSpeed?: number;
  /**
   * Called after each step, even if the element was already at its end and didn't move.
   */
  onScroll?: () => void;
}

/**
 * A native drag ends without a mouseup, hence the other two.
 */
const endEvents = ['dragend', 'drop', 'mouseup'] as const;

/** Scrolls an element while something is dragged, or selected, near its edges. */
export class EdgeAutoScroller {
  readonly elt: HTMLElement;
  readonly thickness: number;
  readonly maxSpeed: number;
  private readonly onScroll?: () => void;
  private scrollSpeedX = 0;
  private scrollSpeedY = 0;
  private lastTs: number | null = null;
  /**
   * Keeps a change of speed from starting a second loop beside the one under way.
   */
  private isRunning = false;
  private pressed: Element | null = null;

  constructor({ elt, thickness = 50, maxSpeed = 1, onScroll }: ScrollerOptions) {
    this.elt = elt;
    this.thickness = thickness;
    this.maxSpeed = maxSpeed;
    this.onScroll = onScroll;
    elt.addEventListener('mousedown', this.start);
    elt.addEventListener('dragover', this.drag);
  }

  /** From a press in the element on, until the button is released anywhere. */
  private readonly start = ({ button, target }: MouseEvent): void => {
    this.pressed = (target as Element).closest('td, th');
    if (button === 0) document.addEventListener('mousemove', this.move, true);
    this.listenForEnd();
  };

  /**
   * Runs at every dragover. Adding the same function again has no effect, as the handlers are
   * fields created once for each scroller.
   */
  private listenForEnd(): void {
    for (const type of endEvents) document.addEventListener(type, this.end, true);
  }

  private readonly drag = (event: DragEvent): void => {
    this.listenForEnd();
    // A drag event at 0, 0 is taken as one without a position and stops the scrolling.
    if (event.clientX === 0 && event.clientY === 0) this.setScrollSpeed(0, 0);
    else this.follow(event);
  };

  private readonly move = (event: MouseEvent): void => {
    // In its cell a press selects words or pulls a slider, and no hand is quite still. Nor must a column's border get away.
    const isThere = this.pressed?.contains(event.target as Node) || this.elt.closest('.resizing');
    // Also notices a release outside the window, which sent no mouseup.
    if (!(event.buttons & 1)) this.end();
    else if (isThere) this.setScrollSpeed(0, 0);
    else this.follow(event);
  };

  private readonly end = (): void => {
    this.setScrollSpeed(0, 0);
    document.removeEventListener('mousemove', this.move, true);
    for (const type of endEvents) document.removeEventListener(type, this.end, true);
  };

  getBounds(): DOMRect {
    return rectInWindow(this.elt);
  }

  private follow({ clientX, clientY }: MouseEvent): void {
    const { left, right, top, bottom } = this.getBounds();
    // With a thickness of 50 and a maxSpeed of 1, a pointer 10 pixels inside the right edge has a
    // depth of 40 and so a speed of 0.8. Beyond the edge the depth stays at 50. Left and top count
    // as negative.
    const depth = (distance: number) => Math.max(0, this.thickness - Math.max(0, distance));
    const isBeside = clientY >= top && clientY <= bottom;
    const isAbove = clientX >= left && clientX <= right;
    const x = isBeside ? depth(right - clientX) - depth(clientX - left) : 0;
    const y = isAbove ? depth(bottom - clientY) - depth(clientY - top) : 0;
    const scale = this.maxSpeed / this.thickness;
    this.setScrollSpeed(x * scale, y * scale);
  }

  setScrollSpeed(x: number, y: number): void {
    this.scrollSpeedX = x;
    this.scrollSpeedY = y;
    if ((x || y) && !this.isRunning) {
      this.isRunning = true;
      requestAnimationFrame(this.step);
    }
  }

  private readonly step = (time: number): void => {
    const { scrollSpeedX, scrollSpeedY, lastTs } = this;
    if (!scrollSpeedX && !scrollSpeedY) {
      this.isRunning = false;
      // Without this the pause would count as elapsed time, and the next scrolling would begin
      // with a jump.
      this.lastTs = null;
      return;
    }
    // The first frame moves nothing. Later ones go by time, not by frame rate: 0.8 over 16
    // milliseconds is 12.8 pixels.
    const elapsed = lastTs === null ? 0 : time - lastTs;
    this.lastTs = time;
    this.scrollBy(scrollSpeedX * elapsed, scrollSpeedY * elapsed);
    requestAnimationFrame(this.step);
  };

  scrollBy(x: number, y: number): void {
    this.elt.scrollLeft += x;
    this.elt.scrollTop += y;
    this.onScroll?.();
  }

  destroy(): void {
    // Sets the speed to zero as well, so a frame still pending ends the loop without scrolling.
    this.end();
    this.elt.removeEventListener('mousedown', this.start);
    this.elt.removeEventListener('dragover', this.drag);
  }
}
