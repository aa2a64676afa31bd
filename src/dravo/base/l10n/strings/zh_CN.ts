import type { Strings } from '../../../../common/text/Localizer';

export const zh_CN: Strings = {
  'placeholder-copy': '开始书写',
  'placeholder-copy-mobile': '点击此处开始书写',
  'Tap to Download': '点击下载',
  'Download failed': '下载失败',
  'deep find content': '内容匹配',
};
