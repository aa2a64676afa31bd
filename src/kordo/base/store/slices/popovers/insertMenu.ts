import { merge, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

export interface InsertMenuState {
  show: boolean;
  /** Height of the line or button that the menu stands under. */
  nodeHeight: number;
  /** The document position that the menu acts on. */
  from: number | null;
  isFromTopMenu: boolean;
  callback?: () => void;
  clickFrom?: string;
}

export const UPDATE_INSERT_MENU = 'UPDATE_INSERT_MENU';
export const HIDE_INSERT_MENU = 'HIDE_INSERT_MENU';

export const showInsertMenu = (record?: Partial<InsertMenuState>) => ({
  type: UPDATE_INSERT_MENU,
  payload: { show: true, ...record },
});
export const hideInsertMenu = () => ({ type: HIDE_INSERT_MENU, payload: { show: false } });

const initialState: InsertMenuState = { show: false, nodeHeight: 0, from: null, isFromTopMenu: false };

export const insertMenu = sliceReducer<InsertMenuState>(() => initialState, {
  [UPDATE_INSERT_MENU]: merge,
  [HIDE_INSERT_MENU]: merge,
  [RESET_CONTEXT]: () => initialState,
});
