import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { defineIcon } from '../../../common/ui/icons/iconSprite';

/** What the blocks of resources show beside their file's type. */
export const resourceIcons = {
  ai: defineIcon(
    'media-ai',
    '<path d="M11 4l1.8 5.2L18 11l-5.2 1.8L11 18l-1.8-5.2L4 11l5.2-1.8zM18.5 15.500l.8 2.2 2.2.8-2.2.8-.8 2.2-.8-2.2-2.2-.8 2.2-.8z"/>',
  ),
  warning: defineIcon('media-warning', '<path d="M12 4.500l8.5 15h-17zM12 10v4.500M12 17v.5"/>'),
  annotate: defineIcon('media-annotate', '<path d="M5 19l1-4L16 5l3 3L9 18zM14 7l3 3M13 19.500h6.5"/>'),
  ocr: defineIcon(
    'media-ocr',
    '<path d="M4 8V5a1 1 0 011-1h3M16 4h3a1 1 0 011 1v3M20 16v3a1 1 0 01-1 1h-3M8 20H5a1 1 0 01-1-1v-3M8 9h8M12 9v7"/>',
  ),
  fullSize: commonIcons.fullScreen,
  image: defineIcon(
    'media-image',
    '<rect x="4" y="5" width="16" height="14" rx="1.5"/><circle cx="9" cy="10" r="1.5"/><path d="M5 17l4.5-4 3 2.500 3-3.500 4 5"/>',
  ),
};
