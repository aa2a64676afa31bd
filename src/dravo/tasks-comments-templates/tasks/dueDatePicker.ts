/*
 * Opens and closes a date picker by setting or deleting three fields of the task state and
 * rendering it. The chosen value comes back through the callback and leaves as a `mutate` action,
 * provided the focus is still on the due date of that same task.
 */
import { type Box, renderTasks, type TasksState } from './tasksState';

function updateDate(tasks: TasksState, id: string, value: string | number | null | undefined): void {
  const isMeant = tasks.focus?.id === id && tasks.focus.type === 'duedate';
  if (!value || value === 'cancel' || !isMeant || !tasks.data[id]) return;
  const date = new Date(value);
  tasks.focus = null;
  // Text that can't be read as a date takes the due date away: the record gets null, not an
  // invalid `Date`.
  tasks.dispatch?.('mutate', { id, dueDate: Number.isNaN(date.getTime()) ? null : date });
}

export function showDatePicker(tasks: TasksState, id: string, { y, height }: Box): void {
  const { dueDate } = tasks.data[id] ?? {};
  // Six pixels below the box: with `y` 100 and `height` 20 the top is 126.
  tasks.onDummyDueDateSelectTop = y + height + 6;
  tasks.onDummyDueDateSelectDate = dueDate ? dueDate.toISOString().slice(0, 10) : '';
  tasks.onDummyDueDateSelect = value => updateDate(tasks, id, value ?? null);
  renderTasks(tasks);
}

export function hideDatePicker(tasks: TasksState): void {
  delete tasks.onDummyDueDateSelect;
  delete tasks.onDummyDueDateSelectTop;
  delete tasks.onDummyDueDateSelectDate;
  renderTasks(tasks);
}
