import { fromHsl, parseColour, toHex, toHsl } from '../../../common/colour/parseColour';
import { type ColourPalette, highlightPalette, textColorPalette } from './colourPalettes';

/** A number sign and six upper-case digits; empty when the text is no colour. */
export function colorToHex(text: string): string {
  const colour = parseColour(text);
  return colour ? toHex(colour) : '';
}

export function colorToRgbString(text: string): string {
  const colour = parseColour(text);
  if (!colour) return '';
  const { r, g, b, a } = colour;
  return a < 1 ? `rgba(${r}, ${g}, ${b}, ${a})` : `rgb(${r}, ${g}, ${b})`;
}

/** The colour turned over so that it can be read on the background, and never darker than that. */
export function adaptColorToBackground(text: string, background: string): string {
  const colour = parseColour(text);
  const behind = parseColour(background);
  if (!colour || !behind) return '';
  const hsl = toHsl(colour);
  const base = toHsl(behind).l;
  return toHex(fromHsl({ ...hsl, l: ((100 - hsl.l) / 100) * (100 - base) + base }));
}

export type Shade = 'light' | 'dark';

/** Whether a background is light or dark; nothing for one that lets the page's own show. */
export function shadeOf(background: string | null | undefined): Shade | undefined {
  const colour = parseColour(background);
  if (!colour || colour.a < 0.5) return;
  return 0.299 * colour.r + 0.587 * colour.g + 0.114 * colour.b > 140 ? 'light' : 'dark';
}

function counterpartIn(palette: ColourPalette) {
  const known = new Map<string, string | undefined>();
  return (text = '', mode = ''): string | undefined => {
    const colour = colorToHex(text);
    const key = colour + mode;
    if (!known.has(key)) {
      const [from, to] = mode === 'light' ? [palette.light, palette.dark] : [palette.dark, palette.light];
      known.set(key, to[from.indexOf(colour)]);
    }
    return known.get(key);
  };
}

/** What a text colour of one theme's palette is in the other theme; `mode` is the theme it is from. */
export const textColorCounterpart = counterpartIn(textColorPalette);
export const highlightColorCounterpart = counterpartIn(highlightPalette);
