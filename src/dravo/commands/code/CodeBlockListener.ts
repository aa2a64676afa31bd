import { isDiv, isList } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { keepingSelection } from '../../base/range/saveCursor';

/** Commands may leave text directly in a code block: it gets its line back. */
export class CodeBlockListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.CodeBlockListener');
  }

  override handleAfterExecCommand(): void {
    const range = this.editor!.getRange();
    const block = closest(range?.startContainer, '.vq-code');
    const first = block?.firstChild;
    if (!first || isDiv(first) || isList(first)) return;
    keepingSelection(range!, () => {
      const line = document.createElement('div');
      line.append(...block.childNodes);
      block.append(line);
    });
  }
}
