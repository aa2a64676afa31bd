/*
 * Shows one floating menu, shared by the whole page, beside the element it was last asked for.
 * Hiding is delayed by 10 ms, and both showing again and entering the menu with the pointer call
 * it off. Closing empties the box but leaves it in the page for the next use.
 */
import { getContainer } from '../../base/dom/tools';
import { windowRect } from '../../base/dom/zoom';
import { IconMenu, type IconMenuItem } from './IconMenu';

let container: HTMLElement | null = null;
let current: Element | null = null;
let hideTimer: ReturnType<typeof setTimeout> | undefined;

function getMenuBox(): HTMLElement {
  if (container?.isConnected) return container;
  container = document.createElement('div');
  container.className = 'vq-hover-menu';
  container.addEventListener('mouseenter', () => clearTimeout(hideTimer));
  container.addEventListener('mouseleave', hide);
  getContainer().append(container);
  return container;
}

/** Above the element's upper right corner. True: it wasn't there yet. */
export function show(target: Element, items: readonly IconMenuItem[]): boolean {
  const menu = getMenuBox();
  clearTimeout(hideTimer);
  const isNew = target !== current;
  if (isNew) {
    current = target;
    menu.replaceChildren(...IconMenu({ items }));
  }
  const { top, right, width, height } = windowRect(target);
  // An element without a size gives no place to stand, so the menu stays where it was.
  if (width <= 0 || height <= 0) return isNew;
  // With the element at 200, the page scrolled by 100 and a menu 30 high, this gives 270; near the
  // top of the page it stops at 0.
  menu.style.top = `${Math.max(top + window.scrollY - menu.offsetHeight, 0)}px`;
  menu.style.left = `${right - menu.offsetWidth + window.scrollX}px`;
  return isNew;
}

/** Leaves the pointer time to come over to the menu. */
export function hide(): void {
  clearTimeout(hideTimer);
  hideTimer = setTimeout(close, 10);
}

export function close(): void {
  // Forgotten so that the same element counts as new next time and its emptied menu is filled
  // again.
  current = null;
  container?.replaceChildren();
}
