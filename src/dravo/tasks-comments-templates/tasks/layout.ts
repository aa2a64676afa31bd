import type { Editor } from '../../base/editor/Editor';
import { allPlaceholders } from './placeholder';
import { notifyHost } from './taskData';
import type { TaskList, TasksState } from './tasksState';

const usualHeight = 36;
const gap = 8;
const lastGap = 2;

export const rowHeight = ({ heights }: TasksState, id: string): number => heights[id] ?? usualHeight;

export const rowStep = (tasks: TasksState, id: string): number => rowHeight(tasks, id) + gap;

/** In the page, where the lists are drawn. */
function positionOf(placeholder: HTMLElement): NonNullable<TaskList['position']> {
  const { left, top } = placeholder.getBoundingClientRect();
  return {
    left: Math.round(left + window.scrollX),
    top: Math.round(top + window.scrollY),
    width: placeholder.clientWidth,
  };
}

interface LayoutOptions {
  /** The note was loaded anew: lists that are gone were not deleted by anybody. */
  isReload?: boolean;
}

/**
 * Gives each list its room in the note, and forgets those whose place is gone. True: something is
 * different now.
 */
export function layout(tasks: TasksState, editor: Editor, { isReload = false }: LayoutOptions = {}): boolean {
  let hasChanged = false;
  const placed: [placeholder: HTMLElement, list: TaskList][] = [];
  for (const placeholder of allPlaceholders(editor.field)) {
    const list = tasks.lists[Number(placeholder.dataset.ref)];
    if (list?.sequence.length) {
      const height = list.sequence.reduce((sum, id) => sum + rowStep(tasks, id), lastGap - gap);
      if (height !== placeholder.clientHeight) {
        placeholder.style.height = `${height}px`;
        hasChanged = true;
      }
      placed.push([placeholder, list]);
    } else {
      const parent = placeholder.parentElement!;
      if (parent !== editor.field && parent.childNodes.length === 1) parent.remove();
      else placeholder.remove();
      hasChanged = true;
    }
  }
  const lists: TasksState['lists'] = {};
  for (const [placeholder, list] of placed) {
    const position = positionOf(placeholder);
    const { left, top, width } = list.position ?? {};
    const hasMoved = left !== position.left || top !== position.top || width !== position.width;
    if (hasMoved) list.position = position;
    hasChanged ||= hasMoved;
    lists[list.ref] = list;
  }
  const gone = Object.values(tasks.lists).filter(({ ref }) => !lists[ref]);
  if (!hasChanged && !gone.length) return false;
  for (const { waitTimer } of gone) clearTimeout(waitTimer ?? undefined);
  // A task that another list shows is still in the note.
  const kept = new Set(Object.values(lists).flatMap(({ sequence }) => sequence));
  const removed = gone.flatMap(({ sequence }) => sequence).filter(id => !kept.has(id));
  if (removed.length && !isReload) {
    console.log('[_layout] remove cleanup', removed);
    notifyHost(editor, 'remove', removed);
  }
  tasks.lists = lists;
  return true;
}
