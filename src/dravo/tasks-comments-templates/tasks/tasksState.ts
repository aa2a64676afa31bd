import type { Editor } from '../../base/editor/Editor';
import * as ComponentManager from '../../base/store/ComponentManager';

/** A task as the host keeps it. The page has a copy. */
export interface TaskRecord {
  id: string;
  title: string;
  checked: boolean;
  removed: boolean;
  updated: Date;
  created: Date;
  dueDate?: Date | null;
  userName?: string | null;
  userId?: number | null;
  assigneeName?: string | null;
  assigneeId?: number | null;
  /** The list that a copied task goes to. */
  reference?: number;
}

export interface TaskList {
  ref: number;
  sequence: string[];
  /** In the page, once the list is laid out. */
  position: { left: number; top: number; width: number } | null;
  /** The host hasn't sent the tasks yet. */
  skeleton?: boolean;
  /** It took too long. */
  retry?: boolean;
  waitTimer?: ReturnType<typeof setTimeout> | null;
}

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type FocusType = 'field' | 'assignee' | 'duedate';

export interface TaskSelection {
  anchor: string | null;
  focus: string | null;
  selected: Set<string>;
}

/** Somebody whom a task can be given to. */
export interface Suggestion {
  id: number;
  title: string;
  subtitle?: string;
  photoUrl?: string;
}

export type Dispatch = (action: string, payload?: any) => void;

/** The parts are replaced when they change: the interface looks at which are new. */
export interface TasksState {
  nonce: number;
  heights: Record<string, number>;
  tappable: boolean;
  lookup: { enabled: boolean; data: Suggestion[] };
  focus?: { id: string; type: FocusType } | null;
  /** The line with a check box that can become a task, and where the pointer asks for it. */
  candidate: { node?: HTMLElement | null; rect?: Box | null };
  selection: TaskSelection;
  lists: Record<number, TaskList>;
  data: Record<string, TaskRecord>;
  dispatch?: Dispatch;
  onDummyDueDateSelect?: (value?: string | number | null) => void;
  onDummyDueDateSelectTop?: number;
  onDummyDueDateSelectDate?: string;
}

export const tasksOf = (editor: Editor): TasksState => editor.context.tasks as unknown as TasksState;

export const noSelection = (): TaskSelection => ({ anchor: null, focus: null, selected: new Set() });

export const renderTasks = (tasks: TasksState): void => ComponentManager.renderTasks(tasks);

/** Lists in the order in which they were made. */
export const listWith = (tasks: TasksState, id: string | null | undefined): TaskList | undefined =>
  Object.values(tasks.lists).find(({ sequence }) => sequence.includes(id as string));
