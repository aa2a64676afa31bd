import { Localizer } from '../../common/text/Localizer';
import { en } from './en';
import { zh_CN } from './zh_CN';

export const texts = new Localizer('graph.texts', { en, zh_CN });

/** The text table for a host's locale. */
export const mapLocale = (locale: string): 'en' | 'zh_CN' => (/en/i.test(locale) ? 'en' : 'zh_CN');
