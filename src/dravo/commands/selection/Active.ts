/*
 * Switches the note between read-only and editable, passes the same state to realtime, and reports
 * it back as the opposite of `readOnly`.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Whether the note may be edited at all. */
export class Active extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Active', 'active');
  }

  override execCommand(_: string, value: unknown): boolean {
    const editor = this.editor!;
    const isActive = Boolean(value) && value !== 'false';
    // A realtime lock refuses only the way to editable; making the note read-only still goes
    // through.
    if (isActive && editor.realtime?.isLocked) return false;
    editor.readOnly = !isActive;
    editor.realtime?.setReadOnly(!isActive);
    if (!isActive) editor.leaveEditMode();
    else if (editor.config.stayInEditMode) editor.enterEditMode({ focus: false });
    editor.updateEmpty(!editor.config.realtime.enabled);
    return true;
  }

  override queryCommandValue(): boolean {
    return !this.editor!.readOnly;
  }
}
