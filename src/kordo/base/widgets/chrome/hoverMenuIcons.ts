/*
 * Builds the icon set for the blocks' hover menus when the module loads. Most entries register
 * their own SVG markup with defineIcon under an id that starts with 'hover-', while copy and del
 * reuse shared icons. The three alignment icons are generated by one helper from pairs of x
 * coordinates.
 */
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { defineIcon } from '../../../../common/ui/icons/iconSprite';

/**
 * Draws horizontal strokes from top to bottom, 4 units apart from y = 6. The pairs [4, 20], [4,
 * 13] give 'M4 6H20M4 10H13'; a fourth stroke lies at y = 18.
 */
const lines = (id: string, ...widths: [from: number, to: number][]) =>
  defineIcon(id, `<path d="${widths.map(([from, to], i) => `M${from} ${6 + 4 * i}H${to}`).join('')}"/>`);

/** What the hover menus of the blocks offer. */
export const hoverMenuIcons = {
  audiototext: defineIcon(
    'hover-audiototext',
    '<path d="M4 9.5v5M7.5 7v10M11 9.5v5M15 7h5.500M17.75 7v9M14.5 19.500h6"/>',
  ),
  comment: defineIcon(
    'hover-comment',
    '<path d="M5 5h14a1 1 0 011 1v9a1 1 0 01-1 1h-6l-4 3.500V16H5a1 1 0 01-1-1V6a1 1 0 011-1zM8 9h8M8 12h5"/>',
  ),
  copy: commonIcons.copy,
  del: commonIcons.trash,
  download: defineIcon('hover-download', '<path d="M12 4v11M7.5 10.500L12 15l4.5-4.500M5 19.500h14"/>'),
  justifyLeft: lines('hover-left', [4, 20], [4, 13], [4, 20], [4, 13]),
  justifyMiddle: lines('hover-middle', [4, 20], [7.5, 16.5], [4, 20], [7.5, 16.5]),
  justifyRight: lines('hover-right', [4, 20], [11, 20], [4, 20], [11, 20]),
  library: defineIcon(
    'hover-library',
    '<path d="M5 4.500h4v15H5zM9 4.500h4v15H9zM14.5 6l3.5-1 3 13.5-3.5 1z"/>',
  ),
  link: defineIcon(
    'hover-link',
    '<path d="M10 14l4-4M8.5 11.500L6 14a3.5 3.5 0 005 5l2.5-2.500M15.5 12.500L18 10a3.5 3.5 0 00-5-5l-2.5 2.5"/>',
  ),
  preview: defineIcon(
    'hover-preview',
    '<circle cx="10.5" cy="10.5" r="6"/><path d="M15 15l5 5M10.5 8v5M8 10.500h5"/>',
  ),
  simplecopy: defineIcon(
    'hover-simplecopy',
    '<path d="M8 5H6.500a1 1 0 00-1 1v13a1 1 0 001 1h11a1 1 0 001-1V6a1 1 0 00-1-1H16M9 3.500h6V7H9z"/>',
  ),
};
