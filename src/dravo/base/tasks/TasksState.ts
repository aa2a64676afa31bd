import type { Untie } from '../../../common/note/NoteLife';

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
  /** As its placeholder had it at the last layout. */
  sequence: string[];
  /** In the page, once the list is laid out. */
  position: { left: number; top: number; width: number } | null;
  /** In the note, around the placeholder. Once that is gone, where it stood. */
  place?: Range;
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

export type SelectType = 'toggle' | 'range' | 'single' | 'all';

/** What the interface of the lists can ask for, and what it hands over with each. */
export interface TaskActions {
  /** The heights of rows, by their tasks. */
  layout: Record<string, number>;
  mutate: Partial<TaskRecord> & { id: string };
  insert: { after: string };
  navigate: { id: string; direction: number };
  retry: undefined;
  lookup: { query: string };
  focus: { id: string | null; type?: FocusType; rect?: Box };
  select: { id: string; type: SelectType } | { id?: undefined; type: 'all' };
  open: { id: string };
  break: { id: string };
  removeSelection: undefined;
}

export type Dispatch = <Name extends keyof TaskActions>(action: Name, payload?: TaskActions[Name]) => void;

export interface OwnChanges {
  /** The task before the first change, and after each. */
  records: TaskRecord[];
  /** The titles that others had while one wrote here, each with the places where they were writing. */
  heard: Map<string, Set<number>>;
  /** When the last was made. */
  at: number;
  /** When the host last heard of the task, and when it answered with that. */
  toldAt: number;
  storedAt?: number;
  /** The host was asked what it has, and has the last word. */
  isSettled?: boolean;
  /** How often others have written in the title since. */
  joins?: number;
  /** The host is about to be asked, or told once more. */
  dropQuestion?: Untie;
}

/** The parts are replaced when they change: the interface looks at which are new. */
export interface TasksState {
  nonce: number;
  heights: Record<string, number>;
  tappable: boolean;
  readOnly: boolean;
  /** The note's own, which the rows share. */
  zoom: number;
  lookup: { enabled: boolean; data: Suggestion[] };
  focus?: { id: string; type: FocusType } | null;
  /** The line with a check box that can become a task, and where the pointer asks for it. */
  candidate: { node?: HTMLElement | null; rect?: Box | null };
  /** The task that was made last of such a line. */
  converted?: string;
  selection: TaskSelection;
  lists: Record<number, TaskList>;
  data: Record<string, TaskRecord>;
  /** Tasks that the host doesn't have: it is told of them when they come into the note, or come back. */
  absent: Map<string, TaskRecord | undefined>;
  /** Tasks that the host has deleted itself. No undo brings them back, unless it is another person's. */
  withdrawn: Set<string>;
  /** All tasks that the note held at the last layout. */
  stored: Set<string>;
  /** Tasks that a template has brought. They are those of the note that it was made of. */
  borrowed: Set<string>;
  /** When tasks left the note, other than by the host. */
  leftAt: Map<string, number>;
  /** When the host first told of tasks that were not made here. */
  cameAt: Map<string, number>;
  /** By task: what was changed here of late. */
  ownChanges: Map<string, OwnChanges>;
  dispatch?: Dispatch;
  onDummyDueDateSelect?: (value?: string | number | null) => void;
  onDummyDueDateSelectTop?: number;
  onDummyDueDateSelectDate?: string;
}

export const noSelection = (): TaskSelection => ({ anchor: null, focus: null, selected: new Set() });

export const createTasksState = (tappable: boolean, readOnly: boolean): TasksState => ({
  nonce: 0,
  heights: {},
  tappable,
  readOnly,
  zoom: 1,
  lookup: { enabled: false, data: [] },
  focus: null,
  candidate: { node: null, rect: null },
  selection: noSelection(),
  lists: {},
  data: {},
  absent: new Map(),
  withdrawn: new Set(),
  stored: new Set(),
  borrowed: new Set(),
  leftAt: new Map(),
  cameAt: new Map(),
  ownChanges: new Map(),
});
