import { isBr } from '../base/dom/nodeKinds';
import { transparentImage } from '../base/dom/transparentImage';
import { decodeSequence } from './taskData';

/*
 * A placeholder keeps the room over which a list is drawn, and says which tasks the list has. So whatever
 * happens to the note's elements, an undo too, happens to its lists.
 */

export const idsOf = (placeholder: Element): string[] =>
  decodeSequence(placeholder.getAttribute('data-ids') ?? '');

export const setIds = (placeholder: Element, ids: string[]): void =>
  placeholder.setAttribute('data-ids', ids.join());

export const refOf = (placeholder: Element): number => Number(placeholder.getAttribute('data-ref'));

export function createPlaceholder(ref: number, ids: string[]): HTMLImageElement {
  const placeholder = document.createElement('img');
  placeholder.className = 'tasklist';
  placeholder.src = transparentImage;
  placeholder.dataset.ref = String(ref);
  setIds(placeholder, ids);
  return placeholder;
}

export const allPlaceholders = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('.tasklist[data-ref]'),
];

export const queryPlaceholder = (ref: number, root: ParentNode): HTMLElement | null =>
  root.querySelector(`.tasklist[data-ref="${ref}"]`);

/** A list stands alone in its block. */
export function normalizeDOMPlacement(placeholder: HTMLElement): void {
  const parent = placeholder.parentElement!;
  parent.normalize();
  const next = placeholder.nextElementSibling;
  if (isBr(next) && parent.childNodes.length === 2) next.remove();
  else if (parent.childNodes.length > 1 || !parent.matches('div')) {
    const block = document.createElement('div');
    placeholder.replaceWith(block);
    block.append(placeholder);
  }
}
