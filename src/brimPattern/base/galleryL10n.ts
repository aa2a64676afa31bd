import { en } from './strings/en';
import { zh_CN } from './strings/zh_CN';

type Params = { readonly [name: string]: unknown };

const tables: Record<'en' | 'zh_CN', Record<string, string>> = { en, zh_CN };

export const galleryL10n = {
  /** Of the texts: English for every locale that has none of its own. */
  locale: 'zh_CN' as keyof typeof tables,

  setLocale(locale: string): void {
    this.locale = /^zh(?:[_-]CN)?$/.test(locale) ? 'zh_CN' : 'en';
    // Fonts and the shapes of punctuation follow it.
    document.documentElement.lang = this.locale.replace('_', '-');
  },

  /** For a `COUNT` of one, the key may have a text of its own under ".one". */
  t(key: string, params: Params = {}): string {
    const table = tables[this.locale];
    const found = [String(params.COUNT) === '1' ? `${key}.one` : key, key].find(name =>
      Object.hasOwn(table, name),
    );
    if (found === undefined) return key;
    return table[found].replace(/\{(\w+)\}/g, (_, name) => String(params[name] ?? ''));
  },
};

export const t = (key: string, params?: Params): string => galleryL10n.t(key, params);
