import { runBrowserCommand } from '../../common/dom/runBrowserCommand';
import { paragraphFor } from '../base/paragraphs/paragraph';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { liveRange, selectRange } from '../base/range/rangePoints';
import { getLeadingTodo } from './getLeadingTodo';

/** Whoever writes a line’s text anew, or deletes it, keeps the box before it, with its tick: nobody has chosen that. */
export class TodoLineListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.TodoLineListener');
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
