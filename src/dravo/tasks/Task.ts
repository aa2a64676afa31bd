import { SingleCommand } from '../base/plugins/SingleCommand';
import { itemAllowed } from '../base/structure/structureRules';
import { createList } from './createList';
import type { TaskInput } from './createTask';
import { withOwnChanges } from './ownChanges';
import { sequenceFromNote } from './sequenceFromNote';
import { notifyHost } from './taskData';
import { updateData } from './updateData';

interface TaskRequest {
  action?: string;
  data?: TaskInput[];
}

const viewport = (scalable: string) => `width=device-width, maximum-scale=2.0, user-scalable=${scalable}`;

/** The host puts a task list into the note, and tells what is new of the tasks. */
export class Task extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  override readonly activeOnRangeOutsideOfEditor = true;
  private scaleTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    super('Task', 'task');
  }

  /**
   * What the host tells of its tasks changes no text, so a read-only note takes it too. A list that is put into code or an
   * encrypted section wouldn't be saved.
   */
  override queryCommandEnabled(_: string, request?: TaskRequest): boolean {
    const editor = this.editor!;
    if (!editor.config.tasks) return false;
    if (request?.action === 'update') return true;
    const range = editor.getRange();
    return !editor.readOnly && (!range || itemAllowed('TODO', range.startContainer));
  }

  override execCommand(_: string, request?: TaskRequest | null): boolean {
    const action = request?.action || 'init';
    const data = request?.data ?? [];
    const editor = this.editor!;
    if (action === 'update') {
      if (!Array.isArray(data)) return false;
      const { tasks } = editor.context;
      const awaited = [...tasks.absent.keys()].filter(id => !tasks.absent.get(id));
      updateData(tasks, data.filter(Boolean), task => withOwnChanges(editor, task));
      const late = awaited.filter(id => tasks.absent.get(id));
      if (late.length) notifyHost(editor, 'remove', late);
      return true;
    }
    const range = editor.getRange();
    if (action !== 'init' || !range || !editor.field.contains(range.commonAncestorContainer)) return false;
    this.preserveScale(() => {
      editor.enterEditMode({ focus: false });
      editor.dispatchBeforeChange();
      createList(editor);
      editor.dispatchChange();
    });
    return true;
  }

  override queryCommandValue(_: string, filter?: object) {
    return sequenceFromNote(this.editor!.context.tasks, filter);
  }

  override unregisterFieldObject(): void {
    clearTimeout(this.scaleTimer);
    super.unregisterFieldObject();
  }

  /** Phones zoom in on a text box that gets the focus. */
  private preserveScale(change: () => void): void {
    const meta = document.querySelector<HTMLMetaElement>('meta[name="viewport"]');
    if (!meta || this.scaleTimer || !this.editor!.context.tasks.tappable) {
      change();
      return;
    }
    meta.content = viewport('no');
    change();
    this.scaleTimer = setTimeout(() => {
      this.scaleTimer = undefined;
      meta.content = viewport('yes');
    }, 100);
  }
}
