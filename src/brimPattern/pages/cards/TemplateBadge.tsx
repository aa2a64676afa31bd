import { t } from '../../shell/galleryL10n';
import type { Badge } from '../../store/catalogue/catalogueTypes';
import classes from './cards.module.css';

/** A ribbon over the template's picture. */
export function TemplateBadge({ badge = 'BADGE_NO' }: { badge?: Badge }) {
  if (!['LATESR', 'HOT', 'FEATURED'].includes(badge)) return null;
  return (
    <span className={`${classes.badge} ${classes[badge]}`}>{t(`TemplateCard.operator.tag.${badge}`)}</span>
  );
}
