/*
 * Keeps what the host tells about itself and how the note is to look: margins, colours, fonts,
 * title and mode. Most actions set one field. Margins pass through `normalizeMargin`, which turns
 * lengths into numbers, so that readers such as `getMargin` can calculate with them.
 */
import type { HostMargin, Length } from '../../../../common/host/mediator/SetupConfig';
import { merge, set } from '../../../../common/store/slice';
import { pageSlice } from '../pageSlice';

interface Edges {
  top?: number;
  left?: number;
  bottom?: number;
  right?: number;
}

/** The room that the host's own bars take, and the note's margins. */
export interface Margin {
  scroll: Required<Edges>;
  offset: { height: number; width: number };
  /**
   * A side that was never given stays undefined here, unlike in `scroll`, where it becomes 0.
   */
  note: Edges;
  keyboardOffset: { height?: number };
}

/**
 * '12px' gives 12 and 'auto' gives 0. Numbers and undefined pass unchanged.
 */
const pixels = (length?: Length) => (typeof length === 'string' ? Number.parseFloat(length) || 0 : length);

function normalizeMargin(old: HostMargin = {}, given: HostMargin = {}): Margin {
  // The merge goes one level deep. If only `scroll: { top: 10 }` is given, `offset` and `note`
  // stay, but the other three sides of `scroll` become 0.
  const merged = { ...old, ...given };
  const { scroll, offset, note, keyboardOffset } = merged;
  return {
    ...merged,
    scroll: {
      top: pixels(scroll?.top) || 0,
      left: pixels(scroll?.left) || 0,
      bottom: pixels(scroll?.bottom) || 0,
      right: pixels(scroll?.right) || 0,
    },
    offset: { height: pixels(offset?.height) || 0, width: pixels(offset?.width) || 0 },
    note: {
      top: pixels(note?.top),
      left: pixels(note?.left),
      bottom: pixels(note?.bottom),
      right: pixels(note?.right),
    },
    keyboardOffset: { height: pixels(keyboardOffset?.height) },
  };
}

const initial = () => ({
  margin: normalizeMargin(),
  darkmode: undefined as boolean | undefined,
  paragraphSpacing: '',
  titleFontSize: '30',
  lineHeight: '',
  noteTitle: '',
  editable: false,
  noteTitleFocused: false,
  client: '',
  isSabrotel: false,
  mode: '',
  locale: '',
  isChinese: true,
  fonts: { recentlyUsed: [] as string[], used: [] as string[] },
  debug: undefined as unknown,
});

export const client = pageSlice(initial, {
  SET_MARGIN_STYLES: (state, margin) => ({ ...state, margin: normalizeMargin(state.margin, margin) }),
  SET_DARKMODE_ENABLED: set('darkmode'),
  SET_DEBUG: set('debug'),
  SET_NOTE_TITLE: set('noteTitle'),
  // `Boolean` makes a left-out or null value false.
  SET_NOTE_EDITABLE: (state, editable) => merge(state, { editable: Boolean(editable) }),
  SET_NOTE_TITLE_FOCUSED: (state, focused) => merge(state, { noteTitleFocused: Boolean(focused) }),
  SET_CLIENT_NAME: set('client'),
  SET_IS_SABROTEL: set('isSabrotel'),
  SET_EDITOR_MODE: set('mode'),
  // Both levels are copied, so the list of used fonts stays and the old state isn't changed.
  SET_RECENTLY_USED_FONTS: (state, recentlyUsed) => ({ ...state, fonts: { ...state.fonts, recentlyUsed } }),
  SET_USED_FONTS: (state, used) => ({ ...state, fonts: { ...state.fonts, used } }),
  SET_CLIENT_INFO(state, info) {
    const merged = { ...state, ...info };
    // Worked out from the merged state, so info without a `locale` goes by the earlier one. An
    // empty locale counts as Chinese, 'en_US' doesn't.
    return { ...merged, isChinese: !merged.locale || merged.locale === 'zh_CN' };
  },
  SET_PARAGRAPHSPACING: set('paragraphSpacing'),
  SET_TITLEFONTSIZE: set('titleFontSize'),
  SET_NOTE_LINEHEIGHT: set('lineHeight'),
});
