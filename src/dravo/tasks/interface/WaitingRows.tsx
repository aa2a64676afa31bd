/*
 * Draws the rows for a task that has no data to show: a grey-free bar while waiting, or a message
 * with a button that dispatches a retry.
 */
import { useState } from 'react';
import { loc } from '../../base/l10n/loc';
import type { Dispatch } from '../../base/tasks/TasksState';
import { TaskIcon } from './TaskIcon';
import classes from './tasks.module.css';

export function TaskSkeletonRow({ selected }: { selected: boolean }) {
  // The initializer runs once for each mounted row, so the bar keeps its width, from 40 to 69
  // percent, through later renders.
  const [percent] = useState(() => 40 + Math.floor(Math.random() * 30));
  return (
    <div className={classes.row} data-selected={selected} aria-busy="true">
      <span className={classes.check} />
      <span className={classes.bar} style={{ width: `calc(${percent}% - 44px)` }} />
    </div>
  );
}

export function TaskFailureRow({ selected, dispatch }: { selected: boolean; dispatch: Dispatch }) {
  return (
    <div className={`${classes.row} ${classes.failure}`} data-selected={selected}>
      <TaskIcon shape="failure" />
      <span>{loc.t('Unable to load task')}</span>
      <button type="button" onClick={() => dispatch('retry')}>
        {loc.t('Retry')}
      </button>
    </div>
  );
}
