/*
 * Shows one template with its header, its list of notes and a framed editor, and lets the user
 * apply it. `usePreviewedTemplate` supplies the template, the current note and the progress, and
 * the child components report back through `change`. A showing lasts as long as its `key`: when
 * that changes or goes away, pending work is cancelled and the editor is emptied. The page itself
 * can stay mounted between showings, so nothing may rely on unmounting to be reset.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { showApplyMenu, updateModalApplyingStatus, updateSelectedNote } from '../../gallery/galleryActions';
import { useGallery } from '../../gallery/galleryContext';
import { useGalleryState } from '../../gallery/galleryState';
import { offerToHost, sendGalleryAnalytics } from '../../gallery/hostBridge';
import type { TemplateNoteRef, TemplateType } from '../../store/catalogue/catalogueTypes';
import { ApplyingOverlay } from '../apply/ApplyingOverlay';
import { useApplyTemplate } from '../apply/useApplyTemplate';
import { classNames } from '../controls/classNames';
import { HeaderType, PageHeader } from '../controls/PageHeader';
import { LoadingView, Spinner } from '../loading/LoadingView';
import { type EditorHandle, EditorPreview, emptyEditor } from './EditorPreview';
import { PreviewHeader } from './PreviewHeader';
import { PreviewNoteSidebar } from './PreviewNoteSidebar';
import classes from './preview.module.css';
import { usePreviewedTemplate } from './usePreviewedTemplate';

interface TemplatePreviewPageProps {
  title?: string;
  templateId?: number;
  templateType?: TemplateType;
  /** Names one showing of a template: the host ends it, and may begin another in the same page. */
  previewId?: string;
  /** One control applies it, through a sheet. */
  isMobile?: boolean;
  /**
   * Called when the user goes back, whereas `onClosedByHost` follows the host's own closing.
   */
  onClose: () => void;
  onClosedByHost?: () => void;
}

/**
 * Milliseconds to wait after a pick before the note is changed.
 */
const pickDelay = 300;

export function TemplatePreviewPage(props: TemplatePreviewPageProps) {
  const { templateId, previewId, isMobile, onClose } = props;
  const { config } = useGallery();
  const [closedId, setClosedId] = useState<string>();
  // Once the host has closed showing `a`, `closedId` is `a` and the key is undefined, even though
  // the prop still says `a`. A later `previewId` of `b` differs from it, so the key becomes `b`
  // and a new showing begins.
  const key = previewId === closedId ? undefined : previewId;
  const { template, note, isSetUp = false, hasFailed, change } = usePreviewedTemplate(templateId, key);
  // Values from the props win, so a title and type known beforehand can be shown before the
  // template has loaded.
  const { title = template?.title, templateType = template?.templateType } = props;
  const editor = useRef<EditorHandle>(null);
  const picking = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isApplying = useGalleryState(({ applying }) => applying.modalApplyingStatus);
  const apply = useApplyTemplate(template, true);

  // An effect event, because the function is offered to the host once but has to close whichever
  // showing is current at the time of the call.
  const webviewClosed = useEffectEvent(() => {
    setClosedId(previewId);
    props.onClosedByHost?.();
  });
  useEffect(() => offerToHost({ webviewClosed: () => webviewClosed() }), []);
  // All the work is in the cleanup, which runs when the key changes and on unmount. A late pick
  // would otherwise change the note of the next showing, and the applying overlay or the old note
  // could remain. On unmount React has already cleared the ref, hence the check.
  useEffect(() => {
    if (!key) return;
    return () => {
      clearTimeout(picking.current);
      updateModalApplyingStatus(false);
      if (editor.current) emptyEditor(editor.current);
    };
  }, [key]);
  // `PreviewHeader` reads this note for sharing. Null replaces a missing note, so that an earlier
  // one isn't kept.
  useEffect(() => updateSelectedNote(note ?? null), [note]);
  const { abTestID = '', groupName = '' } = config?.abtests?.preview ?? {};
  // The key is among the dependencies so that the same template counts again when it is shown
  // anew. Nothing is sent once the host has closed the showing.
  useEffect(() => {
    if (!templateId || !key) return;
    // The host counts them under this spelling.
    sendGalleryAnalytics('show_pubilc_templates_templates', String(templateId));
    if (abTestID) sendGalleryAnalytics(String(abTestID), String(groupName), 'ab_test');
  }, [templateId, key, abTestID, groupName]);

  // Each pick restarts the wait: picks at 0, 100 and 200 ms lead to one change, at about 500 ms,
  // to the last note. Quick moves through the list thus don't load every note on the way.
  const pick = (picked: TemplateNoteRef) => {
    clearTimeout(picking.current);
    picking.current = setTimeout(() => change({ note: picked }), pickDelay);
  };
  // The editor is rendered even before setup is done, only styled as waiting, because its frame
  // must be in the page to load and report `onSetupDone`. While a template is being applied,
  // `inert` blocks everything beneath the overlay. The note list needs a known type other than
  // `NOTE` and disappears on failure, when a press on the loading view clears `hasFailed`.
  return (
    <div id="TEMPLATE_PREVIEW" className={classNames(classes.page, isMobile && classes.mobile)}>
      {isApplying && <ApplyingOverlay />}
      <div className={classes.covered} inert={isApplying}>
        {isMobile ? (
          <PageHeader
            type={HeaderType.PREVIEW}
            title={title}
            onClickBack={onClose}
            onClickApply={template && (() => showApplyMenu({ templateInfo: template, isModal: true }))}
          />
        ) : (
          <PreviewHeader title={title} template={template} onApply={apply} onClose={onClose} />
        )}
        <div className={classes.body}>
          {templateType && templateType !== 'NOTE' && !hasFailed && (
            <PreviewNoteSidebar
              {...{ template, templateType, isSetUp }}
              currentNoteId={note?.noteid}
              onPick={pick}
            />
          )}
          <LoadingView
            extraClass={classes.note}
            methodName={hasFailed ? undefined : 'noteContent'}
            isRetry={hasFailed}
            onClick={hasFailed ? () => change({ hasFailed: false }) : undefined}
          >
            {key && !isSetUp && <Spinner />}
            <EditorPreview
              ref={editor}
              note={note}
              className={isSetUp ? undefined : classes.waiting}
              onSetupDone={() => change({ isSetUp: true })}
            />
          </LoadingView>
        </div>
      </div>
    </div>
  );
}
