import { parseInert } from '../../../common/dom/inertDocument';

const lines = 'p, h1, h2, h3, li, blockquote';

/** Joins the first line of the added text to the last one of the text; the others follow. */
export function appendHtml(first: string, second: string): string {
  if (!first || !second) return first || second;
  const text = parseInert(first);
  const added = parseInert(second);
  const end = [...text.querySelectorAll(lines)].at(-1);
  const start = [...added.querySelectorAll(lines)].find(line => !line.querySelector(lines));
  if (!end || !start) return first + second;
  if (start.textContent) {
    // An empty line holds only a line break, which would come to stand inside the text.
    if (!end.textContent) end.replaceChildren();
    end.append(...start.childNodes);
  }
  let emptied = start;
  while (emptied.parentElement !== added && emptied.parentElement?.childNodes.length === 1)
    emptied = emptied.parentElement;
  emptied.remove();
  text.append(...added.childNodes);
  return text.innerHTML;
}
