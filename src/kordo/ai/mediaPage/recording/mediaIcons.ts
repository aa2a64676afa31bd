/*
 * Defines the pictures of the player's buttons when the module loads, each as SVG markup under its
 * own name; play and pause are filled with the current text colour.
 */
import { defineIcon } from '../../../../common/ui/icons/iconSprite';

export const mediaIcons = {
  play: defineIcon('media-play', '<path d="M8 5.500v13l11-6.500z" fill="currentColor"/>'),
  pause: defineIcon(
    'media-pause',
    '<g fill="currentColor" stroke="none"><rect x="7" y="5.500" width="3.500" height="13" rx="1"/><rect x="13.500" y="5.500" width="3.500" height="13" rx="1"/></g>',
  ),
  forward: defineIcon('media-forward', '<path d="M19 12a7 7 0 11-2.200-5.100M19 3.500v4h-4"/>'),
  backward: defineIcon('media-backward', '<path d="M5 12a7 7 0 102.200-5.100M5 3.500v4h4"/>'),
};
