/*
 * Keeps what the host tells the editor about its surroundings: margins, dark mode, locale, fonts
 * and whether the content is loaded. Each setter makes an action, and the reducer turns it into a
 * new state. Margins pass through one normalizer, both for the first state and for updates, so
 * readers find all four parts there. The locale also decides `isChinese`.
 */
import { action, merge, type Reducer, set } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

interface Sides {
  top?: number;
  left?: number;
  bottom?: number;
  right?: number;
}

export interface Margin {
  scroll: Required<Sides>;
  offset: { height: number; width: number };
  /**
   * Unlike `scroll`, a side that was not given stays undefined here, so readers can tell it from a
   * real 0.
   */
  note: Sides;
  keyboardOffset: { height?: number };
}

/** What the host may give: any part, each replacing the old one whole. */
export interface MarginInput {
  scroll?: Sides;
  offset?: { height?: number; width?: number };
  note?: Sides;
  keyboardOffset?: { height?: number };
}

/** A font as the host reports it. */
export interface HostFont {
  /** Also the font's family name. */
  fontGuid: string;
  fontUrl: string;
  fontTitle?: string;
  /** It may no longer be shown. */
  disabledState?: unknown;
}

export interface ClientState {
  margin: Margin;
  darkmode: boolean | string;
  locale: string;
  /**
   * Derived from `locale` whenever that is set. Before the first locale arrives it is true, though
   * `locale` is still empty.
   */
  isChinese: boolean;
  defaultFontFamily: string;
  defaultFontSize: number;
  /** False from the start of a setup until the note's content stands in the editor. */
  contentLoaded: boolean;
  fonts: { recentlyUsed: HostFont[]; used: HostFont[] };
}

export const SET_MARGIN_STYLES = 'SET_MARGIN_STYLES';
export const SET_DARKMODE_ENABLED = 'SET_DARKMODE_ENABLED';
export const SET_RECENTLY_USED_FONTS = 'SET_RECENTLY_USED_FONTS';
export const SET_USED_FONTS = 'SET_USED_FONTS';
export const SET_LOCALE = 'SET_LOCALE';
export const SET_DEFAULT_FONT = 'SET_DEFAULT_FONT';
export const SET_CONTENT_LOADED = 'SET_CONTENT_LOADED';

export const setMarginStyles = (payload: MarginInput) => action(SET_MARGIN_STYLES, payload);
export const setDarkmode = (payload: boolean | string) => action(SET_DARKMODE_ENABLED, payload);
export const setRecentlyUsedFonts = (payload: HostFont[]) => action(SET_RECENTLY_USED_FONTS, payload);
export const setUsedFonts = (payload: HostFont[]) => action(SET_USED_FONTS, payload);
export const setLocale = (payload: string) => action(SET_LOCALE, payload);
export const setDefaultFont = (payload: { defaultFontFamily?: string; defaultFontSize?: number }) =>
  action(SET_DEFAULT_FONT, payload);
/**
 * The flag is wrapped in an object because its handler merges the payload into the state by key.
 */
export const setContentLoaded = (contentLoaded: boolean) => action(SET_CONTENT_LOADED, { contentLoaded });

/**
 * Fills every part, whatever is missing in the input. Scroll sides and offsets fall back to 0,
 * while `note` and `keyboardOffset` keep undefined for what was not given. An empty input is fine
 * and yields the initial margin.
 */
function normalizedMargin({ scroll, offset, note, keyboardOffset }: MarginInput): Margin {
  return {
    scroll: {
      top: scroll?.top || 0,
      left: scroll?.left || 0,
      bottom: scroll?.bottom || 0,
      right: scroll?.right || 0,
    },
    offset: { height: offset?.height || 0, width: offset?.width || 0 },
    note: { top: note?.top, left: note?.left, bottom: note?.bottom, right: note?.right },
    keyboardOffset: { height: keyboardOffset?.height },
  };
}

const initialState: ClientState = {
  margin: normalizedMargin({}),
  darkmode: false,
  locale: '',
  isChinese: true,
  defaultFontFamily: '',
  defaultFontSize: 16,
  contentLoaded: false,
  fonts: { recentlyUsed: [], used: [] },
};

export const client: Reducer<ClientState> = editorSlice(() => initialState, {
  // The spread works on whole parts, not on single sides. With a stored scroll of top 5 and left
  // 20, a payload of `{ scroll: { top: 10 } }` gives top 10 and left 0, while `offset` and `note`
  // stay as they were.
  [SET_MARGIN_STYLES]: (state, payload: MarginInput) => ({
    ...state,
    margin: normalizedMargin({ ...state.margin, ...payload }),
  }),
  [SET_DARKMODE_ENABLED]: set('darkmode'),
  // Only the exact string counts: `zh_CN` gives true, `zh_TW` or `zh-CN` gives false.
  [SET_LOCALE]: (state, locale: string) => ({ ...state, locale, isChinese: locale === 'zh_CN' }),
  [SET_DEFAULT_FONT]: merge,
  [SET_CONTENT_LOADED]: merge,
  // The inner spread carries the `used` list over; without it, setting one list would drop the
  // other.
  [SET_RECENTLY_USED_FONTS]: (state, recentlyUsed) => ({ ...state, fonts: { ...state.fonts, recentlyUsed } }),
  [SET_USED_FONTS]: (state, used) => ({ ...state, fonts: { ...state.fonts, used } }),
});
