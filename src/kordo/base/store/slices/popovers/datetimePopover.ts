/*
 * Holds the popover for a date chip, with the tasks that chips are connected with. Opening merges
 * a record with the place, the date and a callback for the choice. Hiding changes only `show`, so
 * the task map is still there at the next opening, while a context reset empties it.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import type { DateChipType } from '../../../dates/dateChips';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

/** A task that a date chip is connected with. */
export interface DateTask {
  guid: string;
  title?: string;
  syncStatus?: number;
}

export interface DatetimePopoverState {
  show: boolean;
  pos: { left: number; top: number };
  type: string;
  datetime: string;
  /** By task guid. */
  taskMap: Record<string, DateTask>;
  timestamp?: number;
  /** The guid of the chip's task. */
  task?: string;
  newly?: boolean;
  /**
   * Given by whoever opens the popover. Since hiding doesn't clear it, a new opening must pass its
   * own callback, or the earlier one remains.
   */
  callback?: (type: DateChipType, timestamp: number, task?: string) => void;
}

export const SHOW_DATETIME_POPOVER = 'SHOW_DATETIME_POPOVER';
export const HIDE_DATETIME_POPOVER = 'HIDE_DATETIME_POPOVER';
export const UPDATE_DATE_TASK = 'UPDATE_DATE_TASK';

/**
 * Opening with just `{ pos }` keeps the `taskMap`, `type` and `datetime` already in the state.
 */
export const showDateTimePopover = (record?: Partial<DatetimePopoverState>) =>
  action(SHOW_DATETIME_POPOVER, { show: true, ...record });
export const hideDateTimePopover = () => action(HIDE_DATETIME_POPOVER, { show: false });
/** Takes a whole new `taskMap`: a copy with the changed entries. */
export const updateDateTask = (payload: Partial<DatetimePopoverState>) => action(UPDATE_DATE_TASK, payload);

const initialState: DatetimePopoverState = {
  show: false,
  pos: { left: 0, top: 0 },
  type: '',
  datetime: '',
  taskMap: {},
};

export const datetimePopover: Reducer<DatetimePopoverState> = editorSlice(() => initialState, {
  [SHOW_DATETIME_POPOVER]: merge,
  [HIDE_DATETIME_POPOVER]: merge,
  [UPDATE_DATE_TASK]: merge,
  [RESET_CONTEXT]: () => initialState,
});
