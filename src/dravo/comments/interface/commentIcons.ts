/*
 * Defines the icons for comments once, when the module loads; the one for adding is the bubble
 * with a plus drawn into it.
 */
import { defineIcon } from '../../../common/ui/icons/iconSprite';

const bubble =
  '<path d="M6 4.500h12a2 2 0 012 2v8a2 2 0 01-2 2h-6l-4 3.500v-3.500H6a2 2 0 01-2-2v-8a2 2 0 012-2z"/>';

export const commentIcons = {
  bubble: defineIcon('comment-bubble', bubble),
  add: defineIcon('comment-add', `${bubble}<path d="M12 7.500v6M9 10.500h6"/>`),
  note: defineIcon(
    'comment-note',
    '<rect x="5.5" y="4" width="13" height="16" rx="2"/><path d="M9 9h6M9 12.500h6M9 16h3"/>',
  ),
};
