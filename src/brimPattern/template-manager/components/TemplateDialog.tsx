import { useEffect, useId, useRef, useState } from 'react';
import form from '../../../common/ui/controls/form.module.css';
import { lockPageScroll } from '../../../common/ui/lockPageScroll';
import { icons } from '../../looks/icons';
import { SpriteIcon } from '../../looks/SpriteIcon';
import { managerL10n } from '../app/managerL10n';
import { type DialogType, deletionText, dialogTitle } from '../app/showTemplateDialog';
import { holdScale } from '../app/viewport';
import classes from './dialog.module.css';

export interface TemplateDialogProps {
  /** Of the request: the next one starts afresh. */
  id: string;
  /** The page around it can be zoomed, and would be for the text field. */
  keepsScale: boolean;
  type: DialogType;
  isTeam: boolean;
  title: string;
  hasResources?: boolean;
  onSubmit: (title: string) => void;
  /** True when the user goes on where they were, rather than somewhere else on the page. */
  onClose: (isReturning: boolean) => void;
}

const actionTexts: Record<string, string | undefined> = { create: 'Save', update: 'Save', delete: 'Delete' };

export function TemplateDialog({
  keepsScale,
  type,
  isTeam,
  title,
  hasResources,
  onSubmit,
  onClose,
}: TemplateDialogProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  const isPressedInside = useRef(false);
  const heading = useId();
  const [text, setText] = useState(title);
  const isDeletion = type === 'delete';
  const t = (key: string) => managerL10n.t(key);

  useEffect(() => {
    const unlock = lockPageScroll();
    dialog.current?.showModal();
    return unlock;
  }, []);
  useEffect(() => (keepsScale ? holdScale() : undefined), [keepsScale]);

  const close = (isReturning: boolean) => {
    // Nothing behind an open dialog can take the focus back.
    dialog.current?.close();
    // The browser gives the focus back, but no caret with it.
    if (!isReturning && document.activeElement instanceof HTMLElement) document.activeElement.blur();
    onClose(isReturning);
  };

  return (
    <dialog
      ref={dialog}
      className={classes.dialog}
      aria-labelledby={heading}
      onCancel={event => {
        event.preventDefault();
        close(true);
      }}
      onKeyDown={event => {
        if (event.key === 'Escape') event.stopPropagation();
      }}
      onMouseDown={event => {
        isPressedInside.current = event.target !== dialog.current;
      }}
      onClick={event => {
        // The form fills the dialog, so this is the space around it. Selecting the title may end there too.
        if (event.target === dialog.current && !isPressedInside.current) close(false);
        isPressedInside.current = false;
      }}
    >
      <form
        className={form.form}
        onSubmit={event => {
          event.preventDefault();
          if (!isDeletion && !text.trim()) return;
          onSubmit(text.trim());
          close(true);
        }}
      >
        <h2 id={heading} className={form.title}>
          {dialogTitle(type, isTeam)}
        </h2>
        {type === 'create' && hasResources && (
          <p className={classes.warning}>
            <SpriteIcon svg={icons.warning} size={18} />
            {t('template-dialogs-create-warning')}
          </p>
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
          <button
            type="submit"
            className={`${form.button} ${form.primary} ${isDeletion ? classes.destructive : ''}`}
            disabled={!isDeletion && !text.trim()}
          >
            {t(actionTexts[type] ?? 'Submit')}
          </button>
          <button type="button" className={form.button} onClick={() => close(true)}>
            {t('Cancel')}
          </button>
        </div>
      </form>
    </dialog>
  );
}
