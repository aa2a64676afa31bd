/*
 * Gives the editor its `task` command, through which the host sends changed tasks and a new list
 * is put in at the range. An `update` passes the records to `updateData` and then has the lists
 * laid out by `sync`. An `init`, which is also the default, edits the note itself, between a
 * notice before the change and one after it. The value of the command is read from the same task
 * state.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { createList } from './createList';
import type { TaskInput } from './createTask';
import { sequenceFromNote } from './sequenceFromNote';
import { sync } from './sync';
import { tasksOf } from './tasksState';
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

  override queryCommandEnabled(): boolean {
    const { readOnly, config } = this.editor!;
    return !readOnly && Boolean(config.tasks);
  }

  /**
   * Called with no payload, this is an `init`. An update works without a range, while an `init`
   * returns false and leaves the note alone when there is no range or it lies outside the field.
   */
  override execCommand(_: string, { action = 'init', data = [] }: TaskRequest = {}): boolean {
    const editor = this.editor!;
    if (action === 'update') {
      updateData(tasksOf(editor), data);
      sync(editor);
      return true;
    }
    const range = editor.getRange();
    if (action !== 'init' || !range || !editor.field.contains(range.commonAncestorContainer)) return false;
    this.preserveScale(() => {
      editor.dispatchBeforeChange();
      createList(editor);
      editor.dispatchChange();
    });
    return true;
  }

  override queryCommandValue(_: string, filter?: object) {
    return sequenceFromNote(tasksOf(this.editor!), filter);
  }

  override unregisterFieldObject(): void {
    clearTimeout(this.scaleTimer);
    super.unregisterFieldObject();
  }

  /** Phones zoom in on a text box that gets the focus. */
  private preserveScale(change: () => void): void {
    const meta = document.querySelector<HTMLMetaElement>('meta[name="viewport"]');
    // While a timer is pending the tag is already locked, so a second change within the 100 ms
    // runs without touching it, and the first timer still unlocks it.
    if (!meta || this.scaleTimer || !tasksOf(this.editor!).tappable) {
      change();
      return;
    }
    // Zooming has to be off before `change` runs, since the new list can take the focus as soon as
    // it is there.
    meta.content = viewport('no');
    change();
    this.scaleTimer = setTimeout(() => {
      this.scaleTimer = undefined;
      meta.content = viewport('yes');
    }, 100);
  }
}
