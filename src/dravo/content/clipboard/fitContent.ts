import { linesOf } from '../../../common/text/linesOf';
import { flattenElement, unflattenElement } from '../../base/dom/changeNodes';
import { isEmptyContent } from '../../base/dom/emptiness';
import { keepLayout } from '../../base/dom/mendBlanks';
import { isBlockNode, isDiv } from '../../base/dom/nodeKinds';
import { plainText } from '../../base/dom/plainText';
import { closest } from '../../base/dom/walkNodes';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { itemAllowed } from '../../base/structure/structureRules';
import { getContent } from './pasteOptions';

/** Code and encrypted sections hold nothing but text. */
export const takesOnlyText = (place: Node): boolean => !itemAllowed('RESOURCE', place);

/** Lines without any formatting, for that place. Code shows blanks and tabs as they are. */
export function plainLines(text: string, place: Node): DocumentFragment {
  const template = document.createElement('template');
  if (!closest(place, '.vq-code')) template.innerHTML = text && getContent(text);
  else if (text)
    for (const line of linesOf(text)) {
      const paragraph = createParagraph();
      if (line) paragraph.textContent = line.replaceAll('  ', '\u00a0 ');
      template.content.append(paragraph);
    }
  return template.content;
}

/** The text of the content. What is revealed stays secret anywhere but in another section. */
export function textFor(content: ParentNode & Node, place: Node): string {
  if (!closest(place, '.vq-crypt-revealed'))
    for (const section of content.querySelectorAll('.vq-crypt-revealed')) section.remove();
  const text = plainText(content);
  // All that a picture leaves is a line break.
  return /[^\n]/.test(text) || !content.querySelector('img, embed, object') ? text : '';
}

function tableToLines(table: HTMLTableElement): void {
  const lines: Node[] = [];
  for (const row of table.rows) {
    if (lines.length) lines.push(createParagraph());
    for (const cell of row.cells) {
      unflattenElement(cell);
      lines.push(...[...cell.children].filter(line => !isEmptyContent(line)));
    }
  }
  (table.closest('vq-table') ?? table).replaceWith(...lines);
}

/** Makes the content a row of blocks, all of which may stand at that place. */
export function fitContent(given: DocumentFragment, place: Node): HTMLElement[] {
  const content = document.createElement('div');
  content.append(given);
  if (!itemAllowed('TABLE', place))
    for (const table of [...content.querySelectorAll('table')].reverse()) tableToLines(table);
  if (!itemAllowed('CODE', place))
    for (const block of content.querySelectorAll<HTMLElement>('.vq-code')) {
      unflattenElement(block);
      keepLayout(block);
      flattenElement(block);
    }
  if (!itemAllowed('HR', place)) for (const rule of content.querySelectorAll('hr')) rule.remove();
  unflattenElement(content);
  // What came in one piece was wrapped for its way through the filters.
  for (const group of [...content.children] as HTMLElement[])
    if (isDiv(group) && !group.attributes.length && [...group.children].some(isBlockNode)) {
      unflattenElement(group);
      flattenElement(group);
    }
  return [...content.children].filter(
    block => block.firstChild || !block.matches('div:not([style])'),
  ) as HTMLElement[];
}
