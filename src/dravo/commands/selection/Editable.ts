/*
 * Enters or leaves edit mode as asked and reports which holds; a read-only note can leave edit
 * mode but not enter it.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Moves the field in and out of edit mode. */
export class Editable extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Editable', 'editable');
  }

  override execCommand(_: string, value: unknown): boolean {
    const editor = this.editor!;
    const isWanted = Boolean(value) && value !== 'false';
    if (editor.readOnly && isWanted) return false;
    // A request for the state that already holds succeeds without touching the range or the
    // keyboard flag.
    if (isWanted === editor.inEditMode()) return true;
    if (isWanted) {
      editor.showVirtualKeyboardOnFocus = false;
      editor.enterEditMode({ range: editor.getRange(), focus: false });
      editor.showVirtualKeyboardOnFocus = true;
    } else editor.leaveEditMode();
    return true;
  }

  override queryCommandValue(): boolean {
    return this.editor!.inEditMode();
  }
}
