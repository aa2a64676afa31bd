import { useEffect, useId, useRef, useState } from 'react';
import form from '../../../common/ui/controls/form.module.css';
import { lockPageScroll } from '../../../common/ui/lockPageScroll';
import { managerL10n } from '../app/managerL10n';
import { type DialogType, deletionText, dialogTitle } from '../app/showTemplateDialog';
import classes from './dialog.module.css';

export interface TemplateDialogProps {
  type: DialogType;
  isTeam: boolean;
  title: string;
  hasResources?: boolean;
  onSubmit: (title: string) => void;
  /** True when the user goes on where they were, rather than somewhere else on the page. */
  onClose: (isReturning: boolean) => void;
}

export function TemplateDialog({
  type,
  isTeam,
  title,
  hasResources,
  onSubmit,
  onClose,
}: TemplateDialogProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  const heading = useId();
  const [text, setText] = useState(title);
  const isDeletion = type === 'delete';
  const t = (key: string) => managerL10n.t(key);

  useEffect(() => {
    const unlock = lockPageScroll();
    dialog.current?.showModal();
    return unlock;
  }, []);

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the Escape key closes it.
    <dialog
      ref={dialog}
      className={classes.dialog}
      aria-labelledby={heading}
      onCancel={event => {
        event.preventDefault();
        onClose(true);
      }}
      onClick={event => {
        // The form fills the dialog, so this is the space around it.
        if (event.target === dialog.current) onClose(false);
      }}
    >
      <form
        className={form.form}
        onSubmit={event => {
          event.preventDefault();
          if (!isDeletion && !text.trim()) return;
          onSubmit(text.trim());
          onClose(true);
        }}
      >
        <h2 id={heading} className={form.title}>
          {dialogTitle(type, isTeam)}
        </h2>
        {type === 'create' && hasResources && (
          <p className={form.hint}>{t('template-dialogs-create-warning')}</p>
        )}
        {isDeletion ? (
          deletionText(title, isTeam)
            .split('\n\n')
            .map(paragraph => (
              <p key={paragraph} className={classes.paragraph}>
                {paragraph}
              </p>
            ))
        ) : (
          <label className={form.field}>
            {t('Save Template Warning Title')}
            <input
              className={form.input}
              value={text}
              placeholder={t('Title')}
              onChange={event => setText(event.target.value)}
            />
          </label>
        )}
        <div className={classes.buttons}>
          <button type="button" className={form.button} onClick={() => onClose(true)}>
            {t('Cancel')}
          </button>
          <button
            type="submit"
            className={`${form.button} ${form.primary} ${isDeletion ? classes.destructive : ''}`}
            disabled={!isDeletion && !text.trim()}
          >
            {t(isDeletion ? 'Delete' : 'Save')}
          </button>
        </div>
      </form>
    </dialog>
  );
}
