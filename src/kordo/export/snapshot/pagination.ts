import { breathe } from '../../../common/timing/breathe';

/** Where a page ends: each height counts twice. */
const mostHeight = 500;

/** A block, or some lines of one that is too tall for a picture: code can be thousands of lines long. */
export interface PagePiece {
  element: HTMLElement;
  lines?: readonly [from: number, to: number];
}

/** What holds the lines of a code block that is shown whole. */
export const printedLines = '.code-printed';
const linesOnPage = 100;

function piecesOf(element: HTMLElement): PagePiece[] {
  const count = element.querySelector(printedLines)?.childElementCount ?? 0;
  if (count <= linesOnPage * 1.5) return [{ element }];
  const pieces: PagePiece[] = [];
  for (let from = 0; from < count; from += linesOnPage)
    pieces.push({ element, lines: [from, Math.min(from + linesOnPage, count)] });
  return pieces;
}

const heightOf = ({ offsetHeight, clientHeight }: HTMLElement) => offsetHeight || clientHeight;

/** Cuts the header and the note into pages of whole blocks. */
export async function pagination(header: Element | null, note: Element): Promise<PagePiece[][]> {
  const pages: PagePiece[][] = [];
  let page: PagePiece[] = [];
  let total = 0;
  const since = { time: performance.now() };
  for (const element of [...(header?.children ?? []), ...note.children] as HTMLElement[]) {
    const height = heightOf(element);
    const [first, ...more] = piecesOf(element);
    total += height;
    if (total + height > mostHeight && page.length) {
      pages.push(page);
      page = [];
      total = 0;
    } else total += height;
    page.push(first);
    for (const piece of more) {
      pages.push(page);
      page = [piece];
    }
    await breathe(since);
  }
  if (page.length) pages.push(page);
  return pages;
}
