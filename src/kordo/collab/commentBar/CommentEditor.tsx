import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { kordoL10n } from '../../base/l10n/localizer';
import classes from './commentBar.module.css';

interface CommentEditorProps {
  placeholder: string;
  text?: string;
  autoFocus?: boolean;
  onSend: (text: string) => void;
  onCancel?: () => void;
}

/** Where a comment is written. Enter sends it, Shift and Enter start a new line. */
export function CommentEditor({ placeholder, text = '', autoFocus, onSend, onCancel }: CommentEditorProps) {
  const [value, setValue] = useState(text);
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    if (autoFocus) field.current?.focus({ preventScroll: true });
  }, [autoFocus]);

  const send = () => {
    if (!value.trim()) return;
    onSend(value.trim());
    setValue('');
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') onCancel?.();
    else if (event.key === 'Enter' && !event.shiftKey) send();
    else return;
    event.preventDefault();
  };
  return (
    <div className={classes.editor}>
      <textarea
        ref={field}
        rows={1}
        value={value}
        placeholder={placeholder}
        aria-label={placeholder}
        onChange={event => setValue(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {(value.trim() || onCancel) && (
        <div className={classes.actions}>
          {onCancel && (
            <button type="button" onClick={onCancel}>
              {kordoL10n.t('Cancel')}
            </button>
          )}
          <button type="button" className={classes.send} disabled={!value.trim()} onClick={send}>
            {kordoL10n.t('Comment send')}
          </button>
        </div>
      )}
    </div>
  );
}
