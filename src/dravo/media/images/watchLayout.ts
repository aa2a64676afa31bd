import { closest } from '../../base/dom/walkNodes';

/** Calls back after whatever may have moved the element. Ends with the function that it gives. */
export function watchLayout(element: Element, moved: () => void): () => void {
  const note = closest(element, 'vq-note') ?? document.body;
  const sizes = new ResizeObserver(moved);
  sizes.observe(element);
  sizes.observe(note);
  const content = new MutationObserver(moved);
  content.observe(note, { childList: true, subtree: true, characterData: true });
  window.addEventListener('resize', moved);
  return () => {
    sizes.disconnect();
    content.disconnect();
    window.removeEventListener('resize', moved);
  };
}
