/*
 * Holds the insert menu's visibility, the position it acts on and where it was opened from.
 * Opening merges a partial record; hiding changes only `show`, and a context reset clears the
 * rest.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface InsertMenuState {
  show: boolean;
  /** Height of the line or button that the menu stands under. */
  nodeHeight: number;
  /** The document position that the menu acts on. */
  from: number | null;
  isFromTopMenu: boolean;
  /**
   * Survives hiding, as `from` does, so an opener that needs another value must pass it.
   */
  callback?: () => void;
  clickFrom?: string;
}

export const UPDATE_INSERT_MENU = 'UPDATE_INSERT_MENU';
export const HIDE_INSERT_MENU = 'HIDE_INSERT_MENU';

/**
 * The record is spread last and may override `show`.
 */
export const showInsertMenu = (record?: Partial<InsertMenuState>) =>
  action(UPDATE_INSERT_MENU, { show: true, ...record });
export const hideInsertMenu = () => action(HIDE_INSERT_MENU, { show: false });

const initialState: InsertMenuState = { show: false, nodeHeight: 0, from: null, isFromTopMenu: false };

export const insertMenu: Reducer<InsertMenuState> = editorSlice(() => initialState, {
  [UPDATE_INSERT_MENU]: merge,
  [HIDE_INSERT_MENU]: merge,
  [RESET_CONTEXT]: () => initialState,
});
