import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { t } from '../../shell/galleryL10n';
import { sendGalleryAnalytics } from '../../shell/hostBridge';
import type { SeriesRecord } from '../../store/catalogue/catalogueTypes';
import { openMoreTemplates } from '../controls/openPage';
import classes from './cards.module.css';
import { TemplateCard } from './TemplateCard';

const shownCards = 6;

/** The first templates of each subseries, the recommended one first. */
export function SubseriesSections({ series }: { series: SeriesRecord }) {
  const { seriesId, subseriesInfo = [], type } = series;
  const rank = ({ isRecommend, order }: { isRecommend?: boolean; order: number }) =>
    isRecommend ? Number.NEGATIVE_INFINITY : order;
  const openAll = (name: string, id: number) => {
    sendGalleryAnalytics('click_button_secondary_classification_more', `${seriesId}-${id}`);
    openMoreTemplates(name, seriesId, id);
  };
  return [...subseriesInfo]
    .sort((a, b) => rank(a) - rank(b) || 0)
    .filter(({ templates }) => templates.length > 0)
    .map(subseries => (
      <section key={subseries.seriesId} className={classes.section}>
        <header className={classes.sectionHeader}>
          <h2>{subseries.name}</h2>
          {subseries.templates.length > shownCards && (
            <button
              type="button"
              className={classes.more}
              onClick={() => openAll(subseries.name, subseries.seriesId)}
            >
              {t('TemplateCard.more')}
              <Icon icon={commonIcons.chevronRight} size={14} />
            </button>
          )}
        </header>
        <ul className={classes.row}>
          {subseries.templates.slice(0, shownCards).map(template => (
            <TemplateCard key={template.templateId} template={template} seriesType={type} />
          ))}
        </ul>
      </section>
    ));
}
