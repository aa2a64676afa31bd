/*
 * Marks the first line of the passage under the pointer with a hover class, with at most one line
 * marked at a time.
 */
import type { EditorView } from 'prosemirror-view';
import { debounce } from '../../common/timing/debounce';

/**
 * Remembered so that moves within one paragraph do not search for the header again.
 */
let lastParagraph: Element | null = null;
let header: Element | null = null;

function setHeader(element: Element | null): void {
  if (element === header) return;
  header?.classList.remove('hover');
  element?.classList.add('hover');
  header = element;
}

const isMarked = ({ classList }: Element) =>
  classList.contains('bookFragmentWrap') || classList.contains('userExperienceWrap');

function headerOf(paragraph: Element | null): Element | null {
  // Climbs from a thought or a later book line to the book line that opens the card, and gives up
  // at the first unmarked element.
  for (let at = paragraph; at && isMarked(at); at = at.previousElementSibling) {
    if (at.classList.contains('bookFragmentWrap') && at.classList.contains('header')) return at;
  }
  return null;
}

/** A passage under the pointer offers its handles at its first line. */
export const trackGroupHover = debounce((target: EventTarget | null, view: EditorView) => {
  const paragraph = target instanceof Element && view.dom.contains(target) ? target.closest('.p') : null;
  if (paragraph === lastParagraph) return;
  lastParagraph = paragraph;
  setHeader(headerOf(paragraph));
}, 100);

export function clearGroupHover(): void {
  // A pending run has to be dropped first, or it would set the hover again after it was cleared.
  trackGroupHover.cancel();
  lastParagraph = null;
  setHeader(null);
}
