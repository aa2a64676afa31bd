/**
 * Turns what happens in the page into calls of `suspend` and `resume` on the traffic it is given.
 * Composition events come from the note itself, a change of style tells whether the convert menu
 * shows, and popups are noticed as children that enter or leave their containers. The listeners
 * are set at once, the observers in a timer, and the function returned takes both away.
 */
interface Pausable {
  suspend(): void;
  resume(): void;
}

const firstChildDiv = (parent: Element | null) =>
  [...(parent?.children ?? [])].find((child): child is HTMLElement => child.localName === 'div');

/**
 * Pauses traffic while an input method composes, and while a menu or popup that is bound to a place in the
 * note is open: what others write meanwhile would move the place. Returns what ends this.
 */
export function installSuspension(traffic: Pausable): () => void {
  const note = document.querySelector('vq-note');
  const suspend = () => traffic.suspend();
  const resume = () => traffic.resume();
  note?.addEventListener('compositionstart', suspend);
  note?.addEventListener('compositionend', resume);

  const observers: MutationObserver[] = [];
  const observe = (
    target: Element | null | undefined,
    init: MutationObserverInit,
    seen: MutationCallback,
  ) => {
    if (!target) return;
    const observer = new MutationObserver(seen);
    observer.observe(target, init);
    observers.push(observer);
  };
  const pauseWhileIn = (container: Element | null, prefix: string) => {
    // An SVG element has an object as its `className`, on which `startsWith` would fail without
    // `toString`. The prefix has to begin the whole attribute.
    const isPopup = (node: Node) => node instanceof Element && node.className.toString().startsWith(prefix);
    observe(container, { childList: true }, changes => {
      for (const { addedNodes, removedNodes } of changes) {
        if ([...addedNodes].some(isPopup)) suspend();
        if ([...removedNodes].some(isPopup)) setTimeout(resume);
      }
    });
  };
  // The containers are looked up after the current task. One that is missing then isn't watched.
  const timer = setTimeout(() => {
    const menu = firstChildDiv(document.querySelector('.convertmenucontainer'));
    observe(menu, { attributes: true, attributeFilter: ['style'] }, () =>
      menu?.style.display === 'none' ? resume() : suspend(),
    );
    pauseWhileIn(document.querySelector('.tablepopupcontainer'), 'positionabsolutecontainer_');
    pauseWhileIn(document.querySelector('vq-components'), 'mobileContainer_');
  });

  return () => {
    // Ended before the timer has run, this would otherwise still create observers that nobody
    // disconnects.
    clearTimeout(timer);
    note?.removeEventListener('compositionstart', suspend);
    note?.removeEventListener('compositionend', resume);
    for (const observer of observers) observer.disconnect();
  };
}
