import { BasePlugin } from '../../base/plugins/BasePlugin';

/** Brings the Delete key to the command; where no rule applies, the browser deletes. */
export class ForwardDeleteListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.ForwardDeleteListener');
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Delete') return false;
    const editor = this.editor!;
    // On Windows these two keys cut.
    if (event.shiftKey && editor.getRange()?.collapsed === false) return false;
    const isDone =
      editor.lentSelection.staysFor(event) ||
      editor.execCommand('delete', undefined, { native: true, forward: true }, true);
    if (isDone) event.preventDefault();
    return isDone;
  }
}
