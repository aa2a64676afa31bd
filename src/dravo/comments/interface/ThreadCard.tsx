/*
 * Renders one thread, as an open card or as a bubble, for the column or for the archive. In the
 * column it measures itself, reports the height through updateHeight and is given its top in
 * return. It changes no thread itself: clicks become requests, and the outcome comes back as new
 * props. Whether a box for writing is added depends on the user, the active state and the comments
 * already there.
 */
import { type MouseEvent, memo, useLayoutEffect, useRef } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import type { CommentRecord, UserRecord } from '../../base/editor/CommentingState';
import { loc } from '../../base/l10n/loc';
import type { CommentRequest } from '../Comment';
import { CommentCard, keepFocus } from './CommentCard';
import { commentIcons } from './commentIcons';
import classes from './comments.module.css';
import { sendComment } from './sendComment';

interface ThreadCardProps {
  id: string;
  comments: CommentRecord[];
  draftKey?: string;
  active?: boolean;
  collapsed?: boolean;
  compact?: boolean;
  readonly?: boolean;
  /** In the column. */
  floating?: boolean;
  archive?: boolean;
  user: UserRecord | null;
  /** None for a thread whose text is gone. */
  top?: number;
  updateHeight?: (report: { id: string; height: number }) => void;
}

/**
 * Stops the click at the button. It would otherwise go on to the article, and collapsing a card
 * that isn't active would also highlight its thread.
 */
const sending = (request: CommentRequest) => (event: MouseEvent) => {
  event.stopPropagation();
  sendComment(request);
};

/**
 * The memo spares cards whose props are unchanged, which works only while the owner passes the
 * same arrays and functions again.
 */
export const ThreadCard = memo(function ThreadCard(props: ThreadCardProps) {
  const { id, comments, collapsed, compact, readonly, floating, archive, user, top, updateHeight } = props;
  // In the archive no thread counts as active, so none offers a reply there.
  const active = props.active && !archive;
  const card = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const element = card.current;
    // Without updateHeight, as when nobody places the card, nothing is measured.
    if (!element || !updateHeight) return;
    // On a narrow page the open card stands below its text.
    const report = () =>
      updateHeight({
        id,
        height: element.offsetHeight + Number.parseFloat(getComputedStyle(element).marginTop),
      });
    // Follows later changes of size, such as a growing text area. The direct report after it gives
    // the first height before the browser paints, so the card isn't seen at a place reckoned
    // without it. As offsetHeight leaves out the margin, that is added: 120 high with a margin of
    // 8 reports 128.
    const sizes = new ResizeObserver(report);
    sizes.observe(element);
    report();
    return () => sizes.disconnect();
  }, [id, updateHeight]);

  const isOpen = !collapsed && !compact;
  // Undefined for a thread that has no comment yet. Then there is no toolbar, and the box below
  // writes the first comment under the draft key given in the props instead of the thread's id.
  const [first] = comments;
  // While one of the comments is being edited there is no reply box, so a thread shows one place
  // to write at a time.
  const mayWrite = user && active && !readonly && !comments.some(({ editing }) => editing);
  const states = { floating, collapsed, compact, active };
  // The names of the states double as keys of the style sheet; renaming one here without its class
  // loses the style.
  const names = Object.entries(states).flatMap(([name, isOn]) => (isOn ? [classes[name]] : []));
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the bubble is its button.
    <article
      ref={card}
      className={[classes.thread, ...names].join(' ')}
      style={floating ? { top } : undefined}
      onClick={() => !active && !archive && sendComment({ action: 'highlight', threadId: id })}
    >
      {archive ? (
        <div className={classes.toolbar}>
          {first.selectedText && <blockquote className={classes.highlight}>{first.selectedText}</blockquote>}
          {first.resolved && top !== undefined && (
            <button
              type="button"
              className={classes.reopen}
              onClick={sending({ action: 'reopen', threadId: id })}
            >
              {loc.t('Unresolve')}
            </button>
          )}
        </div>
      ) : (
        first && (
          <div role="toolbar" className={classes.toolbar}>
            {active && isOpen && !readonly && !first.resolved && (
              <button
                type="button"
                className={classes.resolve}
                onMouseDown={keepFocus}
                onClick={sending({ action: 'resolve', threadId: id })}
              >
                {loc.t('Resolve')}
              </button>
            )}
            <button
              type="button"
              className={classes.bubble}
              data-count={comments.length}
              aria-label={loc.t(isOpen ? 'Hide comments' : 'Show comments')}
              onMouseDown={keepFocus}
              onClick={isOpen ? sending({ action: 'collapse' }) : undefined}
            >
              <Icon icon={commentIcons.bubble} size={16} />
            </button>
          </div>
        )
      )}
      {isOpen &&
        comments.map(comment => (
          <CommentCard
            key={comment.id}
            {...comment}
            photoUrl={comment.editable ? user?.photoUrl : undefined}
            editable={comment.editable && !archive && !readonly}
            threadId={id}
          />
        ))}
      {isOpen && mayWrite && (
        <CommentCard
          name={user.name}
          initial={user.initial}
          color={user.color}
          photoUrl={user.photoUrl}
          threadId={id}
          creating
          initiater={!first}
          draftKey={first ? id : props.draftKey}
        />
      )}
    </article>
  );
});
