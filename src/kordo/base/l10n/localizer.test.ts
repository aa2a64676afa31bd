/*
 * Checks how the shared localizer picks a locale, falls back for missing texts and fills in
 * parameters. The log is silenced by spies, and the warnings are counted through one of them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { kordoL10n } from './localizer';
import { en } from './strings/en';
import { zh_CN } from './strings/zh_CN';

let warn: ReturnType<typeof vi.spyOn>;
beforeEach(() => {
  warn = vi.spyOn(kordoL10n.log, 'warn').mockImplementation(() => {});
  vi.spyOn(kordoL10n.log, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  // The localizer is one object for all tests, so a locale left set would leak into the next.
  kordoL10n.setLocale('zh_CN');
});

// The columns are the locale asked for, the one then active, and the number of warnings. Matching
// minds case, and `constructor` must not be found as an inherited property.
test.each([
  ['en', 'en', 0],
  ['en-US', 'en', 0],
  ['zh', 'zh_CN', 0],
  ['zh-TW', 'zh_TW', 0],
  ['zh-HK', 'zh_CN', 1],
  ['zh-tw', 'zh_CN', 1],
  ['', 'zh_CN', 1],
  ['constructor', 'zh_CN', 1],
])('the locale %j shows the texts of %s', (asked, active, warnings) => {
  kordoL10n.setLocale(asked);
  expect(kordoL10n.activeLocale).toBe(active);
  expect(warn).toHaveBeenCalledTimes(warnings);
});

test('a text that the locale lacks comes from the fallback, then from the key', () => {
  kordoL10n.setLocale('zh_TW');
  expect([kordoL10n.t('Title'), kordoL10n.t('Copy Table')]).toEqual(['標題', '复制表格']);
  expect(kordoL10n.t('toString')).toBe('toString');
  expect(kordoL10n.t(undefined as unknown as string)).toBe('');
  // A value that is no string is refused with a warning, and the locale set before stays.
  kordoL10n.setLocale(5 as unknown as string);
  expect(warn).toHaveBeenLastCalledWith('invalid locale type number');
  expect(kordoL10n.activeLocale).toBe('zh_TW');
});

test('every Chinese text has an English one', () => {
  expect(Object.keys(zh_CN).filter(key => !en[key])).toEqual([]);
});

test('parameters go in literally, and as text where the text is markup', () => {
  kordoL10n.setLocale('en');
  // `$&` would be expanded if the value served as a replacement pattern, and the tag would become
  // an element if it went in unescaped.
  const HINT = `<img src=x onerror="alert('$&')">`;
  expect(kordoL10n.t('crypto-hint-plain', { HINT })).toBe(`Hint: ${HINT}`);
  const shown = document.createElement('p');
  shown.innerHTML = kordoL10n.t('crypto-hint', { HINT });
  expect(shown.textContent).toBe(`Hint: ${HINT}`);
  expect(shown.children).toHaveLength(1);
  expect(kordoL10n.t('date value', { year: 2024, date: 5, month: 'Jan' })).toBe('Jan 5,2024');
});
