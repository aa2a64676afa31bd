/*
 * Collects the icons of the mind map in one object: the common ones, the text ones, and its own,
 * each given to defineIcon with an id and a piece of SVG markup. Its own are defined while the
 * module loads. Several layout icons take their boxes from the node helper, and the lines between
 * the boxes are written out by hand to fit them.
 */
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { textIcons } from '../../../common/ui/icons/textIcons';

/**
 * x and y are the top left corner, so a box at (3, 10) spans 3 to 9 across and 10 to 14 down, with
 * its middle at 12; that is where the line M9 12 of the layout icon begins. Moving a box means
 * moving its lines, too.
 */
const node = (x: number, y: number) => `<rect x="${x}" y="${y}" width="6" height="4" rx="1"/>`;

/**
 * The two spreads stand first: an own icon of the same key replaces a common or text one, and a
 * text icon replaces a common one.
 */
export const mindMapIcons = {
  ...commonIcons,
  ...textIcons,
  sibling: defineIcon('mm-sibling', `${node(3, 5)}${node(3, 15)}<path d="M14 17h6M17 14v6M9 7h5"/>`),
  child: defineIcon('mm-child', `${node(3, 5)}<path d="M6 9v7.500h5M14 16.500h6M17 13.500v6"/>`),
  insert: defineIcon('mm-insert', '<circle cx="12" cy="12" r="8.500"/><path d="M12 8v8M8 12h8"/>'),
  layout: defineIcon(
    'mm-layout',
    `${node(3, 10)}${node(15, 4)}${node(15, 16)}<path d="M9 12h3M15 6h-1a2 2 0 00-2 2v8a2 2 0 002 2h1"/>`,
  ),
  right: defineIcon(
    'mm-right',
    `${node(3, 10)}${node(15, 5)}${node(15, 15)}<path d="M9 12h3M15 7h-3v10h3"/>`,
  ),
  left: defineIcon('mm-left', `${node(15, 10)}${node(3, 5)}${node(3, 15)}<path d="M15 12h-3M9 7h3v10H9"/>`),
  both: defineIcon('mm-both', `${node(9, 10)}<path d="M9 12H3M15 12h6M3 7v10M21 7v10"/>`),
  organization: defineIcon(
    'mm-organization',
    `${node(9, 4)}${node(3, 16)}${node(15, 16)}<path d="M12 8v4M6 16v-4h12v4"/>`,
  ),
  dendriform: defineIcon(
    'mm-dendriform',
    `${node(3, 4)}${node(12, 10)}${node(12, 16)}<path d="M6 8v10h6M6 12h6"/>`,
  ),
  curve: defineIcon('mm-curve', '<path d="M4 18c8 0 8-12 16-12"/>'),
  rightAngle: defineIcon('mm-right-angle', '<path d="M4 18h8V6h8"/>'),
  fillet: defineIcon('mm-fillet', '<path d="M4 18h5a3 3 0 003-3V9a3 3 0 013-3h5"/>'),
  theme: defineIcon(
    'mm-theme',
    '<path d="M12 3.500a8.500 8.500 0 100 17c1.500 0 2-1 1.500-2.200-.600-1.500.300-2.800 2-2.800h2a3 3 0 003-3c0-5-3.800-9-8.500-9z"/><g fill="currentColor" stroke="none"><circle cx="8" cy="11" r="1.200"/><circle cx="11" cy="7.500" r="1.200"/><circle cx="15.500" cy="8.500" r="1.200"/></g>',
  ),
  smile: defineIcon(
    'mm-smile',
    '<circle cx="12" cy="12" r="8.500"/><path d="M8.500 14q3.500 3 7 0M9 9.500v.5M15 9.500v.5"/>',
  ),
  image: defineIcon(
    'mm-image',
    '<rect x="3.500" y="5" width="17" height="14" rx="2"/><path d="M4 16l4.500-4.500 4 4 3-3L20 16"/>',
  ),
  link: defineIcon(
    'mm-link',
    '<path d="M10 14l4-4M11 7l1.500-1.500a3.900 3.900 0 015.500 5.500L16.500 12.500M13 17l-1.500 1.500A3.900 3.900 0 016 13l1.500-1.500"/>',
  ),
  remark: defineIcon('mm-remark', '<path d="M4 5.500h16v11h-8L8 20v-3.500H4zM8 9.500h8M8 12.500h5"/>'),
  minus: defineIcon('mm-minus', '<path d="M5 12h14"/>'),
  fullscreen: defineIcon('mm-fullscreen', '<path d="M4 9V4h5M20 9V4h-5M4 15v5h5M20 15v5h-5"/>'),
  leaveFullscreen: defineIcon('mm-leave-fullscreen', '<path d="M9 4v5H4M15 4v5h5M9 20v-5H4M15 20v-5h5"/>'),
  outline: defineIcon('mm-outline', '<path d="M9 6h11M9 12h11M9 18h11M4.500 6h.1M4.500 12h.1M4.500 18h.1"/>'),
};
