/**
 * Builds small badges as SVG text: a rounded square of 20 by 20 units filled with `ground`, and
 * line art on it in the colour `line`. The drawings are bare paths that take their colour from the
 * group around them, so one drawing serves several colour pairs. All strings go into the markup
 * unescaped, so each must be valid there as it stands.
 */
const badge = (ground: string, line: string, drawing: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20" viewBox="0 0 20 20"><rect width="20" height="20" rx="5" fill="${ground}"/><g fill="none" stroke="${line}" stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round">${drawing}</g></svg>`;

const link =
  '<path d="M8.700 11.300l2.600-2.600M9.300 6.900l1-1a2.700 2.700 0 013.800 3.800l-1 1M10.700 13.100l-1 1a2.700 2.700 0 01-3.800-3.800l1-1"/>';
const note = '<path d="M6 4.500h5.500L14 7v8.500H6zM8.300 9h3.400M8.300 12h3.400"/>';
const remark = '<path d="M4.500 5.500h11v7.500H9.500L6.800 15.500V13H4.500zM7.500 8.200h5M7.500 10.500h3"/>';

/** The small pictures that say what a node carries. */
export const badges = {
  root_node_link: badge('rgba(255,255,255,0.22)', '#fff', link),
  root_node_note: badge('rgba(255,255,255,0.22)', '#fff', note),
  other_node_link_dark: badge('rgba(87,162,255,0.22)', '#7cb6ff', link),
  other_node_note_dark: badge('rgba(54,207,124,0.2)', '#4fd38d', note),
  other_node_link_light: badge('rgba(51,119,221,0.12)', '#3377dd', link),
  other_node_note_light: badge('rgba(0,181,72,0.12)', '#009a3d', note),
  node_remark_white: badge('rgba(255,255,255,0.14)', '#f2f2f2', remark),
  node_remark_black: badge('rgba(0,0,0,0.07)', '#424242', remark),
} as const;
