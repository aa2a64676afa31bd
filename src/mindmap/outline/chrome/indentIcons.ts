/*
 * Draws the two indent icons over the same text lines; only the direction of the filled triangle
 * tells them apart.
 */
import { defineIcon } from '../../../common/ui/icons/iconSprite';

const lines = '<path d="M4 5h16M11 10h9M11 14h9M4 19h16"/>';
export const indentIcons = {
  increase: defineIcon(
    'outline-increase',
    `${lines}<path d="M4 9.500l3.500 2.500L4 14.500z" fill="currentColor"/>`,
  ),
  decrease: defineIcon(
    'outline-decrease',
    `${lines}<path d="M7.500 9.500L4 12l3.500 2.500z" fill="currentColor"/>`,
  ),
};
