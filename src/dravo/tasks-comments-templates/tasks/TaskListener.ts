/*
 * Ties the task lists to what happens around them. Nodes that come or go in the field, resizing,
 * input, loading and scrolling all end in `sync`, which lays the lists out again. Mouse events
 * mark, unmark and convert a line that can become a task, and a native selection within the field
 * is passed on to the selection of tasks. All of it works on the one state that `tasksOf` gives
 * for the editor.
 */
import type { Editor } from '../../base/editor/Editor';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { convert, hoverCandidate, markCandidate, unmarkCandidate } from './candidate';
import { selectByRange } from './selectTasks';
import { sync } from './sync';
import { tasksOf } from './tasksState';
import './tasks.css';

/** Keeps the task lists at their places, and offers to make a task of a line with a check box. */
export class TaskListener extends BasePlugin {
  private observer?: MutationObserver;
  /**
   * Kept in a field because removing a listener takes the same function that was added. Without an
   * editor it does nothing.
   */
  private readonly sync = () => this.editor && sync(this.editor);

  constructor() {
    super('dravo.listeners.TaskListener');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    if (!editor.config.tasks) return;
    this.observer = new MutationObserver(this.sync);
    // Attributes are not observed, so the height that layout writes into the style of a
    // placeholder doesn't start another round.
    this.observer.observe(editor.field, { childList: true, subtree: true });
    window.addEventListener('resize', this.sync);
    // Typing within a text node changes no child list, yet it can wrap a line and so move the
    // lists below.
    window.addEventListener('input', this.sync);
    // A picture that has come moves what is below it, and a wide table what is in it.
    for (const name of ['load', 'scroll']) editor.field.addEventListener(name, this.sync, true);
    // In a read-only note too, where listeners don't hear of it.
    editor.on('afterexeccommand', ({ command }: CommandEvent) => {
      // New content takes the old lists away with it. `isReload` keeps layout from telling the
      // host that their tasks were removed.
      if (command === 'content') sync(editor, { isReload: true });
      if (command === 'undo' || command === 'redo') sync(editor);
    });
  }

  override unregisterFieldObject(): void {
    this.observer?.disconnect();
    window.removeEventListener('resize', this.sync);
    window.removeEventListener('input', this.sync);
    // The capture flag has to be the same as when the listeners were added, or they would stay.
    // Capture is needed because `load` and `scroll` of inner elements don't bubble up to the
    // field.
    for (const name of ['load', 'scroll']) this.editor?.field.removeEventListener(name, this.sync, true);
    if (this.editor)
      for (const { waitTimer } of Object.values(tasksOf(this.editor).lists))
        clearTimeout(waitTimer ?? undefined);
    super.unregisterFieldObject();
  }

  override handleMouseOver(event: MouseEvent): void {
    const editor = this.editor!;
    if (editor.config.tasks) markCandidate(event, tasksOf(editor), editor.field);
  }

  override handleMouseOut(event: MouseEvent): void {
    const editor = this.editor!;
    if (editor.config.tasks) unmarkCandidate(event, tasksOf(editor));
  }

  override handleWindowMouseMove(event: MouseEvent): void {
    hoverCandidate(event, tasksOf(this.editor!));
  }

  override handleClick({ target }: MouseEvent): void {
    const editor = this.editor!;
    const tasks = tasksOf(editor);
    const { node, rect } = tasks.candidate;
    // The click has to hit the candidate node itself; one on an element inside it doesn't count,
    // nor does one while no `rect` is set.
    if (!rect || target !== node) return;
    editor.dispatchBeforeChange();
    if (!convert(editor, tasks)) return;
    editor.dispatchChange();
    sync(editor);
  }

  override handleNativeSelectionChange(): void {
    const editor = this.editor!;
    const range = editor.getRange();
    if (editor.config.tasks && range && editor.field.contains(range.commonAncestorContainer))
      selectByRange(tasksOf(editor), range, editor);
  }
}
