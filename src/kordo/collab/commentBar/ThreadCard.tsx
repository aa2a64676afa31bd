import { type MouseEvent, useState } from 'react';
import { sourceRuns } from '../../../common/trust/addresses';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';
import { type CommentInfo, currentUserId, type ThreadInfo } from '../comments/threadRecords';
import { CommentEditor } from './CommentEditor';
import classes from './commentBar.module.css';
import { quoteLabel } from './quoteLabel';
import { sendComment } from './sendComment';

const run = (name: string, value: object) => getEditorInstance()?.execCommand(name, value);

function Tool({ icon, label, onClick }: { icon: IconSymbol; label: string; onClick: () => void }) {
  const name = kordoL10n.t(label);
  return (
    <button
      type="button"
      className={classes.tool}
      title={name}
      aria-label={name}
      onClick={event => {
        event.stopPropagation();
        onClick();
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

/** A comment may have no time, or one that is none. */
function Time({ at }: { at: number }) {
  const locale = useStoreValue(state => state.client.locale).replace('_', '-') || undefined;
  const time = new Date(at);
  if (Number.isNaN(time.getTime())) return null;
  const isToday = time.toDateString() === new Date().toDateString();
  return (
    <time dateTime={time.toISOString()}>
      {time.toLocaleString(locale, isToday ? { timeStyle: 'short' } : { month: 'short', day: 'numeric' })}
    </time>
  );
}

function Comment({ threadId, comment }: { threadId: string; comment: CommentInfo }) {
  const [isEdited, setEdited] = useState(false);
  const { guid, author, nickname, createTime, text, mentions = [] } = comment;
  const ids = { threadId, commentId: guid };
  return (
    <div className={classes.comment}>
      <div className={classes.author}>
        <Avatar {...comment} />
        <b>{nickname}</b>
        <Time at={createTime} />
        {author === currentUserId() && (
          <span className={classes.tools}>
            <Tool icon={commonIcons.pencil} label="Edit" onClick={() => setEdited(true)} />
            <Tool icon={commonIcons.trash} label="Delete" onClick={() => run('deleteComment', ids)} />
          </span>
        )}
      </div>
      {isEdited ? (
        <CommentEditor
          autoFocus
          draftKey={`edit ${guid}`}
          initial={{ text, picked: mentions }}
          placeholder={kordoL10n.t('Comment write')}
          onCancel={() => setEdited(false)}
          onSend={(changed, atMentionUsers) => {
            const refusal = sendComment('editComment', { ...ids, text: changed, atMentionUsers });
            if (!refusal) setEdited(false);
            return refusal;
          }}
        />
      ) : (
        <p>{text}</p>
      )}
    </div>
  );
}

/** One thread; the active one can be answered. */
export function ThreadCard({ thread, isActive }: { thread: ThreadInfo; isActive: boolean }) {
  const { guid, comments } = thread;
  const open = ({ target }: MouseEvent) => {
    if (isActive) return;
    run('scrollToThreadBlock', { threadId: guid, notifyClient: true });
    // The note has taken the focus from the reply that the user wants to go on with.
    if (target instanceof HTMLTextAreaElement) target.focus();
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the quote inside is the button for it
    <li className={classes.thread} aria-current={isActive || undefined} onClick={open}>
      <div className={classes.head}>
        <button type="button" className={classes.quote}>
          {quoteLabel(thread.quoteType, thread.quote)}
        </button>
        <Tool
          icon={commonIcons.check}
          label="Comment resolve"
          onClick={() => run('resolveThread', { threadId: guid })}
        />
      </div>
      {comments?.map(comment => (
        <Comment key={comment.guid} threadId={guid} comment={comment} />
      ))}
      <CommentEditor
        draftKey={guid}
        isResting={!isActive}
        placeholder={kordoL10n.t('Comment reply')}
        onSend={(text, atMentionUsers) =>
          sendComment('replyThread', { threadId: guid, text, atMentionUsers })
        }
      />
    </li>
  );
}
