/*
 * Holds short labels in two languages and picks one by locale: "zh-CN" starts with "zh" and gets
 * Chinese, while "fr" falls back to English.
 */
import { i18n } from '../i18n';

const texts = {
  en: {
    undo: 'Undo',
    redo: 'Redo',
    increase: 'Indent',
    decrease: 'Outdent',
    link: 'Edit the link',
    delete: 'Delete',
    mindmap: 'Mind map',
    outline: 'Outline',
    more: 'More',
  },
  zh: {
    undo: '撤销',
    redo: '重做',
    increase: '增加缩进',
    decrease: '减少缩进',
    link: '编辑链接',
    delete: '删除',
    mindmap: '思维导图',
    outline: '大纲',
    more: '更多',
  },
};

export const textOf = (name: keyof typeof texts.en): string =>
  texts[i18n.getLocale().startsWith('zh') ? 'zh' : 'en'][name];
