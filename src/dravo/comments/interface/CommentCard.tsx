/*
 * Draws one comment: an avatar, a line with name and time, and a CommentEditor for the text. The
 * line is left out while the comment is being edited or newly written. Its menu button, shown only
 * on editable comments, opens nothing itself but sends a request with a place on the screen.
 */
import type { MouseEvent } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { useToday } from '../../../common/ui/useToday';
import { Avatar } from '../../base/components/Avatar';
import type { CommentRecord } from '../../base/editor/CommentingState';
import { loc } from '../../base/l10n/loc';
import { CommentEditor, type CommentEditorProps } from './CommentEditor';
import classes from './comments.module.css';
import { commentTime } from './commentTime';
import { sendComment } from './sendComment';

/** Whoever writes in the note goes on there. */
export const keepFocus = (event: MouseEvent) => event.preventDefault();

/**
 * The record is partial because a comment that is still being written has none yet.
 */
type CommentCardProps = Partial<CommentRecord> & CommentEditorProps & { photoUrl?: string };

export function CommentCard({ name, initial, color, photoUrl, updated, editable, ...box }: CommentCardProps) {
  // These four are read from box and not taken out of it, as CommentEditor needs them too.
  const { id, threadId, editing, creating } = box;
  useToday();
  return (
    <div
      className={[classes.comment, creating && classes.new, editing && classes.edit]
        .filter(Boolean)
        .join(' ')}
    >
      <Avatar className={classes.avatar} {...{ initial, color, photoUrl }} />
      {!editing && !creating && (
        <div className={classes.header}>
          <span className={classes.name}>{name}</span>
          <span className={classes.time}>{commentTime(Number(updated))}</span>
          {editable && (
            <button
              type="button"
              className={classes.options}
              aria-label={loc.t('More Actions')}
              onMouseDown={keepFocus}
              onClick={event => {
                // Keeps the click from reaching handlers on the elements around the button.
                event.stopPropagation();
                // The button's lower right corner, measured from the window's edge, is where the
                // menu is asked to open.
                const { right, bottom } = event.currentTarget.getBoundingClientRect();
                sendComment({ action: 'menu', threadId, id, x: right, y: bottom });
              }}
            >
              <Icon icon={commonIcons.more} size={18} />
            </button>
          )}
        </div>
      )}
      {/* Editing begins anew, from the comment's present text. */}
      <CommentEditor key={String(Boolean(editing))} {...box} />
    </div>
  );
}
