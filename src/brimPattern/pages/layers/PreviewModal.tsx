import { useEffect, useRef } from 'react';
import { closeModal, hideApplyMenu, startClosingModal } from '../../gallery/galleryActions';
import { galleryState, useGalleryState } from '../../gallery/galleryState';
import { Modal } from '../../gallery/modalsSlice';
import { classNames } from '../controls/classNames';
import { useEscape } from '../controls/useEscape';
import { TemplatePreviewPage } from '../preview/TemplatePreviewPage';
import classes from './layers.module.css';

const closingTime = 150;
/** Not while its template is being applied: a note would come of it all the same. */
const close = () => {
  if (!galleryState.getState().applying.modalApplyingStatus) startClosingModal();
};

/** A template's preview over the page that it was chosen on. */
export function PreviewModal() {
  const { activeModal, modalData, isModalClosing } = useGalleryState(({ modals }) => modals);
  const dialog = useRef<HTMLDivElement>(null);
  const isMobile = activeModal === Modal.mobilePreview;
  const isOpen = isMobile || activeModal === Modal.templatePreview;
  useEscape(isOpen, close);
  useEffect(() => {
    if (isOpen) dialog.current?.focus();
  }, [isOpen]);
  useEffect(() => {
    if (!isModalClosing) return;
    hideApplyMenu();
    const timer = setTimeout(() => closeModal(), closingTime);
    return () => clearTimeout(timer);
  }, [isModalClosing]);

  if (!isOpen || !modalData) return null;
  const { title, templateId, templateType } = modalData;
  return (
    <div className={classNames(classes.modal, isMobile && classes.mobile, isModalClosing && classes.closing)}>
      {/* A double click's second press belongs to the card that it has opened. */}
      <div className={classes.backdrop} aria-hidden onClick={({ detail }) => detail < 2 && close()} />
      <div ref={dialog} role="dialog" aria-modal aria-label={title} tabIndex={-1} className={classes.window}>
        <TemplatePreviewPage
          {...{ title, templateId, templateType, isMobile }}
          previewId={String(templateId)}
          onClose={close}
          onClosedByHost={startClosingModal}
        />
      </div>
    </div>
  );
}
