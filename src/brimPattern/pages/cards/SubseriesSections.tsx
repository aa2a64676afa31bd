/*
 * Draws a section for each subseries that has templates, with a heading, a button to the full list
 * and a row of the first cards. The button reports the press and then opens the page of that
 * subseries, found by the main series and its own id. `seriesType` is only passed on to the cards,
 * which decide by it whether to show a badge.
 */
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { t } from '../../gallery/galleryL10n';
import { sendGalleryAnalytics } from '../../gallery/hostBridge';
import { SpriteIcon } from '../../looks/SpriteIcon';
import { inOrder, type Subseries } from '../../store/catalogue/catalogueTypes';
import { classNames } from '../controls/classNames';
import { afterTaps, openMoreTemplates } from '../controls/openPage';
import classes from './cards.module.css';
import { TemplateCard } from './TemplateCard';

interface SubseriesSectionsProps {
  series?: readonly Subseries[];
  mainSeriesId: number;
  seriesType?: number;
}

/**
 * The limit of the row and the test for the button's class: with 6 templates the button gets
 * `allShown`, with 7 it doesn't.
 */
const shownCards = 6;

/** The first templates of each subseries, and the way to all of them. */
export function SubseriesSections({ series, mainSeriesId, seriesType }: SubseriesSectionsProps) {
  const openAll = ({ name, seriesId }: Subseries) => {
    sendGalleryAnalytics('click_button_secondary_classification_more', `${mainSeriesId}-${seriesId}`);
    openMoreTemplates(name, mainSeriesId, seriesId);
  };
  // Empty subseries are dropped before drawing, so no heading stands over an empty row.
  return inOrder(series)
    .filter(({ templates }) => templates.length > 0)
    .map(subseries => (
      <section key={subseries.seriesId} className={classes.section}>
        <header className={classes.sectionHeader}>
          <h2>{subseries.name}</h2>
          <button
            type="button"
            className={classNames(classes.more, subseries.templates.length <= shownCards && classes.allShown)}
            onClick={() => afterTaps(() => openAll(subseries))}
          >
            {t('TemplateCard.more')}
            <SpriteIcon svg={commonIcons.chevronRight} size={20} />
          </button>
        </header>
        <ul className={classes.row}>
          {subseries.templates.slice(0, shownCards).map(template => (
            <TemplateCard key={template.templateId} template={template} seriesType={seriesType} />
          ))}
        </ul>
      </section>
    ));
}
