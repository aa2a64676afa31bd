import { type MouseEvent, useState } from 'react';
import { sourceRuns } from '../../../common/trust/addresses';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { useToday } from '../../../common/ui/useToday';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { kordoL10n } from '../../base/l10n/localizer';
import type { CommentInfo } from '../../base/store/slices/sidebars/commentRecords';
import { editorIcons } from '../../base/widgets/editorIcons';
import { commentManager } from '../comments/CommentManager';
import { findThread } from '../comments/scrollToThread';
import { currentUserId, type ThreadInfo } from '../comments/threadRecords';
import { CommentEditor } from './CommentEditor';
import classes from './commentBar.module.css';
import { draftOf, giveUpAnswers, mentionedStill } from './drafts';
import { goOnInNote } from './goOnInNote';
import { quoteLabel } from './quoteLabel';
import { sendComment } from './sendComment';

function run(name: string, value: object): boolean {
  const isDone = !!getEditorInstance()?.execCommand(name, value);
  commentManager.showNow();
  return isDone;
}

/** A button that a key has pressed goes, and the focus with it: one writes on in the note. */
function leaveByKey({ detail }: MouseEvent, threadId: string): void {
  if (detail === 0) goOnInNote(threadId);
}

interface ToolProps {
  icon: IconSymbol;
  label: string;
  onClick: (event: MouseEvent) => void;
}

function Tool({ icon, label, onClick }: ToolProps) {
  const name = kordoL10n.t(label);
  return (
    <button
      type="button"
      className={classes.tool}
      title={name}
      aria-label={name}
      onClick={event => {
        event.stopPropagation();
        onClick(event);
      }}
    >
      <Icon icon={icon} size={16} />
    </button>
  );
}

/** The author's picture, over the first letter of the name. */
function Avatar({ nickname, avatarUrl }: CommentInfo) {
  const [failed, setFailed] = useState<string>();
  const hasPicture = avatarUrl && avatarUrl !== failed && !sourceRuns(avatarUrl);
  return (
    <span className={classes.avatar} aria-hidden="true">
      {[...(nickname ?? '')][0]}
      {hasPicture && <img src={avatarUrl} alt="" onError={() => setFailed(avatarUrl)} />}
    </span>
  );
}

const written = {
  today: { timeStyle: 'short' },
  thisYear: { month: 'short', day: 'numeric' },
  earlier: { month: 'short', day: 'numeric', year: 'numeric' },
} as const;
type Age = keyof typeof written;

function ageOf(time: Date, now = new Date()): Age {
  if (time.toDateString() === now.toDateString()) return 'today';
  return time.getFullYear() === now.getFullYear() ? 'thisYear' : 'earlier';
}

const timeFormats = new Map<string, Intl.DateTimeFormat>();

/** To make a format takes longer than to draw a card. */
function timeFormat(age: Age, zone: number): Intl.DateTimeFormat {
  // The host's own locale can be one that no date format takes, such as "zh_CN_#Hans".
  const locale = kordoL10n.activeLocale.replace('_', '-');
  const key = [locale, age, zone].join();
  const known = timeFormats.get(key);
  if (known) return known;
  const made = new Intl.DateTimeFormat(locale, written[age]);
  timeFormats.set(key, made);
  return made;
}

/** A comment may have no time, or one that is none. */
function Time({ at }: { at: number }) {
  useToday();
  const time = new Date(at);
  if (Number.isNaN(time.getTime())) return null;
  const format = timeFormat(ageOf(time), time.getTimezoneOffset());
  return <time dateTime={time.toISOString()}>{format.format(time)}</time>;
}

interface QuestionProps {
  threadId: string;
  text: string;
  onAnswer: (isSure: boolean) => void;
}

/** No undo brings a comment back, and a thread's first one takes all replies with it. */
function DeleteQuestion({ threadId, text, onAnswer }: QuestionProps) {
  const answer = (isSure: boolean) => (event: MouseEvent) => {
    event.stopPropagation();
    leaveByKey(event, threadId);
    onAnswer(isSure);
  };
  return (
    <div className={classes.question} role="alertdialog" aria-label={kordoL10n.t(text)}>
      {kordoL10n.t(text)}
      <div className={classes.actions}>
        <button type="button" onClick={answer(false)}>
          {kordoL10n.t('Cancel')}
        </button>
        <button type="button" className={classes.destroy} onClick={answer(true)}>
          {kordoL10n.t('Comment delete')}
        </button>
      </div>
    </div>
  );
}

