import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Steps through the field's history, or through that of a shared note's document. */
class HistoryCommand extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor(
    className: string,
    private readonly direction: 'undo' | 'redo',
  ) {
    super(className, direction);
  }

  override execCommand(): unknown {
    const editor = this.editor!;
    if (editor.readOnly) return false;
    const shared = editor.realtime?.undoManager;
    if (shared) return shared[this.direction]();
    // A text box has a history of its own.
    const isStepped = !editor.getFormField() && editor.execCommand(`+${this.direction}`);
    if (document.querySelector('vq-search')) editor.life.setTimeout(() => editor.execCommand('search'));
    return isStepped;
  }

  override queryCommandValue(): boolean {
    return Boolean(this.editor!.queryCommandValue(`+${this.direction}`));
  }
}

export class Undo extends HistoryCommand {
  constructor() {
    super('Undo', 'undo');
  }
}

export class Redo extends HistoryCommand {
  constructor() {
    super('Redo', 'redo');
  }
}
