import { useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';
import { decodeBase64Text } from '../../base/utils/textCodecUtils';
import { type CommentInfo, currentUserId, type ThreadInfo } from '../comments/threadRecords';
import { CommentEditor } from './CommentEditor';
import classes from './commentBar.module.css';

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

function Comment({ threadId, comment }: { threadId: string; comment: CommentInfo }) {
  const [isEdited, setEdited] = useState(false);
  const locale = useStoreValue(state => state.client.locale).replace('_', '-') || undefined;
  const { guid, author, nickname, createTime, text, mentions = [] } = comment;
  const time = new Date(createTime);
  const isToday = time.toDateString() === new Date().toDateString();
  const shown = time.toLocaleString(
    locale,
    isToday ? { timeStyle: 'short' } : { month: 'short', day: 'numeric' },
  );
  const ids = { threadId, commentId: guid };
  return (
    <div className={classes.comment}>
      <div className={classes.author}>
        <b>{nickname}</b>
        <time dateTime={time.toISOString()}>{shown}</time>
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
          text={text}
          placeholder={kordoL10n.t('Comment write')}
          onCancel={() => setEdited(false)}
          onSend={(changed, mentioned) => {
            // Whom the comment names keeps the mention, also where the host no longer offers them.
            const kept = mentions.filter(({ nickname }) => changed.includes(`@${nickname}`));
            const atMentionUsers = [
              ...new Map([...kept, ...mentioned].map(user => [user.userId, user])).values(),
            ];
            run('editComment', { ...ids, text: changed, atMentionUsers });
            setEdited(false);
          }}
        />
      ) : (
        <p>{text}</p>
      )}
    </div>
  );
}

/** What the thread is about, in a line. */
function quoteText({ quoteType, quote }: ThreadInfo): string {
  if (quoteType === 'text') return quote;
  try {
    if (quoteType === 'mathblock') return decodeBase64Text(quote);
  } catch {
    return quoteType;
  }
  // Files say their hash before their name.
  return quote.split('|').at(-1) || quoteType;
}

/** One thread; the active one can be answered. */
export function ThreadCard({ thread, isActive }: { thread: ThreadInfo; isActive: boolean }) {
  const { guid, comments } = thread;
  const open = () => !isActive && run('scrollToThreadBlock', { threadId: guid, notifyClient: true });
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the quote inside is the button for it
    <li className={classes.thread} aria-current={isActive || undefined} onClick={open}>
      <div className={classes.head}>
        <button type="button" className={classes.quote}>
          {quoteText(thread)}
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
      {isActive && (
        <CommentEditor
          placeholder={kordoL10n.t('Comment reply')}
          onSend={(text, atMentionUsers) => run('replyThread', { threadId: guid, text, atMentionUsers })}
        />
      )}
    </li>
  );
}
