/*
 * Ends or splits a list at an untitled task. The task first leaves the state and the host is told,
 * then the note is changed between its two notices, and the caret goes into the new empty line.
 * When it returns false, neither state nor note was touched.
 */
import type { Editor } from '../../base/editor/Editor';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { createPlaceholder, queryPlaceholder } from './placeholder';
import { notifyHost } from './taskData';
import { listWith, noSelection, type TasksState } from './tasksState';

/** Enter in a task without a title puts an empty line in its place: above, below or between. */
export function breakList(tasks: TasksState, editor: Editor, id: string): boolean {
  const list = listWith(tasks, id);
  const placeholder = list && queryPlaceholder(list.ref, editor.field);
  if (!placeholder || !list.position || !tasks.data[id] || tasks.data[id].title) return false;
  const { ref, sequence } = list;
  const at = sequence.indexOf(id);
  const block = placeholder.parentElement!;
  const line = createParagraph();
  const br = line.firstChild!;
  const { [id]: _, ...data } = tasks.data;
  tasks.focus = null;
  tasks.selection = noSelection();
  tasks.data = data;
  notifyHost(editor, 'remove', [id]);
  editor.dispatchBeforeChange();
  // With `a,b,c` and `b`, `at` is 1: `rest` is `a`, and `c` moves to a second list. With `a` or
  // `c` the one list simply keeps the other two.
  const isAtEdge = at === 0 || at === sequence.length - 1;
  const rest = isAtEdge ? sequence.filter(other => other !== id) : sequence.slice(0, at);
  tasks.lists = { ...tasks.lists, [ref]: { ...list, sequence: rest } };
  // The task was the only one, so the old block itself becomes the empty line. The list stays in
  // the state with an empty sequence until layout finds its image gone.
  if (!rest.length) placeholder.replaceWith(br);
  else if (at === 0) block.before(line);
  else block.after(line);
  if (!isAtEdge) {
    const next = tasks.nonce++;
    const nextBlock = document.createElement('div');
    nextBlock.append(createPlaceholder(next));
    line.after(nextBlock);
    // The new list has no position yet; the caller has to run layout before it renders.
    tasks.lists[next] = { ref: next, sequence: sequence.slice(at + 1), position: null };
  }
  editor.field.focus();
  // `br` is in `line` or in the old block, so its parent is the empty line in either case.
  editor.selectStart(br.parentNode!);
  editor.dispatchChange();
  return true;
}
