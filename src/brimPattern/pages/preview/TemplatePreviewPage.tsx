import { useEffect, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import form from '../../../common/ui/controls/form.module.css';
import { useGallery } from '../../shell/galleryContext';
import { t } from '../../shell/galleryL10n';
import { updateApplying, useGalleryState } from '../../shell/galleryState';
import { notifyHost, sendGalleryAnalytics } from '../../shell/hostBridge';
import { notesOf, type TemplateNoteRef, type TemplateRecord } from '../../store/catalogue/catalogueTypes';
import { ApplyingOverlay } from '../controls/ApplyingOverlay';
import controls from '../controls/controls.module.css';
import { PageHeader } from '../controls/PageHeader';
import { applyTemplate } from './applyTemplate';
import { applyLabels, applyTypes } from './applyTypes';
import { EditorPreview } from './EditorPreview';
import { PreviewNoteSidebar } from './PreviewNoteSidebar';
import classes from './preview.module.css';

const log = getLogger('template.sync');

/** The template with its notes' texts. The device may not know it yet: then it is asked for until it does. */
function useTemplate(templateId?: number) {
  const { store } = useGallery();
  const [template, setTemplate] = useState<TemplateRecord>();
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    setTemplate(undefined);
    if (hasFailed) return;
    if (!store || !templateId) return;
    let isGone = false;
    let timer: ReturnType<typeof setTimeout>;
    const load = async () => {
      try {
        const found = await store.getTemplate(templateId, { waitForContent: true });
        if (isGone) return;
        if (found) setTemplate(found);
        else timer = setTimeout(load, 300);
      } catch (error) {
        log.warn('[GET TEMPLATE ERROR]:', errorText(error));
        if (!isGone) setFailed(true);
      }
    };
    load();
    return () => {
      isGone = true;
      clearTimeout(timer);
    };
  }, [store, templateId, hasFailed]);
  return { template, retry: hasFailed ? () => setFailed(false) : undefined };
}

export function TemplatePreviewPage() {
  const context = useGallery();
  const { config, store, pageInfo } = context;
  const [isClosed, setClosed] = useState(false);
  const templateId = isClosed ? undefined : Number(pageInfo.templateId) || undefined;
  const { template, retry } = useTemplate(templateId);
  const [picked, setPicked] = useState<TemplateNoteRef>();
  const [isSetUp, setSetUp] = useState(false);
  const isApplying = useGalleryState(({ applying }) => applying.modalApplyingStatus);
  const notes = notesOf(template?.construction);
  const note = picked && notes.includes(picked) ? picked : notes[0];
  const { abTestID = '', groupName = '' } = config?.abtests?.preview ?? {};

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new template opens a closed page again.
  useEffect(() => setClosed(false), [pageInfo]);
  useEffect(() => {
    const { brimPattern = {} } = globalThis as { brimPattern?: Record<string, unknown> };
    brimPattern.webviewClosed = () => {
      setClosed(true);
      updateApplying(false, true);
    };
  }, []);
  useEffect(() => {
    if (!templateId) return;
    // The host counts them under this spelling.
    sendGalleryAnalytics('show_pubilc_templates_templates', String(templateId));
    if (abTestID) sendGalleryAnalytics(String(abTestID), String(groupName), 'ab_test');
  }, [templateId, abTestID, groupName]);

  const countUse = () =>
    store?.networkClient
      .updateTemplateStatistics(templateId!)
      .catch(error => log.debug('use not counted', errorText(error)));
  const share = () => {
    countUse();
    sendGalleryAnalytics('click_share', '', 'template');
    const isNote = template?.templateType === 'NOTE';
    const query = isNote || !note ? '' : `?noteid=${encodeURIComponent(note.noteid)}`;
    notifyHost('shareTemplate', {
      templateId,
      type: 'public',
      templateTitle: template?.title,
      title: note?.title,
      url: `https://static.${config?.user?.serviceHost}/template-share/public/${templateId}${query}`,
    });
  };

  return (
    <div id="TEMPLATE_PREVIEW" className={classes.page}>
      <PageHeader
        title={pageInfo.title ?? template?.title ?? ''}
        onBack={() => notifyHost('closeWebview', { hash: '#/preview', pagename: 'preview' })}
      >
        <span className={classes.actions}>
          <button type="button" className={form.button} disabled={!template} onClick={share}>
            {t('TemplatePreview.header.share')}
          </button>
          {applyTypes(template?.templateType, Boolean(config?.user?.businessID)).map((type, i, all) => (
            <button
              key={type}
              type="button"
              className={`${form.button} ${i === all.length - 1 ? form.primary : ''}`}
              onClick={() => {
                countUse();
                applyTemplate(context, templateId!, type, true);
              }}
            >
              {t(applyLabels[type])}
            </button>
          ))}
        </span>
      </PageHeader>
      {isApplying && <ApplyingOverlay />}
      <div className={classes.body}>
        {template && template.templateType !== 'NOTE' && (
          <PreviewNoteSidebar template={template} current={note} onPick={setPicked} />
        )}
        {retry && (
          <div className={`${controls.message} ${classes.failure}`}>
            {t(navigator.onLine ? 'Applying.failed' : 'NoSearchResult.offLine')}
            <button type="button" className={form.button} onClick={retry}>
              {t('Template.retry')}
            </button>
          </div>
        )}
        <div className={`${classes.editor} ${isSetUp ? '' : classes.waiting}`}>
          <EditorPreview note={note} onSetupDone={() => setSetUp(true)} />
        </div>
      </div>
    </div>
  );
}
