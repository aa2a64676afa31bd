/*
 * Moves the selected list items one level in or out, and lets the host press Tab in the note. The
 * two moves share the check that enables them and run inside caretFormat.keep, handing back the
 * result of the list edit. The Tab command edits nothing itself: it sends a keydown event to the
 * field, so the editor's own key handling decides what happens.
 */
import { indentSelection, outdentSelection } from '../../base/lists/editLists';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { itemAllowedInRange } from '../../base/structure/structureRules';

class MoveCommand extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnRangeOutsideOfEditor = false;

  override queryCommandEnabled(): boolean {
    const range = this.editor!.getRange();
    // Without a range the command is disabled; the same rule serves both directions.
    return Boolean(range && itemAllowedInRange('CMD_INDENT', range));
  }
}

export class Indent extends MoveCommand {
  constructor() {
    super('Indent', 'indent');
  }

  override execCommandInternal(): boolean {
    return this.editor!.caretFormat.keep(() => indentSelection(this.editor!));
  }
}

export class Outdent extends MoveCommand {
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;

  constructor() {
    super('Outdent', 'outdent');
  }

  override execCommandInternal(): boolean {
    return this.editor!.caretFormat.keep(() => outdentSelection(this.editor!));
  }
}

/** The host's keyboard bar presses Tab, or Shift and Tab for `true`. */
export class Tab extends SingleCommand {
  constructor() {
    super('Tab', 'tab');
  }

  override execCommandInternal(_: string, isBack?: unknown): void {
    // Only a strict true adds Shift, so the text 'true' presses a plain Tab. The event is
    // cancelable, as the handler of a real key may prevent its default.
    const pressed = { key: 'Tab', keyCode: 9, shiftKey: isBack === true, bubbles: true, cancelable: true };
    this.editor!.field.dispatchEvent(new KeyboardEvent('keydown', pressed));
  }
}
