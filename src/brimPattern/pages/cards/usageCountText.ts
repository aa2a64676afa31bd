import { galleryL10n, t } from '../../gallery/galleryL10n';

const compact = new Intl.NumberFormat('en', { notation: 'compact' });
const inChinese = (count: number) => (count > 9999 ? `${Number((count / 10_000).toFixed(1))}万` : count);

/** How many have used a template; large numbers are rounded. */
export const usageCountText = (count = 0): string =>
  t('TemplateCard.used', { COUNT: galleryL10n.locale === 'en' ? compact.format(count) : inChinese(count) });
