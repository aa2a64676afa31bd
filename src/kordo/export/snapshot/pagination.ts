/*
 * Shares out the top-level blocks of header and note over pages, in their order, and only
 * describes them: no element is copied or moved here. A block is one piece, or several where its
 * code lines or partsOf divide it. Small blocks gather on a page until the limit is passed, while
 * each further piece of a divided block opens a new page.
 */
import { type BlockPiece, type Part, partsOf } from '../../../common/snapshot/blockPieces';
import { breathe } from '../../../common/timing/breathe';

/** Where a page ends: each height counts twice. */
const mostHeight = 500;

const linesOnPage = 100;

function partsOfCode(holder: Element): Part[] {
  const count = holder.childElementCount;
  const parts: Part[] = [];
  // Up to 150 lines give no parts, and piecesOf then asks partsOf instead; 151 lines give 0 to 100
  // and 100 to 151.
  if (count > linesOnPage * 1.5)
    for (let from = 0; from < count; from += linesOnPage)
      parts.push({ holder, from, to: Math.min(from + linesOnPage, count) });
  return parts;
}

function piecesOf(element: HTMLElement): BlockPiece[] {
  const code = element.querySelector('.code-printed');
  const codeParts = code ? partsOfCode(code) : [];
  const parts = codeParts.length ? codeParts : partsOf(element);
  return parts.length > 1 ? parts.map(part => ({ element, part })) : [{ element }];
}

/**
 * An element that is no HTMLElement, such as an SVG, has no offsetHeight, so its clientHeight
 * counts.
 */
const heightOf = ({ offsetHeight, clientHeight }: HTMLElement) => offsetHeight || clientHeight;

/** Cuts the header and the note into pages of whole blocks. */
export async function pagination(header: Element | null, note: Element): Promise<BlockPiece[][]> {
  const pages: BlockPiece[][] = [];
  let page: BlockPiece[] = [];
  let total = 0;
  const since = { time: performance.now() };
  for (const element of [...(header?.children ?? []), ...note.children] as HTMLElement[]) {
    const height = heightOf(element);
    const [first, ...more] = piecesOf(element);
    total += height;
    // Eight blocks of 100 give pages of 2, 3 and 3: the third block makes 500 + 100 and opens a
    // page, where the count starts again at 0 without it. The check of page.length keeps a tall
    // first block from leaving an empty page before it.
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
  // A note without blocks gives no page at all, not an empty one.
  if (page.length) pages.push(page);
  return pages;
}
