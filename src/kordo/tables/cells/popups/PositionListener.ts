/**
 * Compares an element's place in the window with the last one noted when something that holds it
 * scrolls, at most once per 100 ms, and calls back if it differs.
 */
const pause = 100;

/** Tells when scrolling, of the page or of a table, has moved an element. */
export class PositionListener {
  readonly listeners: EventListener[] = [];
  private position?: DOMRect;

  constructor(private readonly element?: Element) {
    this.position = element?.getBoundingClientRect();
  }

  add(callback: () => void): void {
    const { element } = this;
    if (!element) return;
    let lastLook = Number.NEGATIVE_INFINITY;
    const listener = ({ target }: Event) => {
      if (!(target instanceof Node && target.contains(element)) || performance.now() - lastLook < pause)
        return;
      lastLook = performance.now();
      const [before, now] = [this.position, element.getBoundingClientRect()];
      this.position = now;
      if (now.x !== before?.x || now.y !== before.y) callback();
    };
    this.listeners.push(listener);
    // Scroll events of an inner box don't bubble, so only capturing lets the window hear a table
    // scroll. `removeAll` must pass capture too, or nothing is removed.
    window.addEventListener('scroll', listener, { capture: true, passive: true });
  }

  removeAll(): void {
    for (const listener of this.listeners.splice(0)) window.removeEventListener('scroll', listener, true);
  }
}
