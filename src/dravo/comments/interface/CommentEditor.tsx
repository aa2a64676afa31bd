/*
 * Shows a comment's markup and, while it is edited or created, a text area for its source. A
 * mutable CommentContent holds the text between the two: input, selection and key handlers change
 * it first, then showContent carries the result into React state, the suggestions and the draft.
 * Requests leave through sendComment, whose answer decides whether the written words may go. A box
 * that is unmounted loses its state, and the next one with the same draft key starts from the
 * draft.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { useOpenEdit } from '../../../common/note/useNote';
import { useActionsInSight } from '../../../common/ui/controls/useActionsInSight';
import { AnchoredTooltip } from '../../../common/ui/tooltip/AnchoredTooltip';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/host/pageCommands';
import { loc } from '../../base/l10n/loc';
import { goOnBehind } from '../markers';
import { CommentContent, pageRect, personIn } from '../markup/CommentContent';
import { draftOfComment, draftOfNewThread } from '../threads';
import { ColumnContext } from './ColumnContext';
import classes from './commentEditor.module.css';
import { MentionList, type Suggestions } from './MentionList';
import { sendComment } from './sendComment';
import { UserTooltip } from './UserTooltip';

export interface CommentEditorProps {
  id?: string;
  threadId: string;
  /** In comment markup. */
  text?: string;
  editing?: boolean;
  creating?: boolean;
  /** It is the first comment of a new thread. */
  initiater?: boolean;
  /** Where a new comment waits that isn't sent yet. */
  draftKey?: string;
}

/**
 * Limits what can be typed. As a caret position it means the end, since the browser clamps it to
 * the length of a shorter text.
 */
const longest = 700;
const focusDelay = 310;
/** How far the list of suggestions begins before the text. */
const listIndent = 59;

/**
 * Searches upwards from the element under the pointer, so markup within a mention counts as the
 * mention. Null elsewhere.
 */
const mentionAt = ({ target }: MouseEvent) =>
  (target as Element).closest<HTMLElement>('[data-username], [data-token-start]');

