/*
 * Answers a query with the note's text blocks as JSON, each with its index and its text, in which
 * bold parts are marked. Executing the command does nothing; the work is in the query.
 */
import { isTextNode, matches } from '../../base/dom/nodeKinds';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { isPlaceholderVisible } from '../../base/store/dravoStoreSelectors';
import { textBlocks, topLevelBlocks } from './noteBlocks';

/**
 * Only a direct child whose own inline weight is exactly "bold" is marked. Bold that is nested
 * deeper comes through as plain text.
 */
function textWithBold(block: HTMLElement): string {
  const texts = [...block.childNodes].map(node => {
    const text = node.textContent ?? '';
    const isBold = !isTextNode(node) && matches(node, '*') && node.style.fontWeight === 'bold';
    return isBold ? `<b>${text}</b>` : text;
  });
  return texts.join('').trim();
}

/** The note's paragraphs as the host hands them to the assistant. */
export class AIFormatRequest extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('AIFormatRequest', 'aiformatrequest');
  }

  override execCommand(): boolean {
    return false;
  }

  override queryCommandValue(): string {
    const { field } = this.editor!;
    const answer = { value: '', success: false, hasTitle: false, isEmpty: isPlaceholderVisible() };
    try {
      answer.hasTitle = topLevelBlocks(field).some(block => block.matches('h1, h2, h3') && block.textContent);
      const blocks = textBlocks(field).map(({ block, index }) => ({
        block_id: index,
        plain_text: textWithBold(block),
      }));
      // The value is JSON within JSON, so the reader has to parse twice. Success is set last:
      // after an error it stays false and the value empty.
      Object.assign(answer, { value: JSON.stringify(blocks), success: true });
    } catch (error) {
      this.log.severe('queryCommandValue aiFormatRequest error: ', error);
    }
    return JSON.stringify(answer);
  }
}
