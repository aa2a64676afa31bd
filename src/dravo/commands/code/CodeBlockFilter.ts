import { BasePlugin } from '../../base/plugins/BasePlugin';
import { setMetadata } from '../../base/styles/metadata';
import { createCodeBlock } from './createCodeBlock';

/** How a code block looks where nobody knows it as one. */
const storedStyle =
  'box-sizing: border-box; padding: 8px; font-family: Monaco, Menlo, Consolas, "Courier New", monospace; ' +
  'font-size: 12px; color: rgb(51, 51, 51); border-radius: 4px; background-color: rgb(251, 250, 248); ' +
  'border: 1px solid rgba(0, 0, 0, 0.15);';

/** Code blocks between their stored form and that of the editor. */
export class CodeBlockFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.CodeBlockFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    for (const stored of [...content.querySelectorAll('[data-vq-codeblock]')].reverse())
      stored.replaceWith(createCodeBlock(stored.childNodes));
  }

  override cleanContentsDom(copy: HTMLElement): void {
    for (const block of [...copy.querySelectorAll('.vq-code')].reverse()) {
      const stored = copy.ownerDocument.createElement('div');
      stored.setAttribute('style', storedStyle);
      stored.append(...block.childNodes);
      setMetadata(stored, '-vq-codeblock', true);
      block.replaceWith(stored);
    }
  }
}
