import { runBrowserCommand } from '../../common/dom/runBrowserCommand';
import { paragraphFor } from '../base/paragraphs/paragraph';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { selectRange } from '../base/range/rangePoints';
import { getLeadingTodo } from './getLeadingTodo';

/** Whoever writes a line's text anew keeps the box before it, with its tick: nobody has chosen that. */
export class TodoLineListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.TodoLineListener');
  }

  override handleBeforeInput(event: InputEvent): boolean {
    const { inputType, isComposing } = event;
    if (inputType === 'insertText' && !isComposing) this.spareBox();
    // WebKit deletes before it tells that a composition starts, and what was selected until now.
    if (inputType !== 'deleteByComposition' || !this.spareBox()) return false;
    event.preventDefault();
    runBrowserCommand('delete');
    return true;
  }

  override handleCompositionStart(): void {
    this.spareBox();
  }

  private spareBox(): boolean {
    const range = this.editor!.getRange();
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
