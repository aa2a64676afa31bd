import { index } from '../base/dom/walkNodes';
import { EventType } from '../base/field/eventTypes';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { isTodo, toggle } from './todo';

/** A click on a check box checks it. */
export class TodoListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.listeners.TodoListener');
  }

  override handleClick(event: MouseEvent): boolean {
    const checkbox = event.target as Node;
    if (!isTodo(checkbox)) return false;
    const editor = this.editor!;
    if (editor.readOnly) {
      editor.dispatchEvent(EventType.ACTION_DENIED, { reason: { readOnly: true } });
      return false;
    }
    if (editor.config.client === 'android') {
      editor.select(checkbox.parentNode!, index(checkbox) + 1);
      // Checking a list off needs no keyboard.
      editor.field.blur();
    }
    event.preventDefault();
    editor.dispatchBeforeChange();
    toggle(checkbox);
    editor.dispatchChange();
    return true;
  }
}
