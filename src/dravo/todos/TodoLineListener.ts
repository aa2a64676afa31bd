import { runBrowserCommand } from '../../common/dom/runBrowserCommand';
import { paragraphFor } from '../base/paragraphs/paragraph';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { liveRange, selectRange } from '../base/range/rangePoints';
import { getLeadingTodo } from './getLeadingTodo';

/**
 * Whoever writes a line’s text anew keeps the box before it, with its tick: nobody has chosen that. And what a key deletes
 * of a line ends where that begins.
 */
export class TodoLineListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.TodoLineListener');
  }

  override handleBeforeInput(event: InputEvent): boolean {
    const { inputType, isComposing } = event;
    if (inputType === 'insertText' && !isComposing) this.spareBox();
    if (/^delete(Word|SoftLine|HardLine)/.test(inputType)) {
      const reached = this.reachedBy(event);
      if (!reached) return false;
      event.preventDefault();
      if (!this.spareBox(reached)) selectRange(reached);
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

  /** What a key that deletes a word or a line means, where the browser takes more. */
  private reachedBy(event: InputEvent): Range | null {
    const [told] = event.getTargetRanges();
    const reached = told && liveRange(told);
    const caret = this.editor!.getRange();
    const line = caret?.collapsed ? paragraphFor(caret.startContainer) : null;
    if (!reached || !line) return null;
    // Where only blanks, or a box, stand before the caret, WebKit takes the last word of the line above, too.
    const isBeyond = !line.contains(reached.startContainer);
    if (isBeyond) reached.setStart(line, 0);
    // To WebKit the first word begins with the box, as the whole line does everywhere.
    const checkbox = getLeadingTodo(line);
    const hasBox = checkbox !== null && reached.intersectsNode(checkbox);
    const isWrong = isBeyond ? hasBox || String(reached) !== '' : hasBox && String(reached) !== '';
    return isWrong ? reached : null;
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
