/*
 * Makes and finds the images that hold the room for lists in the note. The `data-ref` of an image
 * is the `ref` of its list in the task state, and it is the one link between the two.
 */
import { isBr } from '../../base/dom/nodeKinds';
import { transparentImage } from '../../base/dom/transparentImage';

/** Keeps the room in the note over which a list is drawn. */
export function createPlaceholder(ref: number): HTMLImageElement {
  const placeholder = document.createElement('img');
  placeholder.className = 'tasklist';
  placeholder.src = transparentImage;
  placeholder.dataset.ref = String(ref);
  return placeholder;
}

export const allPlaceholders = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>('.tasklist[data-ref]'),
];

export const queryPlaceholder = (ref: number, root: ParentNode): HTMLElement | null =>
  root.querySelector(`.tasklist[data-ref="${ref}"]`);

/** A list stands alone in its block. */
export function normalizeDOMPlacement(placeholder: HTMLElement): void {
  // Joins neighbouring text nodes and drops empty ones first, as the counts of child nodes below
  // would otherwise be too high.
  const parent = placeholder.parentElement!;
  parent.normalize();
  const next = placeholder.nextElementSibling;
  // With just the image and a `br` after it, the `br` goes. With other company the image moves
  // into a new `div` at the same spot.
  if (isBr(next) && parent.childNodes.length === 2) next.remove();
  else if (parent.childNodes.length > 1) {
    const block = document.createElement('div');
    placeholder.replaceWith(block);
    block.append(placeholder);
  }
}
