import { BasePlugin } from '../../base/plugins/BasePlugin';

/** Tab where no list or table takes it: it writes blanks, or moves the selected lines. Shift and Tab leave the note. */
export class TabListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.TabListener');
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
    const editor = this.editor!;
    const range = key === 'Tab' && !(ctrlKey || altKey || metaKey) && editor.getRange();
    if (!range || (shiftKey && range.collapsed) || !editor.field.contains(range.commonAncestorContainer))
      return false;
    event.preventDefault();
    if (!range.collapsed) editor.execCommand(shiftKey ? 'outdent' : 'indent');
    else editor.execCommand('inserttext', '    ');
    return true;
  }
}
