/*
 * Simplified Chinese interface texts under the same keys as the English table; a key renamed there
 * must be renamed here.
 */
import type { Strings } from '../../../../common/text/Localizer';

export const zh_CN: Strings = {
  'placeholder-copy': '开始书写',
  'placeholder-copy-mobile': '点击此处开始书写',
  'Tap to Download': '点击下载',
  'Download failed': '下载失败',
  'deep find content': '内容匹配',
  Search: '查找',
  Replace: '替换',
  'Find text in note': '在笔记中查找文本',
  'Replace with': '替换为',
  'Match case': '区分大小写',
  'Replace All': '全部替换',
  Previous: '上一个',
  Next: '下一个',
  Close: '关闭',
};
