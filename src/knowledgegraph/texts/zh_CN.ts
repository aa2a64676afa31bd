/*
 * The Chinese texts of the graph pages. The type ties the keys to the English table, so a missing
 * or extra key fails to compile. `mapLocale` picks this table for a locale without "en" in it, the
 * empty one before setup included.
 */
import type { en } from './en';

export const zh_CN: Record<keyof typeof en, string> = {
  'Common.errorBoundary.desc.part1': '图谱绘制失败。',
  'Common.errorBoundary.desc.part2': '你的笔记没有受到影响。',
  'Common.errorBoundary.retry': '重试',
  'Common.noData.desc.part1': '还没有相互关联的笔记。',
  'Common.noData.desc.part2': '为笔记添加链接，它们就会连成图谱。',
  'Common.noData.btn': '了解如何使用',
  'Common.empty.desc.part1': '没有符合条件的笔记。',
  'Common.empty.desc.part2': '换个关键词，或显示更多类型的链接。',
  'Common.empty.btn': '了解更多',
  'Common.loading': '正在整理笔记',
  'Common.loading.hugeMsg': '笔记较多，马上就好…',
  'Common.zoomSlider.zoomin': '放大',
  'Common.zoomSlider.zoomout': '缩小',
  'Simple.main.noData.desc': '还没有其他笔记与这篇笔记关联。',
  'Simple.main.noData.btn': '如何关联笔记',
};
