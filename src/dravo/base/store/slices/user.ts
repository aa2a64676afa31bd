import { merge, sliceReducer } from '../../../../common/store/slice';

export const user = sliceReducer<Record<string, any>>(() => ({}), { SET_USER_INFO: merge });
