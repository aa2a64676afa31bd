/** The pictures of a degree column: of a step that is reached, and of one that isn't. */
export interface DegreeIcon {
  key: string;
  active: string;
  inActive: string;
}

const picture = (shape: string, colour: string) =>
  `<svg viewBox="0 0 24 24" width="20" height="20" aria-hidden="true" fill="${colour}">${shape}</svg>`;

const icon = (key: string, shape: string, colour: string): DegreeIcon => ({
  key,
  active: picture(shape, colour),
  inActive: picture(shape, 'var(--in-active-color)'),
});

export const DEGREE_ICON_MAP: readonly DegreeIcon[] = [
  icon(
    'bulb',
    '<path d="M12 3a6.500 6.500 0 0 0-3.700 11.850c.5.35.7.8.7 1.400V17h6v-.75c0-.6.2-1.050.7-1.400A6.500 6.500 0 0 0 12 3zM9.500 18.500h5v1h-5zM10.500 20.500h3v.8h-3z"/>',
    '#ffb200',
  ),
  icon(
    'star',
    '<path d="M12 3.500l2.600 5.400 5.900.8-4.300 4.100 1 5.900L12 16.900l-5.200 2.800 1-5.900-4.300-4.100 5.900-.8z"/>',
    '#ff9c2e',
  ),
  icon(
    'heart',
    '<path d="M12 20C6 15.500 3.500 12.600 3.500 9.200A4.400 4.400 0 0 1 12 7.600a4.400 4.400 0 0 1 8.500 1.600c0 3.400-2.500 6.300-8.500 10.800z"/>',
    '#f9555b',
  ),
  icon('flag', '<path d="M6 3.500h1.500V5H18l-2.500 4L18 13H7.500v7.500H6z"/>', '#3377dd'),
];

/** Notes can name a set that this version doesn't have. */
export const getIconByName = (key: string | null | undefined): DegreeIcon =>
  DEGREE_ICON_MAP.find(entry => entry.key === key) ?? DEGREE_ICON_MAP[0];
