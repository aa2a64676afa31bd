import { renderTasks } from '../base/store/ComponentManager';
import type { Box, TasksState } from '../base/tasks/TasksState';

/** The day as the date box writes it. It is the user's own day: that is the one that the row shows. */
const dayOf = (date: Date) =>
  new Date(Number(date) - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 10);

function updateDate(tasks: TasksState, id: string, value: string | number | null | undefined): void {
  const isMeant = tasks.focus?.id === id && tasks.focus.type === 'duedate';
  if (!value || value === 'cancel' || !isMeant || !tasks.data[id]) return;
  // Its noon is the same day in more places than its first minute.
  const date = new Date(/^\d{4}-\d\d-\d\d$/.test(String(value)) ? `${value}T12:00` : value);
  tasks.focus = null;
  tasks.dispatch?.('mutate', { id, dueDate: Number.isNaN(date.getTime()) ? null : date });
}

export function showDatePicker(tasks: TasksState, id: string, { y, height }: Box): void {
  const { dueDate } = tasks.data[id] ?? {};
  tasks.onDummyDueDateSelectTop = y + height + 6;
  tasks.onDummyDueDateSelectDate = Number(dueDate) ? dayOf(dueDate!) : '';
  tasks.onDummyDueDateSelect = value => updateDate(tasks, id, value ?? null);
  renderTasks(tasks);
}

export function hideDatePicker(tasks: TasksState): void {
  delete tasks.onDummyDueDateSelect;
  delete tasks.onDummyDueDateSelectTop;
  delete tasks.onDummyDueDateSelectDate;
  renderTasks(tasks);
}
