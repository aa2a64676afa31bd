import { parseInert } from '../../../common/dom/inertDocument';

/** Joins the first paragraph of the added text to the last one of the text; the others follow. */
export function appendHtml(first: string, second: string): string {
  if (!first || !second) return first || second;
  const text = parseInert(first);
  const added = parseInert(second);
  const end = text.lastElementChild;
  const start = added.firstElementChild;
  if (!end || !start) return first + second;
  // An empty paragraph holds only a line break, which would come to stand inside the text.
  if (!end.textContent) end.replaceChildren();
  if (start.textContent) end.append(...start.childNodes);
  start.remove();
  text.append(...added.childNodes);
  return text.innerHTML;
}
