/*
 * Gathers the editor's icons into one object, built once when the module loads. The shared text
 * icons are spread in first, so an entry below with the same key would replace one of them. The
 * others are either taken from commonIcons, as search is, or registered with defineIcon from SVG
 * markup under an id that starts with 'tb-'. Drawings made of horizontal strokes get them from the
 * shared lines helper, often joined with a path of their own: indent and outdent have the same
 * strokes and differ only in the arrow.
 */
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { defineIcon, iconLines as lines } from '../../../common/ui/icons/iconSprite';
import { textIcons } from '../../../common/ui/icons/textIcons';

/**
 * Returns markup for an H with the level as a small digit to its right. The H has uprights at x =
 * 4 and x = 12, from y = 6 to y = 18, and a crossbar at y = 12. For level 2 the text element holds
 * '2', starting at x = 14.5 with its baseline at y = 18, level with the foot of the H. The digit
 * is filled with the current colour and has its stroke turned off, since an outline would thicken
 * such small type. The level goes into the markup as it is, so it must stay a plain number.
 */
const heading = (level: number) =>
  `<path d="M4 6v12M12 6v12M4 12h8"/><text x="14.500" y="18" font-size="9" fill="currentColor" stroke="none" font-family="sans-serif">${level}</text>`;

/** Drawings of the editor's blocks and tools, for every toolbar and menu. */
export const editorIcons = {
  ...textIcons,
  insert: defineIcon(
    'tb-insert',
    '<circle cx="12" cy="12" r="9" fill="currentColor" stroke="none"/><path d="M12 8v8M8 12h8" stroke="var(--main-bg-color)"/>',
  ),
  inlineCode: defineIcon('tb-inline-code', '<path d="M8.500 7L3.500 12l5 5M15.500 7l5 5-5 5"/>'),
  highlight: defineIcon(
    'tb-highlight',
    '<path d="M9 13l6.500-8.500 3.500 2.700L12.500 15.700 9.500 16.500z"/><path d="M9 13l-2 3.500h2.500"/>',
  ),
  heading1: defineIcon('tb-heading-1', heading(1)),
  heading2: defineIcon('tb-heading-2', heading(2)),
  heading3: defineIcon('tb-heading-3', heading(3)),
  text: defineIcon('tb-text', '<path d="M5 6h14M12 6v13"/>'),
  todoList: defineIcon(
    'tb-todo-list',
    `${lines([12, 20, 7], [12, 20, 17])}<rect x="4" y="4.500" width="5" height="5" rx="1"/><path d="M4 16.500l2 2 3.500-4"/>`,
  ),
  callout: defineIcon(
    'tb-callout',
    `<rect x="3.500" y="5" width="17" height="14" rx="2"/>${lines([7, 17, 10], [7, 14, 14])}`,
  ),
  quote: defineIcon(
    'tb-quote',
    `<path d="M5 5v14" stroke-width="2.500"/>${lines([9, 20, 7], [9, 20, 12], [9, 16, 17])}`,
  ),
  codeBlock: defineIcon(
    'tb-code-block',
    '<rect x="3.500" y="5" width="17" height="14" rx="2"/><path d="M9.500 9.500L7 12l2.500 2.500M14.500 9.500L17 12l-2.500 2.500"/>',
  ),
  indent: defineIcon(
    'tb-indent',
    `${lines([4, 20, 5], [11, 20, 12], [4, 20, 19])}<path d="M4 9.500L6.500 12 4 14.500"/>`,
  ),
  outdent: defineIcon(
    'tb-outdent',
    `${lines([4, 20, 5], [11, 20, 12], [4, 20, 19])}<path d="M6.500 9.500L4 12l2.500 2.500"/>`,
  ),
  lineHeight: defineIcon(
    'tb-line-height',
    `${lines([11, 20, 6], [11, 20, 12], [11, 20, 18])}<path d="M6 5v14M3.500 7.500L6 5l2.500 2.500M3.500 16.500L6 19l2.500-2.500"/>`,
  ),
  formatPainter: defineIcon(
    'tb-format-painter',
    '<rect x="4" y="4" width="13" height="5" rx="1"/><path d="M17 6.500h3V12h-8.500v3"/><rect x="10" y="15" width="3" height="5" rx="1"/>',
  ),
  removeFormat: defineIcon(
    'tb-remove-format',
    '<path d="M6 5h12M12 5l-2.500 11M6 16h6M15 15l5 5M20 15l-5 5"/>',
  ),
  table: defineIcon(
    'tb-table',
    '<rect x="4" y="5" width="16" height="14" rx="1.500"/><path d="M4 10h16M4 14.500h16M10 5v14"/>',
  ),
  smartTable: defineIcon(
    'tb-smart-table',
    '<rect x="4" y="5" width="16" height="14" rx="1.500"/><path d="M4 10h16M10 10v9"/><path d="M13 14.500l1.500 1.500 3-3"/>',
  ),
  attachment: defineIcon(
    'tb-attachment',
    '<path d="M19 11.500l-7 7a4.500 4.500 0 01-6.400-6.400l7.500-7.500a3 3 0 014.300 4.300l-7.200 7.200a1.500 1.500 0 01-2.200-2.200l6.500-6.500"/>',
  ),
  image: defineIcon(
    'tb-image',
    '<rect x="4" y="5" width="16" height="14" rx="2"/><circle cx="9" cy="10" r="1.500"/><path d="M4.500 17l4.500-3.500 3 2 3.500-4 4.500 4.500"/>',
  ),
  library: defineIcon(
    'tb-library',
    '<path d="M4 6.500h6l2 2h8V18a1 1 0 01-1 1H5a1 1 0 01-1-1z"/><path d="M12 11v5M9.500 13.500h5"/>',
  ),
  link: defineIcon(
    'tb-link',
    '<path d="M10 14a3.500 3.500 0 005 0l3.500-3.500a3.500 3.500 0 00-5-5L12 7M14 10a3.500 3.500 0 00-5 0l-3.500 3.500a3.500 3.500 0 005 5L12 17"/>',
  ),
  checkbox: defineIcon(
    'tb-checkbox',
    '<rect x="4.500" y="4.500" width="15" height="15" rx="2"/><path d="M8 12l3 3 5-6"/>',
  ),
  formula: defineIcon('tb-formula', '<path d="M17 8V5H7l6 7-6 7h10v-3"/>'),
  date: defineIcon(
    'tb-date',
    '<rect x="4" y="5.500" width="16" height="14" rx="2"/><path d="M4 10h16M8.500 3.500v4M15.500 3.500v4"/>',
  ),
  audio: defineIcon(
    'tb-audio',
    '<rect x="9" y="4" width="6" height="10" rx="3"/><path d="M6 11.500a6 6 0 0 0 12 0M12 17.500V20"/>',
  ),
  video: defineIcon(
    'tb-video',
    '<rect x="3.500" y="5.500" width="17" height="13" rx="2"/><path d="M10 9l5 3-5 3z"/>',
  ),
  map: defineIcon(
    'tb-map',
    '<path d="M12 20.500c4-4.500 6-7.500 6-10.500a6 6 0 00-12 0c0 3 2 6 6 10.500z"/><circle cx="12" cy="10" r="2"/>',
  ),
  search: commonIcons.search,
  rule: defineIcon('tb-rule', lines([4, 20, 12])),
  comment: defineIcon(
    'tb-comment',
    '<path d="M5 5h14a1 1 0 011 1v9a1 1 0 01-1 1h-7l-4.500 3.500V16H5a1 1 0 01-1-1V6a1 1 0 011-1z"/>',
  ),
} as const;
