import { colorToHex, shadeOf } from '../looks/colourConversion';
import { textColorPalette } from '../looks/colourPalettes';

/** The cell colours that white text suits, and those that dark text suits; as the colour pickers give them. */
export const cellPalette: { readonly deep: readonly string[]; readonly light: readonly string[] } = {
  deep: [
    '#3f3f3f',
    '#737373',
    '#979797',
    '#8b65e0',
    '#c064d1',
    '#fc5356',
    '#fd7b39',
    '#00a82d',
    '#57bfc4',
    '#0081c2',
    '#426bb3',
    ...textColorPalette.light,
  ],
  light: [
    '#eaeaea',
    '#d4d4d4',
    '#ddd1f3',
    '#f0d1f6',
    '#fbcfd6',
    '#fedec1',
    '#ffe697',
    '#cdedd8',
    '#cdeef0',
    '#cde6f9',
    '#ccd7ea',
    '#ffc200',
  ],
};

const deep = new Set(cellPalette.deep.map(colorToHex));

/** What text without a colour of its own has in a cell; nothing where that of the page suits. */
export const textColorOn = (background: string | null | undefined): string =>
  background && (deep.has(colorToHex(background)) || shadeOf(background) === 'dark') ? '#FFFFFF' : '';
