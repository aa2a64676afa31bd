import { toHexColor } from '../../../common/colour/toHexColor';
import { boxKinds } from '../../base/blocks/boxKinds';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { type ColourPalette, highlightPalette, textColorPalette } from '../../base/looks/colourPalettes';
import type { TopMenuState } from '../../base/store/actions';
import type { StyleState } from '../../base/store/slices/toolbar/styleState';
import { storeSelectors } from '../../base/store/storeSelectors';
import { useStoreValue } from '../../base/store/useStoreValue';

/** The kind of block at the caret, as the toolbar names it. */
export function currentBlockType({ value, state }: StyleState): string {
  const [firstBox, ...boxes] = boxKinds().map(({ type }) => type);
  const around = [firstBox, 'codeblock', ...boxes].find(type => state[type]);
  if (around) return around;
  const list = value.insertunorderedlist;
  return (list && list !== 'none' ? list : value.heading) || 'p';
}

/** A palette's colour as it shows in dark mode; any other colour stays as it is. */
function shownColor(color: string, palette: ColourPalette, dark: boolean): string {
  const hex = String(toHexColor(color));
  const at = palette.light.findIndex(entry => entry.toUpperCase() === hex.toUpperCase());
  return (dark && palette.dark[at]) || hex;
}

export const shownTextColor = (color: string, dark: boolean) => shownColor(color, textColorPalette, dark);

/** A thin bar in a highlight's own pale colour would hardly show: these stand for the palette's entries. */
const barColors = [
  '#FFEC74',
  '#D7E078',
  '#C3E7AE',
  '#B8ECCC',
  '#B6EFE7',
  '#B9D8F8',
  '#CBCDEF',
  '#FDCEE2',
  '#F8C5B5',
  '#F8C99B',
  '#CDCDCD',
  'transparent',
];

export function highlightBarColor(color: string, dark: boolean): string {
  const shown = shownColor(color, highlightPalette, dark);
  return (!dark && barColors[highlightPalette.light.indexOf(shown.toUpperCase())]) || shown;
}

/** The text tools can't act on what is selected. */
export function isTextDisabled({ hasText, titleFocused, isInCodeblock }: TopMenuState): boolean {
  return !hasText || titleFocused || isInCodeblock;
}

const systemFonts = [
  '"Helvetica Neue", sans-serif',
  'Helvetica',
  'Helvetica Neue, sans-serif',
  'system-ui',
  "'system-ui'",
];

/** The font at the caret: its family, "app" for the system's own on a Mac, "default" for the note's. */
export function currentFontName(fontname: unknown, defaultFontFamily: string): string {
  const { defaults } = editorConfig.getConfig();
  const isOwn = typeof fontname === 'string' && fontname && fontname !== defaultFontFamily;
  if (!isOwn || fontname === defaults.fontname) return platform.getIsMac() ? 'app' : 'default';
  return systemFonts.includes(fontname) ? 'default' : fontname;
}

/** The note's default font size, where the text at the caret has none of its own. */
export function currentFontSize(fontsize: unknown, defaultFontSize: number): number {
  return Math.round(Number.parseFloat(String(fontsize)) || defaultFontSize || 16);
}

/** All that the controls show. */
export function useToolbarState() {
  return {
    topMenu: useStoreValue(state => state.topMenu),
    styles: useStoreValue(state => state.selectMenu.currentPosStyles),
    formatPainterType: useStoreValue(state => state.selectMenu.formatPainterType),
    dark: useStoreValue(storeSelectors.isDarkmodeEnabled),
    isRealtime: useStoreValue(storeSelectors.isNoteShared),
    defaultFontFamily: useStoreValue(state => state.client.defaultFontFamily),
    defaultFontSize: useStoreValue(state => state.client.defaultFontSize),
    isInsertMenuOpen: useStoreValue(state => state.insertMenu.show),
  };
}

export type ToolbarState = ReturnType<typeof useToolbarState>;
