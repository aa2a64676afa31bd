/*
 * Defines the icons that the AI dialog shows on its buttons.
 */
import { defineIcon } from '../../../common/ui/icons/iconSprite';

const thumb =
  '<path d="M8 10.500V20H4v-9.500zM8 11l4-7c1.800 0 2.600 1.200 2.200 3L13.700 9.500H19a1.500 1.500 0 011.500 1.800l-1.400 7.200A2 2 0 0117.200 20H8"/>';

/**
 * Downvote is the same thumb upside down: y becomes 24 - y, so its top at 4 lands at 20.
 */
export const aiIcons = {
  upvote: defineIcon('mm-upvote', thumb),
  downvote: defineIcon('mm-downvote', `<g transform="matrix(1 0 0 -1 0 24)">${thumb}</g>`),
  report: defineIcon('mm-report', '<circle cx="12" cy="12" r="10"/><path d="M12 7v6.500M12 16.800v.2"/>'),
  send: defineIcon('mm-send', '<path d="M5 12h14M13 6l6 6-6 6" stroke-width="2"/>'),
};
