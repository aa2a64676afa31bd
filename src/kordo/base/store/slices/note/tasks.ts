import { replace, sliceReducer } from '../../../../../common/store/slice';

export const SET_TASKS_STATE = 'SET_TASKS_STATE';
export const setTasksState = (payload: Record<string, unknown> | null) => ({
  type: SET_TASKS_STATE,
  payload,
});

export const tasks = sliceReducer<Record<string, unknown> | null>(() => null, { [SET_TASKS_STATE]: replace });
