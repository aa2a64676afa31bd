/** Entry i of one list is what entry i of the other is in the other theme. Texts as `colorToHex` makes them. */
export interface ColourPalette {
  readonly light: readonly string[];
  readonly dark: readonly string[];
}

const pairs = (...entries: [light: string, dark: string][]): ColourPalette => ({
  light: entries.map(([light]) => light),
  dark: entries.map(([, dark]) => dark),
});

/** The text colours that the colour picker offers, by the palette's name. */
export const textColorPalettes = {
  system: pairs(
    ['#333333', '#DDDDDD'],
    ['#7A7A7F', '#A3A3A8'],
    ['#D9363E', '#F0767B'],
    ['#D96A0D', '#F0A35E'],
    ['#B58900', '#E5C15C'],
    ['#2E9E5B', '#6CCB94'],
    ['#118A9E', '#5CC4D4'],
    ['#3377DD', '#7FB0F5'],
    ['#5B4FD6', '#A39BF2'],
    ['#9B45C7', '#CB93E8'],
    ['#CF3D86', '#EE85B7'],
    ['#8A5A3C', '#C69C80'],
  ),
  morvelin: pairs(
    ['#3D454D', '#D3D9DF'],
    ['#6B7785', '#9AA6B4'],
    ['#B5483A', '#E38B7F'],
    ['#C07A2C', '#E5B077'],
    ['#8F8A1F', '#CFCA69'],
    ['#4F8A4C', '#93C690'],
    ['#2F8577', '#76C2B5'],
    ['#2D6FA3', '#78B2DE'],
    ['#4C5BA8', '#97A3E0'],
    ['#7C4F9E', '#BC96D9'],
    ['#A84A72', '#DF92B3'],
    ['#7A6350', '#BBA592'],
  ),
} as const;

const { system, morvelin } = textColorPalettes;

export const textColorPalette: ColourPalette = {
  light: [...system.light, ...morvelin.light],
  dark: [...system.dark, ...morvelin.dark],
};

export const highlightPalette: ColourPalette = pairs(
  ['#FFF199', '#5C5022'],
  ['#EEF3B4', '#4C5224'],
  ['#DDF3CF', '#37502A'],
  ['#D3F2E6', '#234E3F'],
  ['#CFEFFA', '#23495A'],
  ['#DCE6FF', '#2E3F66'],
  ['#EBDCFB', '#46325E'],
  ['#FBD9EC', '#5A2F48'],
  ['#FFD6D6', '#5E2F31'],
  ['#FFE0C2', '#5E3F22'],
  ['#E9E9EC', '#44444A'],
);
