type Table = { readonly [namespace: string]: { readonly [key: string]: string } };

const tables: { readonly [locale: string]: () => Promise<{ strings: Table }> } = {
  en: () => import('./en'),
  zh_CN: () => import('./zh_CN'),
};

/** The texts of an editor's interface, by key. Each editor of the page has one table. */
export class StringTable {
  private locale = '';
  private strings?: Table;

  getString(key: string): string {
    const [namespace] = key.split('.', 1);
    const texts = this.strings && Object.hasOwn(this.strings, namespace) && this.strings[namespace];
    return texts && Object.hasOwn(texts, key) ? texts[key] : '';
  }

  getLocale(): string {
    return this.locale;
  }

  async setLocale(locale: string): Promise<void> {
    this.locale = locale;
    await this.loadStrings(locale);
  }

  /** A locale without a table keeps the texts of the one before, or takes those of the nearest language. */
  async loadStrings(locale: string): Promise<void> {
    const known = { en: 'en', 'en-US': 'en', zh: 'zh_CN', zh_CN: 'zh_CN', 'zh-CN': 'zh_CN' }[locale];
    if (!known && this.strings) return;
    this.strings = (await tables[known ?? (locale.startsWith('zh') ? 'zh_CN' : 'en')]()).strings;
  }
}
