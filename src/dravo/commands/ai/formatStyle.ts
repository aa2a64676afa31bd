import { isEmptyContent } from '../../base/dom/emptiness';
import { isHeader } from '../../base/dom/nodeKinds';
import { isTextBlock } from './noteBlocks';

/** How far the first line of a paragraph stands in, in blanks. */
const indent = 8;

const spacing = { lineHeight: '1.6', marginTop: '2px', marginBottom: '2px' };

/** Spaces paragraphs evenly, leaves one of several empty lines, and indents first lines. */
export function formatStyle(field: HTMLElement): void {
  let isAfterEmpty = false;
  for (const block of [...field.children] as HTMLElement[]) {
    if (!isTextBlock(block)) {
      isAfterEmpty = false;
      continue;
    }
    Object.assign(block.style, spacing);
    if (isEmptyContent(block)) {
      if (isAfterEmpty) block.remove();
      isAfterEmpty = true;
      continue;
    }
    isAfterEmpty = false;
    const missing = indent - /^\s*/.exec(block.textContent ?? '')![0].length;
    const isHeading: boolean = isHeader(block);
    if (isHeading || missing <= 0 || block.querySelector('.tasklist, .vq-todo')) continue;
    const blanks = '\u00a0'.repeat(missing);
    if (block.firstChild?.nodeName !== 'IMG') block.prepend(blanks);
    else block.prepend(Object.assign(document.createElement('span'), { textContent: blanks }));
  }
}
