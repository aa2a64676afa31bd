import type { Editor } from '../base/editor/Editor';
import { draw } from '../base/field/draw';
import { EventType } from '../base/field/eventTypes';
import { BasePlugin, type CommandEvent } from '../base/plugins/BasePlugin';
import { convert, hoverCandidate, markCandidate, unmarkCandidate } from './candidate';
import { listWith } from './listWith';
import { allPlaceholders, idsOf } from './placeholder';
import { selectByRange } from './selectTasks';
import { sync } from './sync';
import './tasks.css';

const isStep = (command: string) => command === 'undo' || command === 'redo';

/** Keeps the task lists at their places, and offers to make a task of a line with a check box. */
export class TaskListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  /** The task in whose title one was before a step of the history. */
  private written?: string;

  constructor() {
    super('dravo.listeners.TaskListener');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    if (!editor.config.tasks) return;
    const { field, life, context } = editor;
    const follow = () => sync(editor);
    // Any change of the note may move a list: a letter, a size, the zoom.
    const changes = new MutationObserver(follow);
    changes.observe(field, { subtree: true, childList: true, characterData: true, attributes: true });
    // So may what stands before the note. Laying out changes sizes, which isn't allowed while they are reported.
    const sizes = new ResizeObserver(() => context.tasks.nonce && life.requestFrame(follow));
    for (const element of [field, document.body]) sizes.observe(element);
    life.listen(window, 'resize', follow);
    // A picture that has come moves what is below it, and a wide table what is in it.
    for (const name of ['load', 'scroll']) life.listen(field, name, follow, true);
    editor.on(EventType.EDIT_MODE_CHANGED, follow);
    life.onEnd(() => {
      changes.disconnect();
      sizes.disconnect();
      for (const { waitTimer } of Object.values(context.tasks.lists)) clearTimeout(waitTimer ?? undefined);
    });
  }

  override handleBeforeExecCommand({ command }: CommandEvent): void {
    if (!isStep(command)) return;
    const { tasks } = this.editor!.context;
    this.written = tasks.focus?.type === 'field' ? tasks.focus.id : undefined;
  }

  override handleAfterExecCommand({ command, value }: CommandEvent): void {
    const editor = this.editor!;
    // A template comes as a step, and an older version of the note: what it doesn't have now may be another's too.
    if (command === 'content' && (value as { allowUndo?: boolean } | undefined)?.allowUndo) {
      const { borrowed, stored } = editor.context.tasks;
      for (const id of allPlaceholders(editor.field).flatMap(idsOf)) if (!stored.has(id)) borrowed.add(id);
    }
    // What the host deletes leaves the note once its command is over: it is no step of the history.
    if (editor.config.tasks && isStep(command)) this.followStep();
    else if (editor.config.tasks && ['task', 'content', 'active', 'printpreview'].includes(command))
      sync(editor, { isReload: command === 'content' });
    // Of rows that are selected by themselves the command knows nothing; cutting runs it too.
    if (command === 'delete' && !editor.getFormField() && !editor.getRange()?.intersectsNode(editor.field))
      editor.context.tasks.dispatch?.('removeSelection');
  }

  /** The step may take away the task in whose title one was. What had been taken back there comes again with it. */
  private followStep(): void {
    const editor = this.editor!;
    const { tasks } = editor.context;
    sync(editor);
    const { written: id } = this;
    if (!id || listWith(tasks, id)) return;
    const [task, title] = [tasks.absent.get(id), editor.undoRedo?.boxes.takenBack];
    if (task && title && !task.title) tasks.absent.set(id, { ...task, title });
  }

  override handleMouseOver(event: MouseEvent): void {
    const editor = this.editor!;
    if (editor.config.tasks && editor.inEditMode())
      draw(editor, () => markCandidate(event, editor.context.tasks, editor.field));
  }

  override handleMouseOut(event: MouseEvent): void {
    const editor = this.editor!;
    if (editor.config.tasks) draw(editor, () => unmarkCandidate(event, editor.context.tasks));
  }

  override handleWindowMouseMove(event: MouseEvent): void {
    const editor = this.editor!;
    const { tasks } = editor.context;
    if (tasks.candidate.node) draw(editor, () => hoverCandidate(event, tasks));
  }

  override handleClick({ target }: MouseEvent): void {
    const editor = this.editor!;
    const { tasks } = editor.context;
    const { node, rect } = tasks.candidate;
    if (!rect || target !== node || !editor.inEditMode()) return;
    editor.dispatchBeforeChange();
    if (!convert(editor, tasks)) return;
    editor.dispatchWholeChange();
    sync(editor);
  }

  override handleNativeSelectionChange(): void {
    const editor = this.editor!;
    const range = editor.getRange();
    if (editor.config.tasks && range && editor.field.contains(range.commonAncestorContainer))
      selectByRange(editor.context.tasks, range, editor);
  }
}
