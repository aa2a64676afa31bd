import { isDiv } from '../dom/nodeKinds';

/** How far one step moves a paragraph, in pixels. */
const step = 40;

const marginOf = ({ style }: HTMLElement) => Number.parseFloat(style.marginLeft) || 0;

function moveBy(paragraph: HTMLElement, pixels: number): void {
  const left = Math.max(marginOf(paragraph) + pixels, 0);
  paragraph.style.marginLeft = left ? `${left}px` : '';
  if (!paragraph.getAttribute('style')) paragraph.removeAttribute('style');
}

/** Lines that were indented as one block, as in older notes, each take its margin over. */
function takeMarginOver(line: HTMLElement): void {
  const { parentElement: group } = line;
  // The newer editor's quotes and boxes stand in as a whole.
  if (!isDiv(group) || group.matches('.vq-code, [style*="--vq-"]')) return;
  if (!marginOf(group)) takeMarginOver(group);
  const margin = marginOf(group);
  if (margin <= 0) return;
  for (const each of group.children) moveBy(each as HTMLElement, margin);
  moveBy(group, -margin);
}

export const indentParagraph = (paragraph: HTMLElement): void => moveBy(paragraph, step);

export function outdentParagraph(paragraph: HTMLElement): void {
  if (!marginOf(paragraph)) takeMarginOver(paragraph);
  moveBy(paragraph, -step);
}
