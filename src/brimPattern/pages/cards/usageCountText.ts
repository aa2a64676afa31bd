import { galleryL10n, t } from '../../shell/galleryL10n';

/** How many have used a template; large numbers are rounded. */
export function usageCountText(count = 0): string {
  const isChinese = galleryL10n.activeLocale.startsWith('zh');
  const shown = isChinese
    ? count > 9999
      ? `${Math.floor(count / 1000) / 10}万`
      : String(count)
    : new Intl.NumberFormat('en', { notation: 'compact' }).format(count);
  return t('TemplateCard.used', { COUNT: shown });
}
