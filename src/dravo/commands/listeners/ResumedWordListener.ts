import { ResumedWord } from '../../../common/dom/ResumedWord';
import { blockAncestor, textsIn } from '../../base/dom/walkNodes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { fromInfo, selectRange } from '../../base/range/rangePoints';

/** A word that is composed on after a command has drawn its line anew stands there once. */
export class ResumedWordListener extends BasePlugin {
  private readonly word = new ResumedWord(letters => this.rangeBeforeCaret(letters) !== null);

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
    return text.data.slice(Math.max(start, 0), end) === letters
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
    if (range) selectRange(range);
  }

  override handleCompositionEnd(): void {
    this.word.end();
  }

  override handleBeforeInput({ inputType }: InputEvent): void {
    if (!/Composition/.test(inputType)) this.word.end();
  }
}
