import { keyToFocus } from '../../common/dom/keyToFocus';
import type { Untie } from '../../common/note/NoteLife';
import { getLeadingTodo, isTodo } from '../base/dom/getLeadingTodo';
import { index } from '../base/dom/walkNodes';
import { notePoint, noteRect } from '../base/dom/zoom';
import { isPhoneClient } from '../base/editor/env';
import { paragraphFor } from '../base/paragraphs/paragraph';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { createFromPoints, selectRange } from '../base/range/rangePoints';
import { toggle } from './todo';

/** A click on a check box checks it. */
export class TodoListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  private endWait?: Untie;

  constructor() {
    super('dravo.listeners.TodoListener');
  }

  /** For a finger the box reaches from the margin to the first letter, as high as its line. */
  private boxAt(event: MouseEvent): HTMLElement | null {
    const target = event.target as Node;
    if (isTodo(target)) return target;
    if (!isPhoneClient(this.editor!.config.client)) return null;
    const line = paragraphFor(createFromPoints(event.clientX, event.clientY)?.startContainer);
    const checkbox = line && getLeadingTodo(line);
    if (!checkbox) return null;
    const { x, y } = notePoint(event);
    const { right, top, height } = noteRect(checkbox);
    const { lineHeight, marginRight } = getComputedStyle(checkbox);
    const reach = Math.max(Number.parseFloat(lineHeight) || 0, height) / 2;
    const isBeside = x < right + Number.parseFloat(marginRight);
    return isBeside && Math.abs(y - top - height / 2) <= reach ? checkbox : null;
  }

  /** Beside the box the press would put the caret into the line, and open the keyboard. */
  override handleMouseDown(event: MouseEvent): boolean {
    if (!isTodo(event.target as Node) && this.boxAt(event)) event.preventDefault();
    return false;
  }

  /** Whoever has a real keyboard goes on where they wrote: without the focus the next letters would be lost. */
  private writeOnAtKey(): void {
    const editor = this.editor!;
    const range = editor.isFocused() && editor.getRange()?.cloneRange();
    if (!range) return;
    const writeOn = (event: KeyboardEvent) => {
      if (event.target !== document.body || editor.readOnly || !editor.field.contains(range.startContainer))
        return;
      editor.field.focus({ preventScroll: true });
      selectRange(range);
      keyToFocus(event);
    };
    this.endWait?.();
    this.endWait = editor.life.listen(document, 'keydown', writeOn, { capture: true, once: true });
  }

  override handleClick(event: MouseEvent): boolean {
    const checkbox = this.boxAt(event);
    if (!checkbox) return false;
    const editor = this.editor!;
    // Whoever hears of all clicks tells the host.
    if (editor.readOnly) return false;
    if (editor.config.client === 'android') {
      this.writeOnAtKey();
      editor.selection.select(checkbox.parentNode!, index(checkbox) + 1);
      // Checking a list off needs no keyboard.
      editor.field.blur();
    }
    event.preventDefault();
    editor.dispatchBeforeChange();
    toggle(checkbox);
    editor.dispatchWholeChange();
    return true;
  }
}
