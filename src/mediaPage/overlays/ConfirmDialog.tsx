/*
 * Shows a modal question with a confirm and a cancel button, built on the native dialog element.
 * The parent owns the open state: each way out calls `onOpenChange(false)`, and the dialog
 * disappears when the parent passes `open` as false.
 */
import { useEffect, useRef } from 'react';
import { translate } from '../texts/translate';
import classes from './overlays.module.css';

export interface ConfirmDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onConfirm: () => void;
  title: string;
  description: string;
  confirmText?: string;
  cancelText?: string;
}

export function ConfirmDialog({
  open,
  onOpenChange,
  onConfirm,
  title,
  description,
  confirmText = translate('components.confirmDialog.confirm'),
  cancelText = translate('components.confirmDialog.cancel'),
}: ConfirmDialogProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  useEffect(() => {
    // The element exists only while `open` is true, so it can be opened no sooner than in an
    // effect, after React has attached the ref. `showModal` rather than the `open` attribute gives
    // the backdrop and keeps the page behind inert.
    if (open) dialog.current?.showModal();
  }, [open]);
  if (!open) return null;
  // Also serves as the `onClose` handler, so that leaving with the Escape key reaches the parent's
  // state too.
  const close = () => onOpenChange(false);
  return (
    <dialog ref={dialog} className={classes.dialog} aria-labelledby="confirm-title" onClose={close}>
      <h2 id="confirm-title">{title}</h2>
      <p>{description}</p>
      <div className={classes.dialogButtons}>
        <button type="button" onClick={close}>
          {cancelText}
        </button>
        <button
          type="button"
          className={classes.confirm}
          onClick={() => {
            // The action runs before the dialog closes; if it throws, `close` is not reached and
            // the question stays on screen.
            onConfirm();
            close();
          }}
        >
          {confirmText}
        </button>
      </div>
    </dialog>
  );
}
