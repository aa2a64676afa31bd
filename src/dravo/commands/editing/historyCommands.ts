import type { StepDirection } from '../../../common/dom/undo/historyKeys';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { refreshSearch } from '../search/refreshSearch';

/** Steps through the field's history, or through that of a shared note's document. */
class HistoryCommand extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor(
    className: string,
    private readonly direction: StepDirection,
  ) {
    super(className, direction);
  }

  override execCommand(): unknown {
    const editor = this.editor!;
    if (editor.undoRedo?.boxes.step(this.direction)) return true;
    if (editor.readOnly) return false;
    // A text box has a history of its own; the title of a task that was just made has none yet.
    const box = editor.getFormField();
    const { focus, converted } = editor.context.tasks;
    const isConverted = converted !== undefined && focus?.id === converted;
    const isNewTitle = box?.hasAttribute('data-of-note') && (!box.value || isConverted);
    const isOwnMatter = box && !isNewTitle;
    const shared = editor.realtime?.undoManager;
    if (shared) return !isOwnMatter && shared[this.direction]();
    const isStepped = !isOwnMatter && editor.execCommand(`+${this.direction}`);
    refreshSearch(editor);
    return isStepped;
  }

  override queryCommandValue(): boolean {
    const editor = this.editor!;
    if (editor.undoRedo?.boxes.can(this.direction)) return true;
    const shared = editor.realtime?.undoManager;
    return shared ? shared.can(this.direction) : Boolean(editor.queryCommandValue(`+${this.direction}`));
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
