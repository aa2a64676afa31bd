/*
 * Keeps the heading tree of the table of contents, whether its bar is folded, and the reader's
 * place in it. The creators all send a part of the state under one action type, and the reducer
 * merges it, so folding leaves the tree and the position alone. RESET_CONTEXT drops all three
 * values at once.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import type { HeadingTree } from '../../../document/HeadingTree';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';

export interface TableContentNavBarState {
  tableContentData: HeadingTree | null;
  folded: boolean;
  /** Where the heading stands that the reader is at. */
  currentPosAt: number | null;
}

export const UPDATE_TABLE_CONTENT_NAV_BAR = 'UPDATE_TABLE_CONTENT_NAV_BAR';

const update = (payload: Partial<TableContentNavBarState>) => action(UPDATE_TABLE_CONTENT_NAV_BAR, payload);

export const foldContentNavBar = () => update({ folded: true });
export const unfoldContentNavBar = () => update({ folded: false });
export const updateTableContentNavBar = (tableContentData: HeadingTree | null) =>
  update({ tableContentData });
export const updateCurrentPosAt = (currentPosAt: number | null) => update({ currentPosAt });

/**
 * The bar starts folded and without a tree, so readers must cope with null until the first update.
 */
const initialState: TableContentNavBarState = { tableContentData: null, folded: true, currentPosAt: null };

export const tableContentNavBar: Reducer<TableContentNavBarState> = editorSlice(() => initialState, {
  [UPDATE_TABLE_CONTENT_NAV_BAR]: merge,
  [RESET_CONTEXT]: () => initialState,
});
