/*
 * Shows the archived threads in a dialog with the note's title and a button to close it. The
 * threads, the title and the close callback all come in as props, and the dialog keeps no state of
 * its own. Each thread is drawn by a ThreadCard in its archive form; without any, a line of text
 * says so.
 */
import { memo } from 'react';
import { createPortal } from 'react-dom';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { ArchiveState, UserRecord } from '../../base/editor/CommentingState';
import { loc } from '../../base/l10n/loc';
import classes from './archive.module.css';
import { commentIcons } from './commentIcons';
import { ThreadCard } from './ThreadCard';

/** The threads that the column no longer shows: resolved ones, and those whose text is gone. */
export const CommentArchive = memo(function CommentArchive({
  threads,
  title,
  close,
  user,
}: ArchiveState & { user: UserRecord | null }) {
  // The portal puts the dialog into the body, outside the editor's own elements. A click closes it
  // only if it hits the overlay itself, as clicks inside the dialog bubble up with another target.
  // Escape is heard only while the focus is inside, which the focus on the close button sees to
  // from the start.
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the dialog's button does the same.
    <div
      className={classes.overlay}
      onClick={({ target, currentTarget }) => target === currentTarget && close()}
      onKeyDown={({ key }) => key === 'Escape' && close()}
    >
      <div className={classes.archive} role="dialog" aria-label={loc.t('Comment archive')}>
        <div className={classes.header}>
          <div className={classes.wrapper}>
            <h2>{loc.t('Comment archive')}</h2>
            <p>
              <Icon icon={commentIcons.note} size={16} />
              <span>{title}</span>
            </p>
          </div>
          <button
            type="button"
            className={classes['btn-close']}
            aria-label={loc.t('Close')}
            onClick={close}
            // biome-ignore lint/a11y/noAutofocus: the note below it is locked.
            autoFocus
          >
            <Icon icon={commonIcons.close} />
          </button>
        </div>
        <div className={classes.content}>
          {threads.map(({ id, comments, y }) => (
            <ThreadCard key={id} {...{ id, comments, user }} top={y ?? undefined} archive />
          ))}
          {!threads.length && <p className={classes.empty}>{loc.t('No resolved comments')}</p>}
        </div>
      </div>
    </div>,
    document.body,
  );
});
