/*
 * Holds the dialog for a LaTeX formula, where `type` tells inserting from updating. Showing and
 * hiding both merge a partial record.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface MathDialogState {
  type: '' | 'insert' | 'update';
  show: boolean;
  latexText: string;
}

export const SHOW_MATH_DIALOG = 'SHOW_MATH_DIALOG';
export const HIDE_MATH_DIALOG = 'HIDE_MATH_DIALOG';

export const showMathDialog = (record?: Partial<MathDialogState>) =>
  action(SHOW_MATH_DIALOG, { show: true, ...record });
/**
 * Clears `type` but leaves `latexText`, unless the record gives another; only a context reset
 * empties the text by itself.
 */
export const hideMathDialog = (record?: Partial<MathDialogState>) =>
  action(HIDE_MATH_DIALOG, { show: false, type: '', ...record });

const initialState: MathDialogState = { type: '', show: false, latexText: '' };

export const mathDialog: Reducer<MathDialogState> = editorSlice(() => initialState, {
  [SHOW_MATH_DIALOG]: merge,
  [HIDE_MATH_DIALOG]: merge,
  [RESET_CONTEXT]: () => initialState,
});
