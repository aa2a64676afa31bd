import { indentSelection, outdentSelection } from '../../base/lists/editLists';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { itemAllowedInRange } from '../../base/structure/structureRules';
import { withPendingStyles } from '../../base/styles/pendingStyles';

class MoveCommand extends SingleCommand {
  override readonly activeOnRangeOutsideOfEditor = false;

  override queryCommandEnabled(): boolean {
    const range = this.editor!.getRange();
    return Boolean(range && itemAllowedInRange('CMD_INDENT', range));
  }
}

export class Indent extends MoveCommand {
  constructor() {
    super('Indent', 'indent');
  }

  override execCommandInternal(): unknown {
    const editor = this.editor!;
    return editor.getRange() && withPendingStyles(editor, () => ({ result: indentSelection(editor) }));
  }
}

export class Outdent extends MoveCommand {
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;

  constructor() {
    super('Outdent', 'outdent');
  }

  override execCommandInternal(): boolean {
    return outdentSelection(this.editor!);
  }
}

/** The host's keyboard bar presses Tab, or Shift and Tab for `true`. */
export class Tab extends SingleCommand {
  constructor() {
    super('Tab', 'tab');
  }

  override execCommandInternal(_: string, isBack?: unknown): void {
    const pressed = { key: 'Tab', keyCode: 9, shiftKey: isBack === true, bubbles: true, cancelable: true };
    this.editor!.field.dispatchEvent(new KeyboardEvent('keydown', pressed));
  }
}
