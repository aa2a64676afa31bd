/*
 * Defines the kinds of render work, their urgency, and the queue that orders them.
 */
import { COMPARE, PriorityQueue } from './PriorityQueue';

/** A smaller number runs first. */
export const TASK_PRIORITY = {
  PRIME: 1,
  FISRT: 2,
  SECOND: 3,
  THIRD: 4,
  FOURTH: 5,
  LOWEST: 99,
  IDLE: 100,
} as const;

export const TASK_TYPE = {
  CONSTRUCT_NODE: 0,
  SET_NODE: 1,
  UPDATE_NODE_GROUP: 2,
  UPDATE_NODE_PATH: 3,
  UPDATE_NODE_CONTNT: 4,
  UPDATE_NODE_DRAG_SECTION: 5,
  UPDATE_NODE_CHILDREN_TOGGLE_ICON: 6,
  UPDATE_NODE_LINK: 7,
  REPOSITION: 8,
  AFTER_NODE_ADDED: 9,
  AFTER_NODE_DELETED: 10,
  AFTER_NODE_CONTENT_CHANGED: 11,
  UPDATE_NODE_ICON: 12,
  UPDATE_NODE_IMAGE: 13,
  UPDATE_NODE_REMARK: 14,
  AFTER_NODE_ICON_CHANGED: 15,
  AFTER_NODE_REMARK_CHANGED: 16,
  AFTER_RENDER: 17,
} as const;

/**
 * The type decides which waiting task this one stands in for, the priority when it runs. Without
 * `needToDo` a task carries no work of its own.
 */
export interface RenderTask {
  type: (typeof TASK_TYPE)[keyof typeof TASK_TYPE];
  priority: (typeof TASK_PRIORITY)[keyof typeof TASK_PRIORITY];
  needToDo?: () => void;
}

/** At most one task of each type waits: the newest. */
export function createTaskQueue(): PriorityQueue<RenderTask> {
  // The second function looks for a waiting task of the same type, whatever its priority. It
  // returns the position counted from 1, so 0 means that none waits.
  return new PriorityQueue<RenderTask>(
    (a, b) =>
      a.priority < b.priority
        ? COMPARE.LESS_THAN
        : a.priority > b.priority
          ? COMPARE.BIGGER_THAN
          : COMPARE.EQUAL,
    (heap, task) => heap.findIndex(({ type }) => type === task.type) + 1,
  );
}
