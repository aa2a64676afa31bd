/** How far one step moves a paragraph, in pixels. */
const step = 40;

function moveBy(paragraph: HTMLElement, pixels: number): void {
  const left = Math.max((Number.parseFloat(paragraph.style.marginLeft) || 0) + pixels, 0);
  paragraph.style.marginLeft = left ? `${left}px` : '';
  if (!paragraph.getAttribute('style')) paragraph.removeAttribute('style');
}

export const indentParagraph = (paragraph: HTMLElement): void => moveBy(paragraph, step);
export const outdentParagraph = (paragraph: HTMLElement): void => moveBy(paragraph, -step);
