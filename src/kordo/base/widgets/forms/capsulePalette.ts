export interface ColourPair {
  color: string;
  backgroundColor: string;
}

export interface CapsuleStyle {
  normal: ColourPair;
  darkmode: ColourPair;
}

const entry = (
  color: string,
  backgroundColor: string,
  dark: string,
  darkBackground: string,
): CapsuleStyle => ({
  normal: { color, backgroundColor },
  darkmode: { color: dark, backgroundColor: darkBackground },
});

/** The colours of option capsules, in the order in which new options take them. */
export const capsulePalette: readonly CapsuleStyle[] = [
  entry('#80794B', '#E6EBC3', '#E1E6C1', '#626644'),
  entry('#6C785B', '#D8E3C8', '#CFE6AE', '#64754B'),
  entry('#65785F', '#CFE3C8', '#C0E6B3', '#5B7053'),
  entry('#5A7367', '#D3EBE2', '#AEE6CD', '#546B60'),
  entry('#5C7273', '#CFE4E6', '#B8E3E6', '#566F70'),
  entry('#5C6673', '#CFD9E6', '#BACEE6', '#59687A'),
  entry('#5D6173', '#DDE0F0', '#C5CDEB', '#5D6170'),
  entry('#616073', '#D8D8E6', '#C9C8E6', '#626178'),
  entry('#666169', '#E6DAEB', '#E0D5E6', '#66596B'),
  entry('#6B6B6B', '#E0E0E0', '#DBDBDB', '#666666'),
];

export const getStyleIndex = (color: string): number =>
  capsulePalette.findIndex(({ normal }) => normal.color === color);

export const getNextStyleIndex = (index: number): number => (index + 1) % capsulePalette.length;

/** Those of a new option: the colours after the last one's. */
export function nextColours(options: readonly ColourPair[]): ColourPair {
  const last = options.at(-1);
  return capsulePalette[last ? getNextStyleIndex(getStyleIndex(last.color)) : 0].normal;
}

/** The dark pair of a palette colour; any other colour comes back as the text it is. */
export const getDarkmodeStyle = (color: string): ColourPair | string =>
  capsulePalette[getStyleIndex(color)]?.darkmode ?? color;
