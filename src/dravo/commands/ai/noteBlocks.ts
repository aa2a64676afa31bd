import { isEditorElement } from '../../base/dom/nodeKinds';
import { objectLine } from '../../base/normalize/partialNormalize';
import { isParagraph } from '../../base/paragraphs/paragraph';

/** The newer editor's passages from books, and the lines that its pictures and cards have only while they are edited. */
const newerBlocks = `[style*="--vq-summary"], [${objectLine}]`;

/** Code and encrypted sections may hold their text directly, and are no paragraphs for that. */
export const isTextBlock = (block: HTMLElement): boolean =>
  isParagraph(block) && !isEditorElement(block) && !block.matches(newerBlocks);

/** The note's blocks. Some notes stand in one element as a whole. */
export function topLevelBlocks(field: HTMLElement): HTMLElement[] {
  const blocks = [...field.children] as HTMLElement[];
  return blocks.length === 1 && blocks[0].localName === 'span'
    ? ([...blocks[0].children] as HTMLElement[])
    : blocks;
}

/** Those that may become headings, with their place among all. */
export const textBlocks = (field: HTMLElement): { block: HTMLElement; index: number }[] =>
  topLevelBlocks(field)
    .map((block, index) => ({ block, index }))
    .filter(
      ({ block }) => isTextBlock(block) && !block.querySelector('a[href], .vq-todo, .vq-crypt-revealed'),
    );
