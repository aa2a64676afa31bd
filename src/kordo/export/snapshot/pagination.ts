import { breathe } from '../../../common/timing/breathe';

/** Where a page ends: each height counts twice. */
const mostHeight = 500;

/** Some of the lines or rows that `holder` has. */
export interface Part {
  holder: Element;
  from: number;
  to: number;
}

/** A block, or a part of one that is too tall for a picture: code and tables can have thousands of lines. */
export interface PagePiece {
  element: HTMLElement;
  part?: Part;
}

const linesOnPage = 100;

function partsOfCode(holder: Element): Part[] {
  const count = holder.childElementCount;
  const parts: Part[] = [];
  if (count > linesOnPage * 1.5)
    for (let from = 0; from < count; from += linesOnPage)
      parts.push({ holder, from, to: Math.min(from + linesOnPage, count) });
  return parts;
}

/** In the page's pixels. A picture of three times as many is still drawn in full. */
const tallestTable = 4000;

/** Cuts between rows, and never through a cell that reaches over several. */
function partsOfTable(holder: HTMLTableSectionElement): Part[] {
  if (holder.offsetHeight <= tallestTable) return [];
  const parts: Part[] = [];
  let part: Part = { holder, from: 0, to: 0 };
  let height = 0;
  let spannedTo = 0;
  for (const [index, row] of Array.from(holder.rows).entries()) {
    if (height + row.offsetHeight > tallestTable && index >= spannedTo && part.to > part.from) {
      parts.push(part);
      part = { holder, from: index, to: index };
      height = 0;
    }
    part.to = index + 1;
    height += row.offsetHeight;
    for (const cell of row.cells) spannedTo = Math.max(spannedTo, index + cell.rowSpan);
  }
  return [...parts, part];
}

function piecesOf(element: HTMLElement): PagePiece[] {
  const code = element.querySelector('.code-printed');
  const rows = element.querySelector('tbody');
  const parts = code ? partsOfCode(code) : rows ? partsOfTable(rows) : [];
  return parts.length > 1 ? parts.map(part => ({ element, part })) : [{ element }];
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
