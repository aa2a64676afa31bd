export type VisibilityCallback = (entry: IntersectionObserverEntry) => void;

interface Watch {
  callback: VisibilityCallback;
  once: boolean;
}

/** Opening a long note must not register hundreds of elements at once. */
export const whenIdle: (task: () => void, timeout?: number) => void =
  'requestIdleCallback' in globalThis
    ? (task, timeout = 2000) => requestIdleCallback(task, { timeout })
    : task => setTimeout(task);

const shownAnyway = () =>
  ({
    boundingClientRect: null,
    intersectionRatio: 1,
    intersectionRect: null,
    isIntersecting: true,
    rootBounds: null,
    target: null,
    time: Date.now(),
  }) as unknown as IntersectionObserverEntry;

/** Tells views when their element comes into the window: one observer serves the whole page. */
class ElementVisibility {
  private readonly watches = new Map<Element, Watch>();
  private isAllShown = false;
  private readonly observer = this.observerWith();
  /** Sees a block one window's height before the reader does. */
  private readonly earlyObserver = this.observerWith('100% 0%');

  /**
   * With `once`, the callback hears only of the first time that the element is seen. `atOnce` is for elements
   * that are empty until then, `early` for those that grow then: the text below would jump.
   */
  observe(
    element: Element,
    callback: VisibilityCallback,
    once = true,
    { atOnce = false, early = false } = {},
  ): void {
    const { watches } = this;
    const observer = early ? this.earlyObserver : this.observer;
    if (!observer) {
      setTimeout(() => callback(shownAnyway()));
      return;
    }
    const watch = { callback, once };
    watches.set(element, watch);
    if (this.isAllShown)
      setTimeout(() => {
        if (watches.get(element) === watch) this.deliver({ ...shownAnyway(), target: element });
      });
    if (atOnce) {
      observer.observe(element);
      return;
    }
    whenIdle(() => {
      if (watches.get(element) !== watch) return;
      if (document.body.contains(element)) observer.observe(element);
      else watches.delete(element);
    });
  }

  unobserve(element: Element): void {
    this.observer?.unobserve(element);
    this.earlyObserver?.unobserve(element);
    this.watches.delete(element);
  }

  /** The whole note is about to be looked at: printed, say. That holds for what is drawn later, too. */
  showAll(): void {
    this.isAllShown = true;
    for (const target of [...this.watches.keys()]) this.deliver({ ...shownAnyway(), target });
  }

  stopShowingAll(): void {
    this.isAllShown = false;
  }

  private observerWith(rootMargin?: string): IntersectionObserver | undefined {
    if (!('IntersectionObserver' in globalThis)) return undefined;
    return new IntersectionObserver(
      entries => {
        for (const entry of entries) this.deliver(entry);
      },
      // At 0 the browser tells of an element that just touches the window, and not again once it is in it.
      { rootMargin, threshold: 1e-9 },
    );
  }

  private deliver(entry: IntersectionObserverEntry): void {
    const watch = this.watches.get(entry.target);
    if (!watch || (watch.once && entry.intersectionRatio <= 0)) return;
    watch.callback(entry);
    if (watch.once) this.unobserve(entry.target);
  }
}

export const VisibilityObserver = new ElementVisibility();
