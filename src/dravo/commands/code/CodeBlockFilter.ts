import { plainText } from '../../base/dom/plainText';
import { format } from '../../base/editor/format';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { setMetadata } from '../../base/styles/metadata';
import { createCodeBlock } from './createCodeBlock';

/** How a code block looks where nobody knows it as one. */
const storedStyle =
  'box-sizing: border-box; padding: 8px; font-family: Monaco, Menlo, Consolas, "Courier New", monospace; ' +
  'font-size: 12px; color: rgb(51, 51, 51); border-radius: 4px; background-color: rgb(251, 250, 248); ' +
  'border: 1px solid rgba(0, 0, 0, 0.15);';

/** The newer editor keeps a block's language, title and id in its style, and its lines as one text. */
const newerBlocks = 'div[style*="--vq-codeblock"]';
const ownedByOne = /--vq-(?:blockId|code|clipboard|pm-slice):[^;]*;?\s*/g;

function readNewerBlock(stored: HTMLElement, isCopy: boolean): HTMLElement {
  const text = stored.querySelector('div, br') ? plainText(stored) : (stored.textContent ?? '');
  const block = createCodeBlock(
    text.split('\n').map(code => {
      const line = createParagraph();
      if (code) line.textContent = code;
      return line;
    }),
  );
  const style = stored.getAttribute('style')!;
  block.dataset.storedStyle = isCopy ? style.replace(ownedByOne, '') : style;
  return block;
}

/** Code blocks between their stored form and that of the editor. */
export class CodeBlockFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.CodeBlockFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const isCopy = this.editor!.context.format === format.CLIPBOARD;
    for (const stored of content.querySelectorAll<HTMLElement>(newerBlocks))
      stored.replaceWith(readNewerBlock(stored, isCopy));
    for (const stored of [...content.querySelectorAll('[data-vq-codeblock]')].reverse())
      stored.replaceWith(createCodeBlock(stored.childNodes));
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const isCopy = this.editor!.context.format === format.CLIPBOARD;
    for (const block of [...copy.querySelectorAll<HTMLElement>('.vq-code')].reverse()) {
      const stored = copy.ownerDocument.createElement('div');
      const newerStyle = block.dataset.storedStyle;
      stored.setAttribute('style', newerStyle ?? storedStyle);
      // Other programs would show one text as one line.
      if (newerStyle && !isCopy) stored.textContent = plainText(block).replaceAll('  ', '\u00a0 ');
      else stored.append(...block.childNodes);
      if (!newerStyle) setMetadata(stored, '-vq-codeblock', true);
      block.replaceWith(stored);
    }
  }
}
