/*
 * Holds one free-form record for tasks, null at first; each update replaces it whole, and a null
 * payload empties it.
 */
import { action, type Reducer, replace } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

export const SET_TASKS_STATE = 'SET_TASKS_STATE';
export const setTasksState = (payload: Record<string, unknown> | null) => action(SET_TASKS_STATE, payload);

export const tasks: Reducer<Record<string, unknown> | null> = editorSlice<Record<string, unknown> | null>(
  () => null,
  { [SET_TASKS_STATE]: replace },
);
