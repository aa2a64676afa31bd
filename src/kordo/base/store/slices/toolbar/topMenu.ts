import { localStore } from '../../../../../common/storage/localStore';
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

/** What the desktop top toolbar knows of the selection, and what it shows. */
export interface TopMenuState {
  hasRange: boolean;
  focused: boolean;
  /** The colours last applied. */
  fontColor: string;
  highlightColor: string;
  titleFocused: boolean;
  /** The type of the node that is selected as a whole. */
  nodeSelectionNodeType: string | null;
  /** That node is none of the blocks that convert into each other. */
  cannotTransform: boolean;
  hasText: boolean;
  isInList: boolean;
  isInHead: boolean;
  isInTable: boolean;
  isInOneTableCell: boolean;
  isInSmartTable: boolean;
  isInCodeblock: boolean;
  isInCalloutContent: boolean;
  isInTovrasil: boolean;
  isInBlockquote: boolean;
  expandedSubmenu: string | null;
  moreMenu: { show: boolean; left: number; rectTop: number };
}

const lastForeColorKey = 'BrimLeaf_LastUseForeColor';
const lastHighlightKey = 'BrimLeaf_LastUseHighlight';
const defaultHighlight = '#FFF199';

export const UPDATE_TOP_MENU = 'UPDATE_TOP_MENU';
export const updateTopMenu = (payload: Partial<TopMenuState>) => action(UPDATE_TOP_MENU, payload);

const initialState = (): TopMenuState => ({
  hasRange: false,
  focused: true,
  fontColor: localStore.getItem(lastForeColorKey) || '#FF0000',
  highlightColor: localStore.getItem(lastHighlightKey) || defaultHighlight,
  titleFocused: false,
  nodeSelectionNodeType: null,
  cannotTransform: false,
  hasText: false,
  isInList: false,
  isInHead: false,
  isInTable: false,
  isInOneTableCell: false,
  isInSmartTable: false,
  isInCodeblock: false,
  isInCalloutContent: false,
  isInTovrasil: false,
  isInBlockquote: false,
  expandedSubmenu: null,
  moreMenu: { show: false, left: 0, rectTop: 0 },
});

export const topMenu: Reducer<TopMenuState> = editorSlice(initialState, {
  [UPDATE_TOP_MENU]: merge,
  [RESET_CONTEXT]: initialState,
});
