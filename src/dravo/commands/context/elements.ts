import { type Content, createElement } from '../../base/dom/createElement';
import { pageCommands } from '../../base/host/pageCommands';

export const part = (className: string, ...content: Content[]): HTMLDivElement =>
  createElement('div', { class: className.trim() }, ...content);

export const inlinePart = (className: string, text: string): HTMLSpanElement =>
  createElement('span', { class: className }, text);

interface OpenLink {
  href: string;
  module: string;
  kind: string;
  sharing: boolean;
}

/** A tap tells the host, and nobody else. */
export function opens(element: HTMLElement, link: OpenLink, after?: () => void): void {
  element.addEventListener('click', event => {
    event.preventDefault();
    event.stopPropagation();
    pageCommands().notifyAsync('openLink', link);
    after?.();
  });
}

/** Who presses something in a panel beside the note writes on there. */
export const keepFocus = (panel: HTMLElement): void =>
  panel.addEventListener('mousedown', event => event.preventDefault());

export const isNothing = (value: unknown): boolean =>
  !value || (typeof value === 'object' && !Object.keys(value).length);

/** Whether that much of the element shows in the window. */
export function isOnScreen(element: Element | null, least: number): boolean {
  if (!element?.getClientRects().length) return false;
  const { top, bottom, height } = element.getBoundingClientRect();
  const shown = Math.min(bottom, window.innerHeight) - Math.max(top, 0);
  return shown >= Math.min(least, height);
}
