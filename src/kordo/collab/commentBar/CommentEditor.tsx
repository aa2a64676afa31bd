import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';
import type { Contact } from '../comments/contactsCache';
import classes from './commentBar.module.css';

interface CommentEditorProps {
  placeholder: string;
  text?: string;
  autoFocus?: boolean;
  onSend: (text: string, mentioned: Contact[]) => void;
  onCancel?: () => void;
}

/** The name that is being typed after an "@" right before the caret. */
const nameBefore = (text: string) => /(?:^|\s)@([^\s@]*)$/.exec(text)?.[1];

/** Where a comment is written. Enter sends it, Shift and Enter start a new line, "@" offers who can be mentioned. */
export function CommentEditor({ placeholder, text = '', autoFocus, onSend, onCancel }: CommentEditorProps) {
  const [value, setValue] = useState(text);
  const [name, setName] = useState<string>();
  const [choice, setChoice] = useState(0);
  const contacts: Contact[] = useStoreValue(state => state.commentNavBar.contacts) ?? [];
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    if (autoFocus) field.current?.focus({ preventScroll: true });
  }, [autoFocus]);

  const isMeant = ({ nickname }: Contact) =>
    name !== undefined && nickname.toLowerCase().includes(name.toLowerCase());
  const offered = contacts.filter(isMeant).slice(0, 6);

  const change = (changed: string, caret = changed.length) => {
    setValue(changed);
    setName(nameBefore(changed.slice(0, caret)));
    setChoice(0);
  };
  const mention = ({ nickname }: Contact) => {
    const caret = field.current?.selectionStart ?? value.length;
    const start = value.slice(0, caret - (name?.length ?? 0));
    change(`${start}${nickname} ${value.slice(caret)}`);
    setName(undefined);
    field.current?.focus();
  };
  const send = () => {
    if (!value.trim()) return;
    onSend(
      value.trim(),
      contacts.filter(({ nickname }) => value.includes(`@${nickname}`)),
    );
    change('');
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const { key } = event;
    const isOffering = offered.length > 0;
    if (isOffering && (key === 'ArrowDown' || key === 'ArrowUp'))
      setChoice((choice + (key === 'ArrowDown' ? 1 : offered.length - 1)) % offered.length);
    else if (isOffering && (key === 'Enter' || key === 'Tab')) mention(offered[choice]);
    else if (isOffering && key === 'Escape') setName(undefined);
    else if (key === 'Escape') onCancel?.();
    else if (key === 'Enter' && !event.shiftKey) send();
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
        onChange={({ target }) => change(target.value, target.selectionStart)}
        onKeyDown={onKeyDown}
        onBlur={() => setName(undefined)}
      />
      {offered.length > 0 && (
        <div className={classes.people} role="listbox" aria-label="@">
          {offered.map((contact, i) => (
            <button
              key={contact.userId}
              type="button"
              role="option"
              aria-selected={i === choice}
              // The field keeps the focus.
              onPointerDown={event => {
                event.preventDefault();
                mention(contact);
              }}
            >
              {contact.nickname}
            </button>
          ))}
        </div>
      )}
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
