import { createParagraph } from '../../base/paragraphs/paragraph';

/** A code block at the very top would leave no way to write above it. */
export function keepTopSpace({ firstElementChild: first }: HTMLElement): void {
  if (first?.matches('.vq-code')) first.before(createParagraph());
}

/** A code block with the given lines, or with an empty one. */
export function createCodeBlock(lines: Iterable<Node> = []): HTMLElement {
  const block = document.createElement('div');
  block.className = 'vq-code';
  block.append(...lines);
  if (!block.firstChild) block.append(createParagraph());
  return block;
}
