/*
 * Flips a check box when it is clicked, between the events that announce a change and report it.
 * It also runs on uneditable fields, so that a click in a read-only note is answered with a denial
 * event and changes nothing.
 */
import { EventType } from '../../base/field/eventTypes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { isChecked, isTodo, setChecked } from './todo';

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
    event.preventDefault();
    if (editor.readOnly) {
      editor.dispatchEvent(EventType.ACTION_DENIED, { reason: { readOnly: true } });
      return true;
    }
    editor.dispatchBeforeChange();
    setChecked(checkbox, !isChecked(checkbox));
    editor.dispatchChange();
    return true;
  }
}
