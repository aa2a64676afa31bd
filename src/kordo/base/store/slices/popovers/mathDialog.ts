import { merge, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

export interface MathDialogState {
  type: '' | 'insert' | 'update';
  show: boolean;
  latexText: string;
}

export const SHOW_MATH_DIALOG = 'SHOW_MATH_DIALOG';
export const HIDE_MATH_DIALOG = 'HIDE_MATH_DIALOG';

export const showMathDialog = (record?: Partial<MathDialogState>) => ({
  type: SHOW_MATH_DIALOG,
  payload: { show: true, ...record },
});
export const hideMathDialog = (record?: Partial<MathDialogState>) => ({
  type: HIDE_MATH_DIALOG,
  payload: { show: false, type: '', ...record },
});

const initialState: MathDialogState = { type: '', show: false, latexText: '' };

export const mathDialog = sliceReducer<MathDialogState>(() => initialState, {
  [SHOW_MATH_DIALOG]: merge,
  [HIDE_MATH_DIALOG]: merge,
  [RESET_CONTEXT]: () => initialState,
});
