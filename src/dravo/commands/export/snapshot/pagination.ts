/** Where a page ends: each height counts twice. */
const mostHeight = 500;

/** A copy of a canvas would be empty. */
function cloneAllCanvas(block: HTMLElement): HTMLElement {
  const copy = block.cloneNode(true) as HTMLElement;
  const [live, made] = [block, copy].map(root => [
    ...(root instanceof HTMLCanvasElement ? [root] : []),
    ...root.querySelectorAll('canvas'),
  ]);
  for (const [at, canvas] of made.entries())
    if (canvas.width && canvas.height) canvas.getContext('2d')?.drawImage(live[at], 0, 0);
  return copy;
}

/** Copies of the blocks, in groups that make a picture each. */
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
    page.push(cloneAllCanvas(block));
  }
  if (page.length) pages.push(page);
  return pages;
}
