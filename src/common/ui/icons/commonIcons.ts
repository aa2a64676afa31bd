import { defineIcon } from './iconSprite';

/** Drawings that several programs show. */
export const commonIcons = {
  close: defineIcon('icon-close', '<path d="M6 6l12 12M18 6L6 18"/>'),
  check: defineIcon('icon-check', '<path d="M5 12.5l4.5 4.5L19 7.5"/>'),
  plus: defineIcon('icon-plus', '<path d="M12 5v14M5 12h14"/>'),
  chevronLeft: defineIcon('icon-chevron-left', '<path d="M14.5 6l-6 6 6 6"/>'),
  chevronRight: defineIcon('icon-chevron-right', '<path d="M9.5 6l6 6-6 6"/>'),
  chevronDown: defineIcon('icon-chevron-down', '<path d="M6 9.5l6 6 6-6"/>'),
  chevronUp: defineIcon('icon-chevron-up', '<path d="M6 14.5l6-6 6 6"/>'),
  more: defineIcon(
    'icon-more',
    '<g fill="currentColor" stroke="none"><circle cx="6" cy="12" r="1.5"/><circle cx="12" cy="12" r="1.5"/><circle cx="18" cy="12" r="1.5"/></g>',
  ),
  pencil: defineIcon(
    'icon-pencil',
    '<path d="M4.5 19.5l1-4L16 5a2.1 2.1 0 013 3L8.5 18.500z"/><path d="M14 7l3 3"/>',
  ),
  search: defineIcon('icon-search', '<circle cx="10.5" cy="10.5" r="5.5"/><path d="M15 15l4.5 4.5"/>'),
  copy: defineIcon(
    'icon-copy',
    '<rect x="8.5" y="8.5" width="11" height="11" rx="2"/><path d="M15.5 8.500v-2a2 2 0 00-2-2h-7a2 2 0 00-2 2v7a2 2 0 002 2h2"/>',
  ),
  trash: defineIcon(
    'icon-trash',
    '<path d="M5 7h14M10 7V4.500h4V7M7 7l.8 12a1 1 0 001 1h6.400a1 1 0 001-1L17 7M10.5 11v5M13.5 11v5"/>',
  ),
  fullScreen: defineIcon(
    'icon-full-screen',
    '<path d="M14 4.500h5.5V10M10 19.500H4.500V14M19.500 4.500L13 11M4.500 19.500L11 13"/>',
  ),
  drag: defineIcon(
    'icon-drag',
    '<g fill="currentColor" stroke="none"><circle cx="9.5" cy="6" r="1.4"/><circle cx="14.5" cy="6" r="1.4"/><circle cx="9.5" cy="12" r="1.4"/><circle cx="14.5" cy="12" r="1.4"/><circle cx="9.5" cy="18" r="1.4"/><circle cx="14.5" cy="18" r="1.4"/></g>',
  ),
};
