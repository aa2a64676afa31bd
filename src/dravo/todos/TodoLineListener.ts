import { browserChecks } from '../../common/dom/browserChecks';
import { runBrowserCommand } from '../../common/dom/runBrowserCommand';
import { getLeadingTodo } from '../base/dom/getLeadingTodo';
import { paragraphFor } from '../base/paragraphs/paragraph';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { liveRange, placeCaretAfter, selectRange } from '../base/range/rangePoints';

/** Whether no word stands between them. */
function isBeside(caret: Range, checkbox: Node): boolean {
  const words = caret.cloneRange();
  if (caret.comparePoint(checkbox, 0) < 0) words.setStartAfter(checkbox);
  return !String(words);
}

/** What a Mac's keys with Control do, by the names of the others. */
const keysWithControl: Record<string, string> = {
  a: 'Home',
  b: 'ArrowLeft',
  f: 'ArrowRight',
  n: 'ArrowDown',
  p: 'ArrowUp',
};

/** Whoever writes a line’s text anew, or deletes it, keeps the box before it, with its tick: nobody has chosen that. */
export class TodoLineListener extends BasePlugin {
  /** A key is leading the caret to other words. */
  private isOnItsWay = false;

  constructor() {
    super('dravo.listeners.TodoLineListener');
  }

  override handleKeyDown({ key: pressed, ctrlKey, shiftKey }: KeyboardEvent): void {
    this.arrive();
    const key = (browserChecks.isMac && ctrlKey && keysWithControl[pressed]) || pressed;
    const [caret, checkbox] = /Left|Home/.test(key) ? this.caretAndBox() : [];
    const isAtStart = caret && checkbox && isBeside(caret, checkbox);
    this.isOnItsWay = /^(Arrow|Home|Page)/.test(key) && !shiftKey && !isAtStart;
  }

  override handleInputMethodKey(): void {
    this.arrive();
  }

  override handleMouseDown(): void {
    this.isOnItsWay = false;
  }

  override handleNativeSelectionChange(): void {
    this.arrive();
    this.isOnItsWay = false;
  }

  private caretAndBox(): [caret?: Range, checkbox?: HTMLElement | null] {
    const caret = this.editor!.getRange();
    const line = caret?.collapsed && paragraphFor(caret.startContainer);
    return line ? [caret, getLeadingTodo(line)] : [];
  }

  /** A line's words start behind its box. From there the next key leads before the box, where Enter makes room. */
  private arrive(): void {
    const [caret, checkbox] = this.isOnItsWay ? this.caretAndBox() : [];
    if (!caret || !checkbox || caret.comparePoint(checkbox, 0) < 0) return;
    this.isOnItsWay = false;
    placeCaretAfter(checkbox);
  }

  override handleBeforeInput(event: InputEvent): boolean {
    const { inputType, isComposing } = event;
    if (inputType === 'insertText' && !isComposing) this.spareBox();
    if (/^delete(WordForward|SoftLine|HardLine)/.test(inputType)) {
      const [reached] = event.getTargetRanges();
      if (!reached || !this.spareBox(liveRange(reached))) return false;
      event.preventDefault();
      return this.editor!.execCommand('delete', 'selection');
    }
    // WebKit deletes before it tells that a composition starts, and what was selected until now.
    if (inputType !== 'deleteByComposition' || !this.spareBox()) return false;
    event.preventDefault();
    runBrowserCommand('delete');
    return true;
  }

  override handleCompositionStart(): void {
    this.spareBox();
  }

  private spareBox(range = this.editor!.getRange()): boolean {
    const line = range && paragraphFor(range.startContainer);
    const checkbox = line && getLeadingTodo(line);
    if (!checkbox || !String(range) || !line.contains(range.endContainer) || !range.intersectsNode(checkbox))
      return false;
    const text = range.cloneRange();
    text.setStartAfter(checkbox);
    selectRange(text);
    return true;
  }
}
