import { replace, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

export const SET_TEMPLATE_DIALOG_STATE = 'SET_TEMPLATE_DIALOG_STATE';
export const setTemplateDialogState = (payload: Record<string, unknown> | null) => ({
  type: SET_TEMPLATE_DIALOG_STATE,
  payload,
});

export const templateDialog = sliceReducer<Record<string, unknown> | null>(() => null, {
  [SET_TEMPLATE_DIALOG_STATE]: replace,
  [RESET_CONTEXT]: () => null,
});
