import { updateTaskMap } from '../../base/dates/dateChips';
import { HostNotifier } from '../../base/host/hostNotifier';
import { editorStore } from '../../base/store/editorStore';

export const TaskSync = { waiting: 0, answered: 1, unanswered: -1 } as const;

const longestWait = 10_000;
const known = (guid: string) => editorStore.getState().datetimePopover.taskMap[guid];

/** Asks the host once for the title of a task that a chip is connected with. */
export function requestTaskInfo(guid: string): void {
  if (known(guid)) return;
  // First, since a host may answer before `send` returns.
  updateTaskMap(null, { [guid]: { syncStatus: TaskSync.waiting, title: '' } });
  HostNotifier.send('taskinfo', { guid });
  setTimeout(() => {
    // Another note may have been opened meanwhile, which knows nothing of the task.
    if (known(guid)?.syncStatus === TaskSync.waiting)
      updateTaskMap(null, { [guid]: { syncStatus: TaskSync.unanswered, title: '' } });
  }, longestWait);
}
