/*
 * Lists the rows of a note with their places, worked out from the lists' positions and the heights
 * of their rows.
 */
import type { TasksState } from '../base/tasks/TasksState';
import { rowHeight, rowStep } from './layout';

interface TaskFilter {
  id?: string;
  selected?: boolean;
}

interface TaskRow {
  id: string;
  selected: boolean;
  rect: { top: number; left: number; width: number; height: number };
}

/** The tasks as one reads them, from the top of the note to its end. */
export function sequenceFromNote(tasks: TasksState, filter: TaskFilter = {}): TaskRow[] {
  // A list that has no position yet, or no tasks, has no rows to give.
  const lists = Object.values(tasks.lists).filter(({ position, sequence }) => position && sequence.length);
  lists.sort((a, b) => a.position!.top - b.position!.top || a.ref - b.ref);
  const rows: TaskRow[] = [];
  for (const { sequence, position } of lists) {
    let { top } = position!;
    const { left, width } = position!;
    for (const id of sequence) {
      rows.push({
        id,
        selected: tasks.selection.selected.has(id),
        rect: { top, left, width, height: rowHeight(tasks, id) * tasks.zoom },
      });
      // The step to the next row is scaled by the zoom like the height.
      top += rowStep(tasks, id) * tasks.zoom;
    }
  }
  // A field that is left out lets each row pass, whereas selected: false asks for the unselected
  // ones.
  return rows.filter(
    ({ id, selected }) => id === (filter?.id ?? id) && selected === (filter?.selected ?? selected),
  );
}