function Comment({ thread, comment }: { thread: ThreadInfo; comment: CommentInfo }) {
  const isEditable = useCanWrite();
  /** How often the user has asked for it. One that was left half written shows unasked, and takes no focus. */
  const [edits, setEdits] = useState(() => (draftOf(`edit ${comment.guid}`) ? 0 : undefined));
  const isEdited = edits !== undefined;
  const [isAsking, setAsking] = useState(false);
  const { guid, author, nickname, createTime, text, mentions = [] } = comment;
  const threadId = thread.guid;
  const ids = { threadId, commentId: guid };
  return (
    <div className={classes.comment}>
      <div className={classes.author}>
        <Avatar {...comment} />
        <b>{nickname}</b>
        <Time at={createTime} />
        {isEditable && author === currentUserId() && (
          <span className={classes.tools}>
            <Tool icon={commonIcons.pencil} label="Edit" onClick={() => setEdits((edits ?? 0) + 1)} />
            <Tool icon={commonIcons.trash} label="Comment delete" onClick={() => setAsking(true)} />
          </span>
        )}
      </div>
      {isEdited && (
        <CommentEditor
          autoFocus={edits}
          draftKey={`edit ${guid}`}
          threadId={threadId}
          initial={{ text, picked: mentions }}
          placeholder={kordoL10n.t('Comment write')}
          onCancel={() => setEdits(undefined)}
          onSend={(changed, named) => {
            const atMentionUsers = mentionedStill({ text, picked: mentions }, named);
            const refusal = sendComment('editComment', { ...ids, text: changed, atMentionUsers });
            if (!refusal) setEdits(undefined);
            return refusal;
          }}
        />
      )}
      {!(isEditable && isEdited) && <p>{text}</p>}
      {isEditable && isAsking && (
        <DeleteQuestion
          threadId={threadId}
          text={guid === threadId ? 'Comment delete thread?' : 'Comment delete?'}
          onAnswer={isSure => {
            setAsking(false);
            if (isSure && run('deleteComment', ids) && guid === threadId) giveUpAnswers(thread);
          }}
        />
      )}
    </div>
  );
}

interface ThreadCardProps {
  thread: ThreadInfo;
  isActive: boolean;
  /** It stands among those that are done: nobody answers there. */
  isResolved?: boolean;
}

/** One thread; the active one can be answered. */
export function ThreadCard({ thread, isActive, isResolved }: ThreadCardProps) {
  const { guid, comments } = thread;
  const isEditable = useCanWrite();
  const open = ({ currentTarget, target }: MouseEvent) => {
    const field = document.activeElement;
    const isWriting = field instanceof HTMLTextAreaElement && currentTarget.contains(field);
    // The way back to the words, wherever one has scrolled.
    const isLink = target instanceof Element && target.matches(`.${classes.quote}`);
    // Who selects what was said, to copy it, would lose that to the note.
    const selected = getSelection();
    if (!isLink && selected?.isCollapsed === false && currentTarget.contains(selected.anchorNode)) return;
    // Who selects words beyond the field's edge is still in it, and the note stays where it is.
    if (!isLink && (isActive || (isWriting && target !== field))) return;
    run('scrollToThreadBlock', { threadId: guid, notifyClient: true });
    // The note has taken the focus from the words that the user goes on with.
    if (isWriting) field.focus();
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the quote inside is the button for it
    <li className={classes.thread} aria-current={isActive || undefined} onClick={open}>
      <div className={classes.head}>
        {/* Who looks the words up amid an answer goes on with that. */}
        <button type="button" className={classes.quote} onMouseDown={event => event.preventDefault()}>
          {quoteLabel(thread.quoteType, thread.quote)}
        </button>
        {isEditable && (
          <Tool
            icon={isResolved ? editorIcons.undo : commonIcons.check}
            label={isResolved ? 'Comment reopen' : 'Comment resolve'}
            onClick={event => {
              const view = getEditorInstance()?.view;
              // Open, it would show nowhere once its words are gone: it stays here, and one is told why.
              if (isResolved && view && !findThread(view.state.doc, guid)) {
                run('scrollToThreadBlock', { threadId: guid });
                return;
              }
              leaveByKey(event, guid);
              run(isResolved ? 'reOpenThread' : 'resolveThread', { threadId: guid });
            }}
          />
        )}
      </div>
      {comments?.map(comment => (
        <Comment key={comment.guid} thread={thread} comment={comment} />
      ))}
      {isEditable && !isResolved && (
        <CommentEditor
          draftKey={guid}
          threadId={guid}
          isResting={!isActive}
          placeholder={kordoL10n.t('Comment reply')}
          onSend={(text, atMentionUsers) =>
            sendComment('replyThread', { threadId: guid, text, atMentionUsers })
          }
        />
      )}
    </li>
  );
}
