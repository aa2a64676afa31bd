export interface CalloutColor {
  id: string;
  /** The swatch in menus. */
  color: string;
  /** The row of the menu, as analytics know it. */
  label: 'apply_color_line1' | 'apply_color_line2';
}

/** Each colour's id, and its swatch by day and by night. The boxes' own colours are in the style sheet. */
const palette: readonly [id: string, light: string, dark: string][] = [
  ['colorEBF3F5', '#EBF3F5', '#465C5E'],
  ['colorF2F2F2', '#F2F2F2', '#636363'],
  ['colorDBE5E2', '#DBE5E2', '#738580'],
  ['colorDADFE5', '#DADFE5', '#5E6670'],
  ['colorE9E5D7', '#E9E5D7', '#737062'],
  ['colorE1DFDC', '#E1DFDC', '#6B6255'],
  ['color84867C', '#84867C', '#5F6450'],
  ['color27355F', '#27355F', '#08153D'],
  ['colorCFE5FA', '#CFE5FA', '#60768D'],
  ['colorC5F4EE', '#C5F4EE', '#598681'],
  ['colorD2F9CD', '#D2F9CD', '#6E9469'],
  ['colorFDF291', '#FDF291', '#998F31'],
  ['colorFFEBC2', '#FFEBC2', '#956F1F'],
  ['colorFFD9EC', '#FFD9EC', '#915770'],
  ['colorECCFFF', '#ECCFFF', '#7D6290'],
  ['colorC9CDFF', '#C9CDFF', '#60649F'],
];

const colors = (column: 1 | 2): readonly CalloutColor[] =>
  palette.map((row, index) => ({
    id: row[0],
    color: row[column],
    label: index < 8 ? 'apply_color_line1' : 'apply_color_line2',
  }));

export const calloutColors = colors(1);
export const calloutDarkColors = colors(2);

/** The palette that fits the page, and the block's colour in it. */
export function calloutColorOf(
  id: string | null,
  isDark: boolean,
): { colors: readonly CalloutColor[]; current: CalloutColor } {
  const colors = isDark ? calloutDarkColors : calloutColors;
  return { colors, current: colors.find(color => color.id === id) ?? colors[0] };
}
