/*
 * Defines the gallery's icons once, as the module loads, under names that begin with
 * `icon-gallery-`. Components take a symbol from the `icons` table and draw it through
 * `SpriteIcon`.
 */
import { defineIcon } from '../../common/ui/icons/iconSprite';

const icon = (name: string, drawing: string, viewBox?: string) =>
  defineIcon(`icon-gallery-${name}`, drawing, viewBox);

/**
 * The operator card looks up `note` and `notebook` by its kind of count, so those keys must match
 * its kinds. `arrow` alone has its own box, 8 by 16, and is drawn at that size there.
 */
export const icons = {
  back: icon('back', '<path d="M15 5l-7 7 7 7"/>'),
  sync: icon(
    'sync',
    '<path d="M5 11a7 7 0 0112.3-3.6L19 9.500M19 5v4.500h-4.500M19 13a7 7 0 01-12.3 3.600L5 14.500M5 19v-4.500h4.5"/>',
  ),
  clear: icon(
    'clear',
    '<circle cx="12" cy="12" r="9" fill="currentColor" stroke="none"/><path d="M9 9l6 6M15 9l-6 6" style="stroke:var(--main-bg-color)"/>',
  ),
  note: icon('note', '<path d="M6 4h8l4 4v12H6zM14 4v4h4M9 12.500h6M9 16h4"/>'),
  notebook: icon(
    'notebook',
    '<rect x="5.5" y="4" width="13" height="16" rx="1.5"/><path d="M9 4v16M12 8.500h3.5"/>',
  ),
  space: icon('space', '<path d="M12 4l8 4-8 4-8-4zM4 12l8 4 8-4M4 16l8 4 8-4"/>'),
  share: icon('share', '<path d="M12 15V4M8.5 7.500L12 4l3.5 3.500M8 11H5.500v9h13v-9H16"/>'),
  arrow: icon('arrow', '<path d="M2 4l4 4-4 4"/>', '0 0 8 16'),
  warning: icon('warning', '<path d="M12 4l9 15.500H3zM12 10v4.500M12 17v.2"/>'),
  moreUpright: icon('more-upright', '<path d="M12 6v.01M12 12v.01M12 18v.01" stroke-width="3"/>'),
};
