import { defineIcon, iconLines as lines } from './iconSprite';

/** Drawings for the formats of a text, wherever one is written. */
export const textIcons = {
  undo: defineIcon('tb-undo', '<path d="M8 5L4.500 8.500 8 12"/><path d="M5 8.500h9a5 5 0 010 10H9"/>'),
  redo: defineIcon('tb-redo', '<path d="M16 5l3.500 3.500L16 12"/><path d="M19 8.500h-9a5 5 0 000 10h5"/>'),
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
  textColor: defineIcon('tb-text-color', '<path d="M7 16L12 4l5 12M8.700 12h6.600"/>'),
  bulletedList: defineIcon(
    'tb-bulleted-list',
    `${lines([9, 20, 6], [9, 20, 12], [9, 20, 18])}<g fill="currentColor" stroke="none"><circle cx="5" cy="6" r="1.300"/><circle cx="5" cy="12" r="1.300"/><circle cx="5" cy="18" r="1.300"/></g>`,
  ),
  numberedList: defineIcon(
    'tb-numbered-list',
    `${lines([10, 20, 6], [10, 20, 12], [10, 20, 18])}<path d="M4 4.500l1.500-.8V8M4 11.200c.3-1.200 2.400-1 2.300.2-.1.900-2.300 2.200-2.300 2.900h2.500M4.200 16.500h2L5 18c2 0 1.600 2.600-1 2"/>`,
  ),
  left: defineIcon('tb-align-left', lines([4, 20, 6], [4, 14, 12], [4, 18, 18])),
  center: defineIcon('tb-align-center', lines([4, 20, 6], [7, 17, 12], [5, 19, 18])),
  right: defineIcon('tb-align-right', lines([4, 20, 6], [10, 20, 12], [6, 20, 18])),
  justify: defineIcon('tb-align-justify', lines([4, 20, 6], [4, 20, 12], [4, 20, 18])),
};
