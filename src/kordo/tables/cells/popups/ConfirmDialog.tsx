import { type ReactNode, useEffect, useRef } from 'react';
import form from '../../../../common/ui/controls/form.module.css';
import { featureSwitch } from '../../../base/utils/featureSwitch';
import classes from './popups.module.css';

export interface ConfirmDialogProps {
  title: string;
  content: ReactNode;
  okText: string;
  cancelText: string;
  onOk: () => void;
  onCancel: () => void;
}

/** Asks before something is lost. While it is open nothing can be undone behind it. */
export function ConfirmDialog({ title, content, okText, cancelText, onOk, onCancel }: ConfirmDialogProps) {
  const element = useRef<HTMLDialogElement>(null);
  useEffect(() => {
    const dialog = element.current;
    const before = featureSwitch.enabled;
    featureSwitch.enabled = false;
    dialog?.showModal();
    return () => {
      featureSwitch.enabled = before;
      dialog?.close();
    };
  }, []);
  return (
    <dialog
      ref={element}
      className={classes.dialog}
      aria-labelledby="dialog-component-title"
      aria-describedby="dialog-component-description"
      onCancel={event => {
        event.preventDefault();
        onCancel();
      }}
      onMouseDown={event => event.stopPropagation()}
    >
      <h2 id="dialog-component-title" className={form.title}>
        {title}
      </h2>
      <p id="dialog-component-description">{content}</p>
      <div className={classes.dialogButtons}>
        {/* biome-ignore lint/a11y/noAutofocus: what loses nothing is first at hand. */}
        <button type="button" autoFocus className={`${classes.button} button-cancel`} onClick={onCancel}>
          {cancelText}
        </button>
        <button type="button" className={`${classes.button} ${classes.danger} button-ok`} onClick={onOk}>
          {okText}
        </button>
      </div>
    </dialog>
  );
}
