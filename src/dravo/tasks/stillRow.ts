import { createElement } from '../base/dom/createElement';
import { loc } from '../base/l10n/loc';
import type { TaskRecord } from '../base/tasks/TasksState';
import { createTodo } from '../todos/todo';

/** A task where nothing can be pressed: a line with a check box. Its date is read on another day, too. */
export function stillRow({ title, checked, dueDate, assigneeName }: TaskRecord): HTMLElement {
  const locale = loc.activeLocale.replaceAll('_', '-');
  const date = Number(dueDate) ? dueDate!.toLocaleDateString(locale, { dateStyle: 'medium' }) : '';
  const details = [date, assigneeName].filter(Boolean).join(' · ');
  return createElement(
    'div',
    { class: 'vq-task-still' },
    createTodo(checked),
    ...title.split('\n').flatMap((line, at) => (at ? [createElement('br'), line] : line)),
    details && createElement('small', {}, ` ${details}`),
  );
}
