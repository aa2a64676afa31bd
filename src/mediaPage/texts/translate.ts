/*
 * Keeps the page's language in a module variable, first taken from the address, and looks texts up
 * in its tree.
 */
import { setPageLanguage } from '../../common/dom/setPageLanguage';
import { getLogger } from '../../common/log/loggers';
import { mediaTexts, type TextTree } from './mediaTexts';

export type MediaLanguage = keyof typeof mediaTexts;

/**
 * Guards the index into mediaTexts against whatever the address holds.
 */
export const isLanguage = (value: unknown): value is MediaLanguage => value === 'zh' || value === 'en';

const asked = new URLSearchParams(location.search).get('lang');
let language: MediaLanguage = isLanguage(asked) ? asked : 'zh';

/**
 * Texts already drawn stay as they are until their components render again.
 */
export function setLanguage(lang: MediaLanguage): void {
  language = lang;
  setPageLanguage(lang);
}

/** The text of a dotted key in the page's language; a key without one shows itself. */
export function translate(key: string, params: readonly unknown[] = []): string {
  let found: TextTree[string] | undefined = mediaTexts[language];
  for (const part of key.split('.')) {
    // Own names only: a part such as toString must not find an inherited method.
    const isGroup: boolean = typeof found === 'object' && Object.hasOwn(found, part);
    found = isGroup ? (found as TextTree)[part] : undefined;
    if (typeof found === 'function') found = found(...params);
  }
  if (typeof found === 'string') return found;
  getLogger('media').warn(`Translation key not found: ${key}`);
  return key;
}
