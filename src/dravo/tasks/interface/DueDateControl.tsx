/*
 * Shows a task's due date as a button that opens and closes the date panel by dispatching the
 * focus. The panel itself is drawn elsewhere, from the box that is sent along. Whether it is open
 * comes back as isFocused.
 */
import { useToday } from '../../../common/ui/useToday';
import { loc } from '../../base/l10n/loc';
import type { Dispatch, TaskRecord } from '../../base/tasks/TasksState';
import { dueDateLabel } from './dueDateLabel';
import { TaskIcon } from './TaskIcon';
import classes from './tasks.module.css';

interface DueDateControlProps {
  task: TaskRecord;
  dispatch: Dispatch;
  tappable: boolean;
  readOnly: boolean;
  isFocused: boolean;
  /** Its panel takes the keyboard. */
  lendFocus(): void;
}

export function DueDateControl({
  task: { id, dueDate },
  dispatch,
  tappable,
  readOnly,
  isFocused,
  lendFocus,
}: DueDateControlProps) {
  useToday();
  const { label, overdue } = dueDateLabel(dueDate);
  // Without a date and a panel there is just an icon, and it is left out where the control is
  // tappable or read-only.
  const isBare = !dueDate && !isFocused;
  if (isBare && (tappable || readOnly)) return null;
  return (
    <button
      type="button"
      className={classes.control}
      disabled={readOnly}
      data-focused={isFocused}
      data-overdue={overdue}
      data-empty={!dueDate}
      aria-label={label || loc.t('Due Date')}
      onMouseDown={event => event.preventDefault()}
      onClick={({ currentTarget }) => {
        if (isFocused) {
          dispatch('focus', { id: null });
          return;
        }
        lendFocus();
        // Measured at the click and in window coordinates, so the panel is placed by where the
        // button stands now.
        const { x, y, width, height } = currentTarget.getBoundingClientRect();
        dispatch('focus', { id, type: 'duedate', rect: { x, y, width, height } });
      }}
    >
      <TaskIcon shape="date" />
      {!isBare && (label || loc.t('Due Date'))}
    </button>
  );
}
