/*
 * Finds the text for a key and fills in its parameters. `setLocale` chooses the table that later
 * calls of `t` read first; behind it stand the table of the fallback locale and, last, the key
 * itself. Gaps are logged rather than thrown, so a missing translation doesn't stop the caller.
 */
import { getLogger, type Logger } from '../log/loggers';
import { escapeMarkup } from './escapeMarkup';

/** From key to text. */
export type Strings = { readonly [key: string]: string };

const fallbackLocale = 'zh_CN';
const aliases: Strings = { zh: fallbackLocale };
const noStrings: Strings = {};

const isText = (value: unknown): value is string => typeof value === 'string';
/**
 * Own keys only: a key such as `constructor` would otherwise find what every object inherits.
 */
const lookUp = <Value>(table: { readonly [key: string]: Value }, key: string): Value | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

/** Looks the texts of an interface up by key, in the locale that the host asked for. */
export class Localizer {
  readonly log: Logger;
  activeLocale = fallbackLocale;
  activeLocaleStrings = noStrings;
  readonly fallbackLocaleStrings: Strings;

  /**
   * The logger has to be there before `setLocale` runs, which logs when `translations` has nothing
   * for the fallback.
   */
  constructor(
    loggerName: string,
    readonly translations: { readonly [locale: string]: Strings } = {},
  ) {
    this.log = getLogger(loggerName);
    this.fallbackLocaleStrings = lookUp(translations, fallbackLocale) ?? noStrings;
    this.setLocale(fallbackLocale);
  }

  /**
   * Anything but a string leaves the current locale as it was.
   */
  setLocale(locale: string): void {
    if (!isText(locale)) {
      this.log.warn(`invalid locale type ${typeof locale}`);
      return;
    }
    const asked = lookUp(aliases, locale) ?? locale;
    const id = asked.replaceAll('-', '_');
    const language = id.split('_', 1)[0];
    // The full name goes before the bare language: `en-US` tries `en_US`, then `en`. Aliases apply
    // only to the name as it was asked for, not to the language cut from it.
    let found = [id, language].find(candidate => this.stringsOf(candidate));
    if (!found) {
      this.log.warn(`no strings available for locale ${asked}, falling back to ${fallbackLocale}`);
      found = fallbackLocale;
    }
    this.activeLocale = found;
    this.activeLocaleStrings = this.stringsOf(found) ?? noStrings;
    if (this.activeLocaleStrings === noStrings) this.log.error('no strings available. no usable fallback.');
  }

  /**
   * The text for `key`, with each `{name}` replaced by the parameter of that name. A text that holds
   * markup is shown as markup, so the parameters are escaped there.
   */
  t(key: string, params?: { readonly [name: string]: unknown }): string {
    if (!isText(key)) {
      this.log.error('lookup key must be a string');
      return '';
    }
    const text = this.textOf(key);
    if (!params) return text;
    // The replacement is a function so that `$&` and the like in a value stay literal.
    const written = /<\w/.test(text) ? (value: unknown) => escapeMarkup(String(value)) : String;
    return Object.entries(params).reduce(
      (filled, [name, value]) => filled.replaceAll(`{${name}}`, () => written(value)),
      text,
    );
  }

  /**
   * A table without entries counts as missing, so the search goes on.
   */
  private stringsOf(locale: string): Strings | undefined {
    const strings = lookUp(this.translations, locale);
    return strings && Object.keys(strings).length > 0 ? strings : undefined;
  }

  /**
   * An empty text counts as missing too.
   */
  private textOf(key: string): string {
    const active = lookUp(this.activeLocaleStrings, key);
    if (isText(active) && active) return active;
    this.log.warn(`no locale string found for key ${key}, using fallback strings`);
    const fallback = lookUp(this.fallbackLocaleStrings, key);
    if (isText(fallback) && fallback) return fallback;
    this.log.warn(`no fallback string found for key ${key}, using lookup key as string`);
    return key;
  }
}
