/*
 * Draws a template as a card with its picture, badge, title and number of uses. A press opens the
 * preview and, for some clients, also tells the service that the template was used. Search results
 * show no badge.
 */
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { isAndroidClient, useGallery } from '../../gallery/galleryContext';
import { SeriesKind, type TemplateRecord } from '../../store/catalogue/catalogueTypes';
import { ClientType } from '../../store/service/TemplateServiceClient';
import { classNames } from '../controls/classNames';
import { afterTaps, openPreview } from '../controls/openPage';
import classes from './cards.module.css';
import { TemplateBadge } from './TemplateBadge';
import { Thumbnail } from './Thumbnail';
import { usageCountText } from './usageCountText';

interface TemplateCardProps {
  template: TemplateRecord;
  /** A kind of `SeriesKind`. */
  seriesType?: number;
  size?: 'large';
}

const log = getLogger('template.cards');

export function TemplateCard({ template, seriesType, size }: TemplateCardProps) {
  const { store, config } = useGallery();
  const { title, badge, usageCount, templateId, thumbnailUrl } = template;
  const open = () => {
    openPreview(template);
    // The preview is already asked for by now, so counting can't hold it up. Uses are counted only
    // for the Android client, and not for a user with a `businessID`.
    if (!isAndroidClient(config) || config?.user?.businessID) return;
    // Without a store the whole chain is skipped, `then` included. A failed count is only logged,
    // because the user has nothing to do about it.
    store?.networkClient.incrementTemplateUsageCount([templateId], ClientType.ANDROID).then(
      () => log.debug('[TEMPLATE USAGE COUNT ADD SUCCESS]'),
      error => log.debug('use not counted', errorText(error)),
    );
  };
  return (
    <li className={classNames(classes.card, size && classes.large)}>
      <button type="button" className={classes.open} onClick={() => afterTaps(open)}>
        <Thumbnail url={thumbnailUrl} templateId={templateId} />
        {seriesType !== SeriesKind.searchResult && <TemplateBadge badge={badge} />}
        <span className={classes.title}>{title}</span>
        <span className={classes.usage}>{usageCountText(usageCount)}</span>
      </button>
    </li>
  );
}
