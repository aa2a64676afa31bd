import { ResumedWord } from '../../../common/dom/ResumedWord';
import { isTextNode } from '../../base/dom/nodeKinds';
import { blockAncestor, textsIn } from '../../base/dom/walkNodes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { fromInfo, selectFromInfo, selectRange } from '../../base/range/rangePoints';

/** A word that is composed on after a command has drawn its line anew stands there once. */
export class ResumedWordListener extends BasePlugin {
  private readonly word = new ResumedWord(letters => this.rangeBeforeCaret(letters) !== null);

  /** Chromium has reckoned the caret's place behind the new word from the end of the letters that give way to it. */
  private start: Range | null = null;

  constructor() {
    super('dravo.listeners.ResumedWordListener');
  }

  private rangeBeforeCaret(letters: string): Range | null {
    const caret = this.editor!.getRange();
    if (!caret?.collapsed) return null;
    const { startContainer, startOffset } = caret;
    const line = blockAncestor(startContainer.childNodes[startOffset] ?? startContainer);
    const text = line && textsIn(line).findLast(text => text.data && caret.comparePoint(text, 1) <= 0);
    if (!text) return null;
    const end = text === startContainer ? startOffset : text.length;
    const start = end - letters.length;
    // A command may have changed their case.
    return text.data.slice(Math.max(start, 0), end).toLowerCase() === letters.toLowerCase()
      ? fromInfo({ container: text, offset: start }, { container: text, offset: end })
      : null;
  }

  override handleCompositionStart(): void {
    this.word.start();
  }

  /** What is selected gives way to the word that comes now. */
  override handleCompositionUpdate({ data }: CompositionEvent): void {
    const letters = this.word.update(data);
    const range = letters && this.rangeBeforeCaret(letters);
    if (!range) return;
    this.start = range.cloneRange();
    selectRange(range);
  }

  override handleInput({ data }: InputEvent): void {
    const { start } = this;
    this.start = null;
    if (!start || !data) return;
    const { startContainer, startOffset } = start;
    const text = startContainer.childNodes[startOffset] ?? startContainer;
    const offset = (text === startContainer ? startOffset : 0) + data.length;
    if (isTextNode(text) && offset <= text.length) selectFromInfo({ container: text, offset });
  }

  override handleCompositionEnd(): void {
    this.word.end();
  }

  override handleBeforeInput(event: InputEvent): void {
    const { inputType, data, isComposing } = event;
    if (/Composition/.test(inputType)) return;
    const isText = inputType === 'insertText' && !isComposing && data;
    if (isText && this.word.accepts(data) && this.rangeBeforeCaret(data)) event.preventDefault();
    else {
      const letters = isText && this.word.replacedBy(data);
      const range = letters && this.rangeBeforeCaret(letters);
      if (range) selectRange(range);
    }
    this.word.end();
  }
}
