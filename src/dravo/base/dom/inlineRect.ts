/** The block's box, as wide as what stands in it and not as the note. */
export function inlineRect(block: HTMLElement): DOMRect {
  const { top, left, height } = block.getBoundingClientRect();
  const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  let right = left;
  while (walker.nextNode()) {
    range.selectNodeContents(walker.currentNode);
    right = Math.max(right, range.getBoundingClientRect().right);
  }
  return new DOMRect(left, top, right - left, height);
}
