import type { EditorView } from 'prosemirror-view';
import { drawnBy } from '../editor/frameworkInternals';
import { placeKeeping } from './placeKeeping';
import { frameTop, pageTop, scrollingWindow } from './scrollingWindow';

/** Folded blocks have no box: they stand where the next one does. */
function bottomOf(block: Element | null): number {
  for (let shown = block; shown; shown = shown.nextElementSibling) {
    const { bottom, width } = shown.getBoundingClientRect();
    if (width > 0) return bottom;
  }
  return Number.POSITIVE_INFINITY;
}

/** The first of the blocks that reaches down to a height in the window, or else the last. */
export function firstReaching(blocks: HTMLCollection, y: number): Element | undefined {
  let [low, high] = [0, blocks.length - 1];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (bottomOf(blocks[middle]) < y) low = middle + 1;
    else high = middle;
  }
  return blocks[low];
}

/** A point of the note's text, and where it was seen in the window that scrolls. */
export interface ReadingPlace {
  block: Element;
  /** How far down the block it lies, from 0 to 1. */
  share: number;
  y: number;
}

/** Of a list or a table it takes the line within, since they don't grow evenly. */
function shownBlockAt(holder: Element, y: number): Element | undefined {
  let block: Element | null | undefined = firstReaching(holder.children, y);
  while (block && !block.getBoundingClientRect().width) block = block.nextElementSibling;
  if (!block) return undefined;
  const { node, contentDOM } = drawnBy(block) ?? {};
  const hasLines = contentDOM && !node?.isTextblock && !block.hasAttribute('data-far');
  return (hasLines && shownBlockAt(contentDOM, y)) || block;
}

/** Of a line that ends here so much must be seen, or else one looks at the next. */
const leastSeen = 4;

export function placeAt({ dom }: EditorView, pageY: number): ReadingPlace | undefined {
  const y = pageY - frameTop();
  const block = shownBlockAt(dom, y + leastSeen);
  if (!block) return undefined;
  const { top, height } = block.getBoundingClientRect();
  const share = height ? Math.min(1, Math.max(0, (y - top) / height)) : 0;
  return { block, share, y: frameTop() + top + share * height };
}

/** How far the place has moved down the window; not at all once its block is gone. */
export function driftOf({ block, share, y }: ReadingPlace): number {
  const { top, width, height } = block.getBoundingClientRect();
  return width ? frameTop() + top + share * height - y : 0;
}

export function returnTo(place: ReadingPlace | undefined): void {
  const drift = place ? driftOf(place) : 0;
  if (Math.abs(drift) < 1) return;
  scrollingWindow().scrollBy(0, drift);
  placeKeeping.onShift?.();
}

/** The text in the window stays where it is, though `change` gives other heights to the blocks above. */
export function keepingPlace(view: EditorView, change: () => void): void {
  const place = scrollingWindow().scrollY > 0 ? placeAt(view, pageTop()) : undefined;
  change();
  returnTo(place);
}
