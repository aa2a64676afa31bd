import { holdBlanks, loosenAround } from '../../base/dom/mendBlanks';
import { isTextNode } from '../../base/dom/nodeKinds';
import { BasePlugin } from '../../base/plugins/BasePlugin';

/**
 * A blank that is typed at a text's end is a no-break one until a letter follows. The browser sees to that only within
 * one format: beside a link, for one, the line could never break.
 */
export class BlankListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.BlankListener');
  }

  /** Writing over a line's first word, the browser may drop the blank behind it, and go on in the next word's format. */
  override handleBeforeInput({ inputType, isComposing }: InputEvent): void {
    if (/^insert(Replacement)?Text$/.test(inputType) && !isComposing) this.holdSelected();
  }

  override handleCompositionStart(): void {
    this.holdSelected();
  }

  private holdSelected(): void {
    const selected = this.editor!.getRange();
    const { endContainer: text, endOffset = 0 } = selected ?? {};
    if (selected?.collapsed === false && isTextNode(text) && endOffset + 1 === text.length)
      holdBlanks(selected);
  }

  override handleInput({ inputType, data, isComposing }: InputEvent): void {
    const isTakenBack = /^delete(Content|Word|SoftLine)/.test(inputType) && !isComposing;
    if (data ? inputType === 'insertText' : isTakenBack) this.loosenAround(data ?? '');
  }

  override handleCompositionEnd({ data }: CompositionEvent): void {
    if (data) this.loosenAround(data);
  }

  private loosenAround(written: string): void {
    const { startContainer: container, startOffset: end = 0 } = this.editor!.getRange() ?? {};
    const start = end - written.length;
    if (isTextNode(container) && start >= 0) loosenAround(container, start, end);
  }
}
