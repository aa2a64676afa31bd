/**
 * Holds the formula page's wording and picks it by locale: none, "zh" or "zh_TW" gives Chinese,
 * "fr" English.
 */
const texts = {
  zh_CN: {
    parseError: '语法错误，请检查',
    inputTex: '输入TeX公式',
    preview: '预览',
    previewPlaceholder: '公式预览',
  },
  en: {
    parseError: 'Parse Error',
    inputTex: 'enter TeX',
    preview: 'Preview',
    previewPlaceholder: 'Formula preview',
  },
} as const;

/**
 * Takes the keys from `en`; a set that lacks one can't be returned by `textsFor`.
 */
export type PreviewTexts = { readonly [key in keyof (typeof texts)['en']]: string };

/** The page speaks Chinese, and English to everybody who doesn't. */
export const textsFor = (locale?: string | null): PreviewTexts =>
  !locale || locale === 'zh' || locale.startsWith('zh_') ? texts.zh_CN : texts.en;
