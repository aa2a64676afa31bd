/*
 * Keeps one small menu for the whole page and moves it to the element last passed to `show`.
 * Target, container and timer are shared by the module, so a new target takes the menu over from
 * the one before.
 */
import { getZoom } from './contentBox';

interface HoverItem {
  label: string;
  onClick: () => void;
}

let container: HTMLElement | null = null;
let current: Element | null = null;
let hideTimer: ReturnType<typeof setTimeout> | undefined;

function getContainer(): HTMLElement {
  // A container that has left the document is built anew.
  if (container?.isConnected) return container;
  container = document.createElement('div');
  container.className = 'vq-hover-menu';
  container.addEventListener('mouseenter', () => clearTimeout(hideTimer));
  container.addEventListener('mouseleave', hide);
  document.getElementById('vq-tools')?.append(container);
  return container;
}

/** Above the element's upper right corner. True: it wasn't there yet. */
export function show(target: Element, items: readonly HoverItem[]): boolean {
  const menu = getContainer();
  clearTimeout(hideTimer);
  // For the same target the buttons stay as they are, and newly given items are ignored until
  // `close` forgets the target.
  const isNew = target !== current;
  if (isNew) {
    current = target;
    menu.replaceChildren(
      ...items.map(({ label, onClick }) => {
        const button = document.createElement('button');
        button.type = 'button';
        button.textContent = label;
        button.addEventListener('click', onClick);
        return button;
      }),
    );
  }
  const { top, right, width, height } = target.getBoundingClientRect();
  if (width <= 0 || height <= 0) return isNew;
  const zoom = getZoom();
  // Buttons and zoom come before the offsets are read, because both can change the menu's size.
  menu.style.zoom = String(zoom);
  // With top 100, scrollY 200, zoom 2 and a menu 30 high, this gives 100 + 100 - 30 = 170px.
  menu.style.top = `${Math.max(top + window.scrollY / zoom - menu.offsetHeight, 0)}px`;
  menu.style.left = `${right - menu.offsetWidth + window.scrollX / zoom}px`;
  return isNew;
}

/** Leaves the pointer time to come over to the menu. */
export function hide(): void {
  clearTimeout(hideTimer);
  hideTimer = setTimeout(close, 10);
}

export function close(): void {
  current = null;
  container?.replaceChildren();
}
