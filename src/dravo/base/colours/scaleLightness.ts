import { fromHsl, parseColour, toHsl } from '../../../common/colour/parseColour';
import { toRgbText } from './invertColour';

/** A darker or a lighter shade of a colour, as the border of a coloured cell has it. */
export function scaleLightness(text: string, factor: number): string {
  const { h, s, l } = toHsl(parseColour(text)!);
  return toRgbText(fromHsl({ h, s, l: Math.min(l * factor, 100) }));
}
