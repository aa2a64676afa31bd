import { copyPiece, partsOf } from '../../../../common/snapshot/blockPieces';

/** Where a page ends: each height counts twice. */
const mostHeight = 500;

function copiesOf(element: HTMLElement): HTMLElement[] {
  const parts = partsOf(element);
  return parts.length > 1 ? parts.map(part => copyPiece({ element, part })) : [copyPiece({ element })];
}

/** Copies of the blocks, in groups that make a picture each; one that is too tall for that has several. */
export function pagination(blocks: Iterable<HTMLElement>): HTMLElement[][] {
  const pages: HTMLElement[][] = [];
  let page: HTMLElement[] = [];
  let total = 0;
  for (const block of blocks) {
    const height = block.offsetHeight || block.clientHeight;
    total += height;
    if (total + height > mostHeight) {
      if (page.length) pages.push(page);
      page = [];
      total = 0;
    } else total += height;
    const [first, ...more] = copiesOf(block);
    page.push(first);
    for (const copy of more) {
      pages.push(page);
      page = [copy];
    }
  }
  if (page.length) pages.push(page);
  return pages;
}