/** A comment's text, and the box in which it is written. */
export function CommentEditor(props: CommentEditorProps) {
  const { id, threadId, text = '', editing, creating, initiater } = props;
  const { findMentions, drafts } = useContext(ColumnContext);
  const isWriting = editing || creating;
  // A new thread that is left goes; its words wait for the next one.
  const newKey = props.draftKey ?? (initiater ? draftOfNewThread : threadId);
  // An edit is kept under its comment and a reply under its thread, so both can wait side by side.
  const draftKey = creating ? newKey : draftOfComment(id ?? '');
  // A draft wins over the saved text. Handlers change this object in place, and storing a draft
  // leaves the dependencies as they are, so the object lasts while one types; a new one on each
  // render would lose its state.
  const content = useMemo(() => {
    const made = new CommentContent(text, findMentions);
    if (isWriting && drafts.has(draftKey)) made.parse(drafts.get(draftKey) ?? '');
    return made;
  }, [text, findMentions, isWriting, drafts, draftKey]);
  // The text area is uncontrolled: this is only its first value, and later changes from code must
  // set its value themselves, as setText does.
  const [firstText] = useState(content.source);
  const [editText, setEditText] = useState(firstText);
  const [suggestions, setSuggestions] = useState<Suggestions | null>(null);
  const [tooltip, setTooltip] = useState<ReactNode>(null);
  const area = useRef<HTMLTextAreaElement>(null);
  const copy = useRef<HTMLDivElement>(null);

  // A thread without a comment leaves no marker behind.
  useOpenEdit(initiater ? noteLives : undefined, { close: () => sendComment({ action: 'highlight' }) });

  useEffect(() => {
    // A plain reply box appears with its thread and must not draw the focus to itself.
    if (!editing && !initiater) return;
    const focus = () => {
      if (!area.current || area.current === document.activeElement) return;
      area.current.focus();
      area.current.setSelectionRange(longest, longest);
    };
    // At once, or the first keys would replace the selected text; again once a menu that has closed has let the focus go.
    focus();
    // Only a focus that rests on the body is taken, so one that the user has meanwhile put
    // elsewhere stays there.
    const timer = setTimeout(() => document.activeElement === document.body && focus(), focusDelay);
    return () => clearTimeout(timer);
  }, [editing, initiater]);

  // Text near the window's lower edge has its card there.
  const hasControls = Boolean(editing || (creating && editText));
  const controls = useActionsInSight(area, editText, hasControls);

  // Must follow each change of the content, or preview, suggestions and draft fall behind it. The
  // selection in the list starts at 0 again. An empty list becomes null, so that Tab, Enter and
  // the arrows keep their usual meaning.
  function showContent(): void {
    const users = content.getSuggestions();
    const x = pageRect(area.current!).x - listIndent;
    setSuggestions(
      users.length ? { users, selectedIndex: 0, rect: content.getMentionRect(copy.current!, x) } : null,
    );
    setEditText(content.source);
    setTooltip(null);
    drafts.set(draftKey, content.source);
  }

  // Replaces everything at once, in the text area as well as in the content.
  function setText(source: string): void {
    area.current!.value = source;
    content.clear();
    content.parse(source);
    showContent();
    // Comes after showContent, which has just stored the empty text as a draft; in the other order
    // an empty draft would remain.
    if (!source) drafts.delete(draftKey);
  }

  /** Somebody may have deleted the commented words meanwhile. */
  const writeOn = () => goOnBehind(threadId) || pageCommands().execCommand('focus');

  // Markup and source are read first, because setText('') empties the content. An edit whose
  // markup is empty becomes a removal, and its draft goes only when the command has succeeded. A
  // new comment is cleared before it is sent; if that fails, setText puts the source back and
  // thereby stores the draft again.
  function submit(): void {
    const markup = content.getRichText();
    const { source } = content;
    if (editing) {
      writeOn();
      if (sendComment(markup ? { action: 'edit', id, text: markup } : { action: 'remove', id }))
        drafts.delete(draftKey);
      return;
    }
    setText('');
    if (!sendComment({ action: 'insert', threadId, text: markup })) setText(source);
    // A reply's box stays ready for the next one, unless it was sent by its button, which goes.
    else if (initiater || document.activeElement !== area.current) writeOn();
  }

  // The draft goes in each case. An edit or a new thread then hands the focus back to the note and
  // ends by a request; a reply box is only emptied and keeps the focus.
  function cancel(): void {
    drafts.delete(draftKey);
    if (editing || initiater) {
      writeOn();
      sendComment(editing ? { action: 'canceledit', id } : { action: 'highlight' });
    } else {
      setText('');
      area.current!.focus();
    }
  }

  // Needs an open list: the key handler checks for it, and MentionList is rendered only with one.
  function take(index: number): void {
    content.setSuggestion(area.current!, suggestions!.users[index].username ?? '');
    showContent();
  }

  // Stops at both ends instead of going round: with 3 users, 2 + 1 stays 2 and 0 - 1 stays 0. A
  // list closed meanwhile stays closed.
  const select = (index: number) =>
    setSuggestions(
      shown => shown && { ...shown, selectedIndex: Math.max(0, Math.min(index, shown.users.length - 1)) },
    );

  // Runs on every select event, so it redraws only when applySelection answers that there is
  // something to show.
  const followSelection = () => content.applySelection(area.current!) && showContent();

  // The order of the cases matters. An open list takes Tab, Enter and the arrows first, so even
  // Ctrl+Enter then picks a person instead of sending. Escape closes the list before it can
  // cancel, and cancels only an empty box. A handled key ends at preventDefault; the others return
  // before it.
  function onKeyDown(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, nativeEvent } = event;
    const step = { ArrowUp: -1, ArrowDown: 1 }[key];
    if (isInputMethodKey(nativeEvent)) return;
    if (key === 'Backspace' || key === 'Delete') {
      // The browser deletes by itself where the content allows it. Otherwise the key is
      // suppressed, and what the content makes of the selection is shown.
      if (content.allowDelete(area.current!, key === 'Delete')) return;
      followSelection();
    } else if (suggestions && (key === 'Tab' || key === 'Enter')) take(suggestions.selectedIndex);
    else if (suggestions && step) select(suggestions.selectedIndex + step);
    else if (key === 'Enter' && (ctrlKey || metaKey)) submit();
    else if (key === 'Escape' && suggestions) setSuggestions(null);
    else if (key === 'Escape' && (editing || initiater) && !editText) cancel();
    else return;
    event.preventDefault();
  }

  function showTooltip(event: MouseEvent): void {
    const span = mentionAt(event);
    // A mention with a username names one person. One with only a token start is ambiguous, and
    // its message would be in the way of an open list.
    if (span?.dataset.username) setTooltip(<UserTooltip rect={pageRect(span)} user={personIn(span)} />);
    else if (span && !suggestions) {
      const message = loc.t('Several matches for {name}', { name: span.textContent });
      setTooltip(<AnchoredTooltip rect={pageRect(span)}>{message}</AnchoredTooltip>);
    }
  }

  function enterMention(event: MouseEvent): void {
    const start = Number(mentionAt(event)?.dataset.tokenStart);
    // Without a mention or a token start the number is NaN, for which every comparison is false;
    // the negated form catches that too, where start > length would not. While only reading there
    // is no text area, and the press keeps its normal effect.
    if (!area.current || !(start <= editText.length)) return;
    event.preventDefault();
    area.current.focus();
    area.current.setSelectionRange(start, start);
    followSelection();
  }

  const markup = isWriting ? content.getPreview() : content.getRichText();
  // The object stays the same while the markup does, so a render for a tooltip or a list gives
  // React no new HTML to set under the pointer.
  const shown = useMemo(() => ({ __html: markup }), [markup]);
  const deletes = editing && !editText.trim();
  const placeholder = loc.t(initiater || id === threadId ? 'Add a comment...' : 'Reply...');
  return (
    <div className={classes.wrapper} data-writing={isWriting}>
      <div className={classes.body}>
        {/* biome-ignore lint/a11y: a tooltip only repeats whom a mention names. */}
        <div
          className={classes.text}
          aria-hidden={isWriting}
          onMouseOver={showTooltip}
          onMouseOut={() => setTooltip(null)}
          onMouseDown={enterMention}
          // biome-ignore lint/security/noDangerouslySetInnerHtml: written from tokens, with every text escaped.
          dangerouslySetInnerHTML={shown}
        />
        {isWriting && (
          <>
            <textarea
              ref={area}
              rows={1}
              maxLength={longest}
              defaultValue={firstText}
              placeholder={placeholder}
              aria-label={placeholder}
              onInput={({ currentTarget, nativeEvent }) => {
                content.applyChange(currentTarget, (nativeEvent as InputEvent).isComposing);
                showContent();
              }}
              onSelect={followSelection}
              onKeyDown={onKeyDown}
              onBlur={() => setSuggestions(null)}
            />
            <div ref={copy} className={`${classes.text} ${classes.copy}`} aria-hidden />
          </>
        )}
      </div>
      {hasControls && (
        <div ref={controls} role="toolbar" className={classes.controls}>
          <button type="button" className={deletes ? classes.destroy : classes.primary} onClick={submit}>
            {loc.t(deletes ? 'Delete' : editing ? 'Save Changes' : 'Post')}
          </button>
          <button type="button" onClick={cancel}>
            {loc.t('Cancel')}
          </button>
        </div>
      )}
      {suggestions && <MentionList {...suggestions} onChange={select} onSelect={take} />}
      {tooltip}
    </div>
  );
}
