/*
 * Defines the icons that only the outline adds to the common ones, each under its own name in the
 * sprite.
 */
import { defineIcon } from '../../../common/ui/icons/iconSprite';

export const outlineIcons = {
  del_img: defineIcon('outline-delete-image', '<path d="M7.500 7.500l9 9M16.500 7.500l-9 9"/>'),
  resize_img: defineIcon('outline-resize-image', '<path d="M16.500 7.500v9h-9"/>'),
  note_link: defineIcon('outline-note', '<path d="M5 4h14v11l-5 5H5zM19 15h-5v5M8.500 8.500h7M8.500 12h4"/>'),
};
