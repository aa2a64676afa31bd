/*
 * Puts one cover element into the page and renders a component in it that is loaded on demand. The
 * shared variable holds the element with its root: mounting again does nothing while it is set,
 * and unmounting clears it after destroying the root and removing the element.
 */
import { editorStore } from '../base/store/editorStore';
import { LazyRoot } from '../base/views/LazyRoot';
import { lateComponent } from '../base/views/lateComponent';

const BookCover = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './BookCover')).BookCover,
);

let mounted: { element: HTMLElement; root: LazyRoot } | undefined;

export const bookCoverElement = (): HTMLElement | undefined => mounted?.element;

/** Shows the card above the note. */
export function mountBookCover(): void {
  if (mounted) return;
  const { paddingLeft, paddingRight, marginRight } = editorStore.getState().editorInfo;
  const note = document.querySelector<HTMLElement>('vq-note');
  // A number from the editor's settings wins, even 0; otherwise the note's inline style counts,
  // and 0px without a note.
  const pixels = (value: unknown, ofNote = '0px') => (typeof value === 'number' ? `${value}px` : ofNote);
  const element = document.createElement('vq-book-cover');
  element.className = 'book-cover';
  Object.assign(element.style, {
    paddingLeft: pixels(paddingLeft, note?.style.paddingLeft),
    paddingRight: pixels(paddingRight, note?.style.paddingRight),
    marginRight: pixels(marginRight, note?.style.marginRight),
  });
  if (note) note.before(element);
  else document.body.prepend(element);
  const root = new LazyRoot(element);
  root.render(<BookCover />);
  mounted = { element, root };
}

export function unmountBookCover(): void {
  mounted?.root.destroy();
  mounted?.element.remove();
  mounted = undefined;
}
