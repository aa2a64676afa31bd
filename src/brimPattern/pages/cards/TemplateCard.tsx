import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { useGallery } from '../../shell/galleryContext';
import { SeriesKind, type TemplateRecord } from '../../store/catalogue/catalogueTypes';
import { ClientType } from '../../store/service/TemplateServiceClient';
import { openPreview } from '../controls/openPage';
import classes from './cards.module.css';
import { TemplateBadge } from './TemplateBadge';
import { Thumbnail } from './Thumbnail';
import { usageCountText } from './usageCountText';

interface TemplateCardProps {
  template: TemplateRecord;
  /** A kind of `SeriesKind`. */
  seriesType?: number;
}

export function TemplateCard({ template, seriesType }: TemplateCardProps) {
  const { store, config } = useGallery();
  const { title, badge, usageCount, templateId } = template;
  const onClick = () => {
    openPreview(template);
    if (config?.env?.client !== 'android' || config.user?.businessID) return;
    store?.networkClient
      .incrementTemplateUsageCount([templateId], ClientType.ANDROID)
      .catch(error => getLogger('template.cards').debug('use not counted', errorText(error)));
  };
  return (
    <li className={classes.card}>
      <button type="button" className={classes.open} onClick={onClick}>
        <Thumbnail url={template.thumbnailUrl} />
        {seriesType !== SeriesKind.searchResult && <TemplateBadge badge={badge} />}
        <span className={classes.title}>{title}</span>
        <span className={classes.usage}>{usageCountText(usageCount)}</span>
      </button>
    </li>
  );
}
