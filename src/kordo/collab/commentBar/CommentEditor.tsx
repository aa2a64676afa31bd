import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { useActionsInSight } from '../../../common/ui/controls/useActionsInSight';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { kordoL10n } from '../../base/l10n/localizer';
import type { Contact } from '../../base/store/slices/sidebars/commentRecords';
import { useStoreValue } from '../../base/store/useStoreValue';
import { useReturningField } from '../../base/writer/useReturningField';
import classes from './commentBar.module.css';
import { type Draft, draftOf, keepDraft, mentionedIn } from './drafts';
import { goOnInNote } from './goOnInNote';

interface CommentEditorProps {
  /** Under which name what isn't sent yet is kept. */
  draftKey: string;
  /** That which it answers or changes. */
  threadId?: string;
  placeholder: string;
  initial?: Draft;
  /** Another value asks for the focus once more. */
  autoFocus?: unknown;
  /** It shows only while something is written in it. */
  isResting?: boolean;
  /** Answers why the comment wasn't taken. */
  onSend: (text: string, mentioned: Contact[]) => string | undefined;
  onCancel?: () => void;
}

const blank: Draft = { text: '', picked: [] };

/** The name that is being typed after an "@" right before the caret. Behind a Latin letter it belongs to an address. */
const nameBefore = (text: string) => /(?:^|[^\w.+-])@([^\s@]*)$/.exec(text)?.[1];

/** Where a comment is written. Enter sends it, Shift and Enter start a new line, "@" offers who can be mentioned. */
export function CommentEditor(props: CommentEditorProps) {
  const { draftKey, threadId, placeholder, initial = blank, autoFocus, isResting, onSend, onCancel } = props;
  const [draft, setDraft] = useState(() => draftOf(draftKey) ?? initial);
  const [refusal, setRefusal] = useState<string>();
  const value = draft.text;
  /** While a name may be typed there. */
  const [caret, setCaret] = useState<number>();
  const name = caret === undefined ? undefined : nameBefore(value.slice(0, caret));
  const [choice, setChoice] = useState(0);
  const contacts: Contact[] = useStoreValue(state => state.commentNavBar.contacts) ?? [];
  const isEditable = useCanWrite();
  const field = useRef<HTMLTextAreaElement>(null);
  const fieldRef = useReturningField(draftKey, field);
  useEffect(() => {
    const area = field.current;
    if (!autoFocus || !area) return;
    area.focus({ preventScroll: true });
    area.setSelectionRange(area.value.length, area.value.length);
  }, [autoFocus]);
  const hasActions = Boolean(value.trim() || onCancel);
  const actions = useActionsInSight(field, value, hasActions);

  // A host may not know everybody's name.
  const isMeant = ({ nickname }: Partial<Contact>) =>
    name !== undefined && nickname?.toLowerCase().includes(name.toLowerCase());
  const offered = contacts.filter(isMeant).slice(0, 6);
  const chosen = Math.min(choice, offered.length - 1);

  const keep = (changed: Draft) => {
    keepDraft(draftKey, changed);
    setDraft(changed);
    setRefusal(undefined);
    setCaret(undefined);
    setChoice(0);
  };
  const mention = (contact: Contact) => {
    const start = `${value.slice(0, caret! - name!.length)}${contact.nickname} `;
    flushSync(() => keep({ text: start + value.slice(caret), picked: [...mentionedIn(draft), contact] }));
    field.current?.focus();
    field.current?.setSelectionRange(start.length, start.length);
  };
  /** A field that is done with may go, as with a thread that somebody else has resolved: one writes on in the note. */
  const end = () => {
    flushSync(() => keep(blank));
    if (document.activeElement === document.body) goOnInNote(threadId);
  };
  const send = () => {
    if (!value.trim()) return;
    const why = onSend(value.trim(), mentionedIn(draft));
    if (why) setRefusal(why);
    else end();
  };
  const cancel =
    onCancel &&
    (() => {
      onCancel();
      end();
    });
  const onKeyDown = (event: KeyboardEvent) => {
    if (isInputMethodKey(event.nativeEvent)) return;
    const { key } = event;
    const isOffering = offered.length > 0;
    if (isOffering && (key === 'ArrowDown' || key === 'ArrowUp'))
      setChoice((chosen + (key === 'ArrowDown' ? 1 : offered.length - 1)) % offered.length);
    else if (isOffering && (key === 'Enter' || key === 'Tab')) mention(offered[chosen]);
    else if (isOffering && key === 'Escape') setCaret(undefined);
    // What is written goes by the button alone.
    else if (key === 'Escape' && value !== initial.text) return;
    else if (key === 'Escape') cancel?.();
    else if (key === 'Enter' && !event.shiftKey) send();
    else return;
    event.preventDefault();
  };
  // Only the field goes with a lock: back again, it doesn't ask for the focus as one that opens.
  if (!isEditable || (isResting && !value)) return null;
  const leaveNote = (event: MouseEvent) => event.stopPropagation();
  return (
    // biome-ignore lint/a11y: who corrects a comment presses into it, and the note stays where it is.
    <div className={classes.editor} onClick={onCancel && leaveNote}>
      <div className={classes.field} data-text={value}>
        <textarea
          ref={fieldRef}
          className="__commentEditor__"
          rows={1}
          value={value}
          placeholder={placeholder}
          aria-label={placeholder}
          onChange={({ target }) => {
            keep({ ...draft, text: target.value });
            setCaret(target.selectionStart);
          }}
          onSelect={({ currentTarget }) => {
            if (caret !== undefined) setCaret(currentTarget.selectionStart);
          }}
          onKeyDown={onKeyDown}
          onBlur={() => setCaret(undefined)}
        />
      </div>
      {refusal && (
        <div className={classes.refusal} role="alert">
          {refusal}
        </div>
      )}
      {offered.length > 0 && (
        <div className={classes.people} role="listbox" aria-label="@">
          {offered.map((contact, i) => (
            <button
              key={contact.userId}
              type="button"
              role="option"
              aria-selected={i === chosen}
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
      {hasActions && (
        // biome-ignore lint/a11y: its buttons leave the focus to the field, and the note where it is.
        <div
          ref={actions}
          className={classes.actions}
          onMouseDown={event => event.preventDefault()}
          onClick={leaveNote}
        >
          {onCancel && (
            <button type="button" onClick={cancel}>
              {kordoL10n.t('Cancel')}
            </button>
          )}
          <button
            type="button"
            className={classes.send}
            disabled={!value.trim()}
            onClick={({ detail }) => {
              // A key has led the focus here, and the button goes.
              if (detail === 0) field.current?.focus();
              send();
            }}
          >
            {kordoL10n.t('Comment send')}
          </button>
        </div>
      )}
    </div>
  );
}
