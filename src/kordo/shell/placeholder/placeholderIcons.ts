import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { editorIcons } from '../../base/widgets/editorIcons';

/** The entries of an empty note. */
export const placeholderIcons = {
  templates: defineIcon(
    'ph-templates',
    '<rect x="4" y="4.500" width="16" height="15" rx="2"/><path d="M4 9h16M9.500 9v10.500"/>',
  ),
  smartTable: editorIcons.smartTable,
  bulletedList: editorIcons.bulletedList,
  numberedList: editorIcons.numberedList,
  checkbox: editorIcons.checkbox,
  todoList: editorIcons.todoList,
  image: editorIcons.image,
  files: editorIcons.attachment,
  audio: defineIcon(
    'ph-audio',
    '<rect x="9.500" y="4" width="5" height="10" rx="2.500"/><path d="M6 11.500a6 6 0 0012 0M12 17.500V20"/>',
  ),
  video: defineIcon(
    'ph-video',
    '<rect x="4" y="6" width="11" height="12" rx="2"/><path d="M15 11l5-3v8l-5-3z"/>',
  ),
  ai: editorIcons.ai,
  more: commonIcons.more,
  slides: defineIcon(
    'ph-slides',
    '<rect x="4" y="5" width="16" height="11" rx="1.500"/><path d="M12 16v3M8.500 19.500h7M8 12l2.500-2.500 2 1.500L16 8"/>',
  ),
};
