import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { defineIcon } from '../../../common/ui/icons/iconSprite';

const lines = (...rows: [from: number, to: number, y: number][]) =>
  `<path d="${rows.map(([from, to, y]) => `M${from} ${y}H${to}`).join('')}"/>`;

const heading = (level: number) =>
  `<path d="M4 6v12M12 6v12M4 12h8"/><text x="14.500" y="18" font-size="9" fill="currentColor" stroke="none" font-family="sans-serif">${level}</text>`;

/** Drawings of the editor's blocks and tools, for every toolbar and menu. */
export const editorIcons = {
  undo: defineIcon('tb-undo', '<path d="M8 5L4.500 8.500 8 12"/><path d="M5 8.500h9a5 5 0 010 10H9"/>'),
  redo: defineIcon('tb-redo', '<path d="M16 5l3.500 3.500L16 12"/><path d="M19 8.500h-9a5 5 0 000 10h5"/>'),
  insert: defineIcon(
    'tb-insert',
    '<circle cx="12" cy="12" r="9" fill="currentColor" stroke="none"/><path d="M12 8v8M8 12h8" stroke="var(--main-bg-color)"/>',
  ),
  ai: defineIcon(
    'tb-ai',
    '<path d="M11 4l1.700 4.800L17.500 10.500l-4.800 1.700L11 17l-1.700-4.800L4.500 10.500l4.800-1.700z"/><path d="M18 15v4M16 17h4"/>',
  ),
  bold: defineIcon(
    'tb-bold',
    '<path d="M7 5h6a3.500 3.500 0 010 7H7zM7 12h7a3.500 3.500 0 010 7H7z" stroke-width="2"/>',
  ),
  italic: defineIcon('tb-italic', '<path d="M10 5h7M7 19h7M14 5l-4 14"/>'),
  underline: defineIcon('tb-underline', '<path d="M7 4v7a5 5 0 0010 0V4M6 20h12"/>'),
  strikethrough: defineIcon(
    'tb-strikethrough',
    '<path d="M4 12h16M16.500 8A4 3 0 0012 5.500c-2.500 0-4.200 1.200-4.200 3 0 1 .5 2 1.700 2.800M7.500 15.500c.3 1.800 2 3 4.500 3s4.300-1.200 4.300-3.100"/>',
  ),
  inlineCode: defineIcon('tb-inline-code', '<path d="M8.500 7L3.500 12l5 5M15.500 7l5 5-5 5"/>'),
  textColor: defineIcon('tb-text-color', '<path d="M7 16L12 4l5 12M8.700 12h6.600"/>'),
  highlight: defineIcon(
    'tb-highlight',
    '<path d="M9 13l6.500-8.500 3.500 2.700L12.500 15.700 9.500 16.500z"/><path d="M9 13l-2 3.500h2.500"/>',
  ),
  heading1: defineIcon('tb-heading-1', heading(1)),
  heading2: defineIcon('tb-heading-2', heading(2)),
  heading3: defineIcon('tb-heading-3', heading(3)),
  text: defineIcon('tb-text', '<path d="M5 6h14M12 6v13"/>'),
  bulletedList: defineIcon(
    'tb-bulleted-list',
    `${lines([9, 20, 6], [9, 20, 12], [9, 20, 18])}<g fill="currentColor" stroke="none"><circle cx="5" cy="6" r="1.300"/><circle cx="5" cy="12" r="1.300"/><circle cx="5" cy="18" r="1.300"/></g>`,
  ),
  numberedList: defineIcon(
    'tb-numbered-list',
    `${lines([10, 20, 6], [10, 20, 12], [10, 20, 18])}<path d="M4 4.500l1.500-.8V8M4 11.200c.3-1.200 2.400-1 2.300.2-.1.900-2.300 2.200-2.300 2.900h2.500M4.200 16.500h2L5 18c2 0 1.600 2.600-1 2"/>`,
  ),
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
  left: defineIcon('tb-align-left', lines([4, 20, 6], [4, 14, 12], [4, 18, 18])),
  center: defineIcon('tb-align-center', lines([4, 20, 6], [7, 17, 12], [5, 19, 18])),
  right: defineIcon('tb-align-right', lines([4, 20, 6], [10, 20, 12], [6, 20, 18])),
  justify: defineIcon('tb-align-justify', lines([4, 20, 6], [4, 20, 12], [4, 20, 18])),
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
