/*
 * Keeps what the floating format bar shows: its visibility, where it opened, the styles at the
 * cursor, the format painter's mode and the font palette. Each creator wraps its values in a
 * partial state, which the reducer merges, so the action types differ only in name and not in
 * treatment. RESET_CONTEXT puts everything back, including the painter and the palette.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';
import { plainStyles, type StyleState } from './styleState';

export type { StyleState };

export interface SelectMenuState {
  /** The floating format bar. */
  show: boolean;
  /** "long" when the bar opened over a text selection. */
  type: string | null;
  /** The document position that the bar opened at. */
  from: number | null;
  currentPosStyles: StyleState;
  /** The format painter's mode; empty while it is off. */
  formatPainterType: string;
  fontPalette: string;
}

export const SHOW_SELECT_MENU = 'SHOW_SELECT_MENU';
export const HIDE_SELECT_MENU = 'HIDE_SELECT_MENU';
export const UPDATE_CURRENT_POS_STYLES = 'UPDATE_CURRENT_POS_STYLES';
export const UPDATE_FORMAT_PAINTER_TYPE = 'UPDATE_FORMAT_PAINTER_TYPE';
export const SET_FONT_PALETTE = 'SET_FONT_PALETTE';

/**
 * `record` is spread last, so a `show` in it would win over the true. Fields it leaves out keep
 * the values of the previous opening.
 */
export const showSelectMenu = (record?: Partial<SelectMenuState>) =>
  action(SHOW_SELECT_MENU, { show: true, ...record });
/**
 * Only `show` changes: `type` and `from` still describe the last opening, so check `show` before
 * relying on them.
 */
export const hideSelectMenu = () => action(HIDE_SELECT_MENU, { show: false });
export const updateCurrentPosStyles = (currentPosStyles: StyleState) =>
  action(UPDATE_CURRENT_POS_STYLES, { currentPosStyles });
export const updateFormatPainterType = (formatPainterType: string) =>
  action(UPDATE_FORMAT_PAINTER_TYPE, { formatPainterType });
export const setFontPalette = (fontPalette: string) => action(SET_FONT_PALETTE, { fontPalette });

const initialState: SelectMenuState = {
  show: false,
  type: null,
  from: null,
  currentPosStyles: plainStyles,
  formatPainterType: '',
  fontPalette: 'system',
};

export const selectMenu: Reducer<SelectMenuState> = editorSlice(() => initialState, {
  [SHOW_SELECT_MENU]: merge,
  [HIDE_SELECT_MENU]: merge,
  [UPDATE_CURRENT_POS_STYLES]: merge,
  [UPDATE_FORMAT_PAINTER_TYPE]: merge,
  [SET_FONT_PALETTE]: merge,
  [RESET_CONTEXT]: () => initialState,
});
