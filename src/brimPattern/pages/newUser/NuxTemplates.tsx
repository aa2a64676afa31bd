import { useEffect, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import form from '../../../common/ui/controls/form.module.css';
import { useGallery } from '../../shell/galleryContext';
import { t } from '../../shell/galleryL10n';
import { notifyHost, sendGalleryAnalytics } from '../../shell/hostBridge';
import type { TemplateRecord } from '../../store/catalogue/catalogueTypes';
import { listSuggestions, recommendTemplates } from '../../store/catalogue/recommendTemplates';
import cards from '../cards/cards.module.css';
import controls from '../controls/controls.module.css';
import { openPreview } from '../controls/openPage';
import { applyTemplate } from '../preview/applyTemplate';
import classes from './newUser.module.css';

const track = (step: string) => sendGalleryAnalytics('nux_templates', step, 'nux_journey');

/** Suggests templates for a first note. */
export function NuxTemplates() {
  const context = useGallery();
  const { store, config } = context;
  const [templates, setTemplates] = useState<TemplateRecord[]>([]);
  const [isLoading, setLoading] = useState(true);
  useEffect(() => track('show_nux_templates'), []);
  useEffect(() => {
    if (!store) return;
    const refresh = () => void listSuggestions(store).then(setTemplates);
    store.on('change', refresh);
    recommendTemplates(store)
      .catch(error => getLogger('template.nux').warn('no suggestions', errorText(error)))
      .finally(() => {
        refresh();
        setLoading(false);
      });
    return () => store.off('change', refresh);
  }, [store]);

  const tryOut = ({ templateId, templateType }: TemplateRecord) => {
    // Applying reports it too where the page was opened for the journey.
    if (!config?.templates?.nux) track('click_template_apply');
    const isSpace = templateType === 'NOTEBOOK' && !config?.user?.businessID;
    applyTemplate(context, templateId, isSpace ? 'SPACE' : templateType);
  };
  const isEmpty = templates.length === 0;
  return (
    <main className={classes.page}>
      <button
        type="button"
        className={`${form.button} ${classes.skip}`}
        onClick={() => {
          notifyHost('closeTemplate');
          track('click_jump_btn');
        }}
      >
        {t('Nux.skip')}
      </button>
      <h1>{t('Nux.title')}</h1>
      <p>{t('Nux.hint')}</p>
      {isEmpty && (
        <div className={controls.message}>
          {isLoading ? (
            <span className={controls.spinner} />
          ) : (
            t(navigator.onLine ? 'Template.failed' : 'NoSearchResult.offLine')
          )}
        </div>
      )}
      <ul className={cards.grid}>
        {templates.map(template => (
          <li key={template.templateId} className={cards.card}>
            <button
              type="button"
              className={cards.open}
              onClick={() => {
                track('show_template_preview');
                openPreview(template);
              }}
            >
              {template.previewImage ? (
                <img className={cards.thumbnail} src={template.previewImage} alt="" />
              ) : (
                <span className={`${cards.thumbnail} ${cards.placeholder}`} />
              )}
              <span className={cards.title}>{template.title}</span>
            </button>
            <button
              type="button"
              className={`${form.button} ${form.primary} ${classes.try}`}
              onClick={() => tryOut(template)}
            >
              {t('Nux.try')}
            </button>
          </li>
        ))}
      </ul>
    </main>
  );
}
