import { runBrowserCommand } from '../../common/dom/runBrowserCommand';
import { paragraphFor } from '../base/paragraphs/paragraph';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { liveRange, selectRange } from '../base/range/rangePoints';
import { getLeadingTodo } from './getLeadingTodo';

/** Whoever writes a line's text anew keeps the box before it, with its tick: nobody has chosen that. */
export class TodoLineListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.TodoLineListener');
  }

  override handleBeforeInput(event: InputEvent): boolean {
    const { inputType, isComposing } = event;
    if (inputType === 'insertText' && !isComposing) this.spareBox();
    // To WebKit a word that is deleted from the line's start begins with the box, as a whole line does everywhere.
    if (/^delete(Word|SoftLine|HardLine)/.test(inputType)) {
      const [reached] = event.getTargetRanges();
      if (!reached || !this.spareBox(reached)) return false;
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

  private spareBox(reached: AbstractRange | null = this.editor!.getRange()): boolean {
    const range = reached && liveRange(reached);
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
