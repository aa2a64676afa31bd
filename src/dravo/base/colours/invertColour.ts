import { type Colour, fromHsl, parseColour, toHsl } from '../../../common/colour/parseColour';
import { EditorLogger } from '../log/editorLog';
import { luminance } from './luminance';

const log = new EditorLogger('dravo.util.darkmode');
const keywords = ['inherit', 'initial', 'default', 'none', 'transparent', 'currentcolor', 'unset'];

export const isColourKeyword = (text: string): boolean => keywords.includes(text);

/** As the browser writes a colour. */
export function toRgbText({ r, g, b, a }: Colour): string {
  const channels = [r, g, b].map(Math.round).join(', ');
  return a < 1 ? `rgba(${channels}, ${a})` : `rgb(${channels})`;
}

function cached(invert: (colour: Colour) => Colour): (text: string, property: string) => string {
  const known = new Map<string, string>();
  return (text, property) => {
    if (isColourKeyword(text)) return text;
    let inverted = known.get(text);
    if (inverted === undefined) {
      const colour = parseColour(text);
      if (!colour) log.severe(`The attribute of "${property}" with the value of "${text}" errored out`);
      inverted = colour ? toRgbText(invert(colour)) : text;
      known.set(text, inverted);
    }
    return inverted;
  };
}

/** A colour's partner on a dark page: bright becomes dark and keeps its hue; nothing goes darker than the page. */
export const getInvertedColor = cached(colour => {
  const { h, s } = toHsl(colour);
  const l = Math.max(100 * (1 - luminance(colour)), 20);
  // Skin and wood would turn into loud orange.
  const muted = h <= 60 ? s * Math.max(((h - 30) / 30) ** 2, 0) : s;
  return fromHsl({ h, s: muted, l }, colour.a);
});

/** The lightness mirrored: twice gives the colour back. */
export const getSimpleInvertedColor = cached(colour => {
  const { h, s, l } = toHsl(colour);
  return fromHsl({ h, s, l: Math.max(100 - l, 0) }, colour.a);
});
