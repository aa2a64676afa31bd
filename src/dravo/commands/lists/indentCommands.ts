import { indentSelection, outdentSelection } from '../../base/lists/editLists';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { withPendingStyles } from '../../base/styles/pendingStyles';

export class Indent extends SingleCommand {
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('Indent', 'indent');
  }

  override execCommandInternal(): unknown {
    const editor = this.editor!;
    return editor.getRange() && withPendingStyles(editor, () => ({ result: indentSelection(editor) }));
  }
}

export class Outdent extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  override readonly activeOnRangeOutsideOfEditor = false;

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
