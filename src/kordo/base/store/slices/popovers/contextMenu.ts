import { merge, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

export interface ContextMenuItem {
  id: string;
  text: string;
  action: (...args: any[]) => void;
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

export const showContextMenu = (record?: Partial<ContextMenuState>) => ({
  type: SHOW_CONTEXT_MENU,
  payload: { show: true, ...record },
});
export const hideContextMenu = (record?: Partial<ContextMenuState>) => ({
  type: HIDE_CONTEXT_MENU,
  payload: { show: false, ...record },
});

const initialState: ContextMenuState = { show: false, pos: { left: 0, top: 0 }, menus: [] };

export const contextMenu = sliceReducer<ContextMenuState>(() => initialState, {
  [SHOW_CONTEXT_MENU]: merge,
  [HIDE_CONTEXT_MENU]: merge,
  [RESET_CONTEXT]: () => initialState,
});
