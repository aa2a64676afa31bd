import { defineIcon } from '../../../common/ui/icons/iconSprite';

export const outlineIcons = {
  del_img: defineIcon('outline-delete-image', '<path d="M7.500 7.500l9 9M16.500 7.500l-9 9"/>'),
  resize_img: defineIcon('outline-resize-image', '<path d="M16.500 7.500v9h-9"/>'),
  note_link: defineIcon('outline-note', '<path d="M5 4h14v11l-5 5H5zM19 15h-5v5M8.500 8.500h7M8.500 12h4"/>'),
  edit_link: defineIcon('outline-edit-link', '<path d="M19 12v7H5V5h7M10.500 13.500l9-9"/>'),
  del_link: defineIcon(
    'outline-unlink',
    '<path d="M11.500 6.500l1-1a3.900 3.900 0 015.500 5.500l-1 1M12.500 17.500l-1 1A3.900 3.900 0 016 13l1-1M8 4.500V7M4.500 8H7M16 19.500V17M19.500 16H17"/>',
  ),
};
