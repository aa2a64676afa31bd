/*
 * Holds where the convert menu stands, its rows and the functions that its commands call. Whoever
 * opens the menu supplies the callbacks, so the menu needs no knowledge of the block. Hiding turns
 * off only `show`, and a context reset clears the rest.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface ConvertMenuItem {
  /** The target block type. */
  name: string;
  icon: string;
  /** The row's analytics label. */
  label: string;
  tip: string;
}

/** The menu of a block's handle. */
export interface ConvertMenuState {
  show: boolean;
  pos: { left: number; top: number };
  menus: ConvertMenuItem[];
  nodeTypeName: string;
  /**
   * Merging is shallow: a record with `callbacks` replaces the whole group, so it must hold all
   * that the menu should use. Null means there is no such command.
   */
  callbacks: {
    copy: (() => void) | null;
    del: (() => void) | null;
    convert: ((target: string) => void) | null;
    comment?: () => void;
  };
  hideCopy?: boolean;
}

export const SHOW_CONVERT_MENU = 'SHOW_CONVERT_MENU';
export const HIDE_CONVERT_MENU = 'HIDE_CONVERT_MENU';

export const showConvertMenu = (record?: Partial<ConvertMenuState>) =>
  action(SHOW_CONVERT_MENU, { show: true, ...record });
export const hideConvertMenu = () => action(HIDE_CONVERT_MENU, { show: false });

const initialState: ConvertMenuState = {
  show: false,
  pos: { left: 0, top: 0 },
  menus: [],
  nodeTypeName: '',
  callbacks: { copy: null, del: null, convert: null },
};

export const convertMenu: Reducer<ConvertMenuState> = editorSlice(() => initialState, {
  [SHOW_CONVERT_MENU]: merge,
  [HIDE_CONVERT_MENU]: merge,
  // Also lets go of the callbacks, which may hold on to a block of the old context.
  [RESET_CONTEXT]: () => initialState,
});
