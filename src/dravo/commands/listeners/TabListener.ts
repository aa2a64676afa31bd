import { BasePlugin } from '../../base/plugins/BasePlugin';

/** Tab where no list or table takes it: it writes blanks, or moves the lines. Were it to leave the note, the next letters would be lost. */
export class TabListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.TabListener');
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
    const editor = this.editor!;
    const range = key === 'Tab' && !(ctrlKey || altKey || metaKey) && editor.getRange();
    if (!range || !editor.field.contains(range.commonAncestorContainer)) return false;
    event.preventDefault();
    if (shiftKey || !range.collapsed) editor.execCommand(shiftKey ? 'outdent' : 'indent');
    else editor.execCommand('inserttext', '    ');
    return true;
  }
}
