/*
 * Holds the template dialog's free-form state, null at the start. An update replaces the record
 * without merging, and both a null payload and a context reset bring it back to null.
 */
import { action, type Reducer, replace } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export const SET_TEMPLATE_DIALOG_STATE = 'SET_TEMPLATE_DIALOG_STATE';
export const setTemplateDialogState = (payload: Record<string, unknown> | null) =>
  action(SET_TEMPLATE_DIALOG_STATE, payload);

export const templateDialog: Reducer<Record<string, unknown> | null> = editorSlice<Record<
  string,
  unknown
> | null>(() => null, {
  [SET_TEMPLATE_DIALOG_STATE]: replace,
  [RESET_CONTEXT]: () => null,
});
