/** Where something shows, in the page's own coordinates. */
export interface Box {
  top: number;
  left: number;
  right: number;
  height: number;
}

const name = 'current-match';

/** Brings a match into view, and sets it off from the others. The page's own elements stay as they are. */
export function showCurrentMatch(page: Window, boxes: Box[]): void {
  const { document, CSS, Highlight } = page as Window & typeof globalThis;
  CSS.highlights?.delete(name);
  const [first, last] = [boxes[0], boxes.at(-1)];
  if (!first || !last) return;
  page.scrollTo(0, first.top - page.innerHeight / 2);
  if (!CSS.highlights || !document.caretRangeFromPoint) return;
  const placeAt = (x: number, { top, height }: Box) =>
    document.caretRangeFromPoint(x, top + height / 2 - page.scrollY);
  const [start, end] = [placeAt(first.left + 1, first), placeAt(last.right - 1, last)];
  if (!start || !end) return;
  const range = document.createRange();
  range.setStart(start.startContainer, start.startOffset);
  range.setEnd(end.startContainer, end.startOffset);
  if (!document.getElementById(name)) {
    const style = Object.assign(document.createElement('style'), { id: name });
    style.textContent = `::highlight(${name}) { background-color: var(--current-match-color); }`;
    document.head.append(style);
  }
  CSS.highlights.set(name, new Highlight(range));
}
