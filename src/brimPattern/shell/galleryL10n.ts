/*
 * Binds the Chinese and English texts to one shared Localizer and looks keys up through it.
 */
import { Localizer } from '../../common/text/Localizer';
import { en } from './strings/en';
import { zh_CN } from './strings/zh_CN';

export const galleryL10n = new Localizer('gallery.l10n', { zh_CN, en });

export const t = (key: string, params?: { readonly [name: string]: unknown }): string =>
  galleryL10n.t(key, params);
