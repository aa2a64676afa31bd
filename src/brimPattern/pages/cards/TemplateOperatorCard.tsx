import form from '../../../common/ui/controls/form.module.css';
import { isTablet } from '../../shell/deviceKind';
import { useGallery } from '../../shell/galleryContext';
import { t } from '../../shell/galleryL10n';
import { sendGalleryAnalytics } from '../../shell/hostBridge';
import { countTemplateNotes, type TemplateRecord } from '../../store/catalogue/catalogueTypes';
import { openPreview } from '../controls/openPage';
import { applyTemplate } from '../preview/applyTemplate';
import { applyLabels, applyTypes } from '../preview/applyTypes';
import classes from './series.module.css';
import { TemplateBadge } from './TemplateBadge';
import { Thumbnail } from './Thumbnail';

/** A card that says what is in the template, and applies it on the spot. */
export function TemplateOperatorCard({ template }: { template: TemplateRecord }) {
  const context = useGallery();
  const { templateId, title, description, templateType, construction } = template;
  const [notes, notebooks] = countTemplateNotes(construction);
  const counts = [
    notebooks > 0 && t('TemplatePreview.sidebar.title.notebook', { COUNT: notebooks }),
    notes > 1 && t('TemplatePreview.sidebar.title.note', { COUNT: notes }),
  ].filter(Boolean);
  const types = applyTypes(templateType, Boolean(context.config?.user?.businessID));
  return (
    <li className={classes.card}>
      <div className={classes.picture}>
        <Thumbnail url={template.thumbnailUrl} />
        <TemplateBadge badge={template.badge} />
      </div>
      <div className={classes.about}>
        <h3>{title}</h3>
        {description && <p>{description}</p>}
        {counts.length > 0 && <p>{counts.join(' · ')}</p>}
        <div className={classes.actions}>
          <button type="button" className={form.button} onClick={() => openPreview(template)}>
            {t('TemplateCard.operator.applyBar.preview')}
          </button>
          {types.map((type, i) => (
            <button
              key={type}
              type="button"
              className={`${form.button} ${i === types.length - 1 ? form.primary : ''}`}
              onClick={() => {
                if (isTablet) sendGalleryAnalytics('click_button_apply', String(templateId));
                applyTemplate(context, templateId, type);
              }}
            >
              {t(applyLabels[type])}
            </button>
          ))}
        </div>
      </div>
    </li>
  );
}
