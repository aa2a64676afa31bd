import type { Colour } from '../../../common/colour/parseColour';

/** How bright the eye takes a colour to be, from 0 to 1. */
export function luminance({ r, g, b }: Colour): number {
  const linear = (channel: number) => {
    const part = channel / 255;
    return part <= 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b);
}
