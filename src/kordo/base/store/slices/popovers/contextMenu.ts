/*
 * Holds the context menu's entries, place and visibility. Showing and hiding both merge a partial
 * record, and a context reset drops the entries together with their functions.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface ContextMenuItem {
  id: string;
  text: string;
  /**
   * A function kept in the store: this state can't be serialized.
   */
  action: () => void;
  name?: string;
  inactive?: boolean;
}

export interface ContextMenuState {
  show: boolean;
  pos: { left: number; top: number };
  menus: ContextMenuItem[];
}

export const SHOW_CONTEXT_MENU = 'SHOW_CONTEXT_MENU';
export const HIDE_CONTEXT_MENU = 'HIDE_CONTEXT_MENU';

/**
 * The record comes last and may override `show`.
 */
export const showContextMenu = (record?: Partial<ContextMenuState>) =>
  action(SHOW_CONTEXT_MENU, { show: true, ...record });
/**
 * Without a record only `show` changes; the entries and position stay in the state.
 */
export const hideContextMenu = (record?: Partial<ContextMenuState>) =>
  action(HIDE_CONTEXT_MENU, { show: false, ...record });

const initialState: ContextMenuState = { show: false, pos: { left: 0, top: 0 }, menus: [] };

export const contextMenu: Reducer<ContextMenuState> = editorSlice(() => initialState, {
  [SHOW_CONTEXT_MENU]: merge,
  [HIDE_CONTEXT_MENU]: merge,
  [RESET_CONTEXT]: () => initialState,
});
