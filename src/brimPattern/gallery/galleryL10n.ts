import { setPageLanguage } from '../../common/dom/setPageLanguage';
import { isSimplifiedChinese } from '../../common/text/isSimplifiedChinese';
import { Localizer } from '../../common/text/Localizer';
import { en } from './strings/en';
import { zh_CN } from './strings/zh_CN';

type Params = { readonly [name: string]: unknown };

const texts = new Localizer('brimPattern.l10n', { zh_CN, en });

export const galleryL10n = {
  /** Of the texts: English for every locale that has none of its own. */
  get locale(): string {
    return texts.activeLocale;
  },

  setLocale(locale: string): void {
    texts.setLocale(isSimplifiedChinese(locale) ? 'zh_CN' : 'en');
    // Fonts and the shapes of punctuation follow it.
    setPageLanguage(this.locale);
  },

  /** For a `COUNT` of one, the key may have a text of its own under ".one". */
  t(key: string, params?: Params): string {
    const single = `${key}.one`;
    const isSingle = String(params?.COUNT) === '1' && Object.hasOwn(texts.activeLocaleStrings, single);
    return texts.t(isSingle ? single : key, params);
  },
};

export const t = (key: string, params?: Params): string => galleryL10n.t(key, params);
