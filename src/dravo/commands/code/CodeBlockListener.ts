import { isBlockNode } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { keepingSelection } from '../../base/range/saveCursor';

/** Commands and deletions may leave text directly in a code block or a quote: it gets its line back. */
export class CodeBlockListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.CodeBlockListener');
  }

  override handleAfterExecCommand(): void {
    this.giveLine();
  }

  override handleInput(): void {
    this.giveLine();
  }

  private giveLine(): void {
    // The browser loses a text that is moved while a word is composed in it.
    if (this.editor!.context.isComposing) return;
    const range = this.editor!.getRange();
    const block = closest(range?.startContainer, '.vq-code, blockquote:not(.vq-crypt)');
    const first = block?.firstChild;
    if (!first || isBlockNode(first)) return;
    keepingSelection(range!, () => {
      const line = document.createElement('div');
      line.append(...block.childNodes);
      block.append(line);
    });
  }
}
