/*
 * Lays out the threads of a note beside its text and offers the button that begins a comment.
 * Cards and column work in a loop: each card reports its height, the column keeps it by thread id,
 * placeCards turns the heights into tops, and the tops go back to the cards as props. A ref
 * carries the anchor and the collapsed state from one render to the next. The lower end of the
 * last card then decides how much padding the note gets.
 */
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import type { CommentUiState } from '../../base/editor/CommentingState';
import { loc } from '../../base/l10n/loc';
import { ColumnContext } from './ColumnContext';
import { CommentArchive } from './CommentArchive';
import { commentIcons } from './commentIcons';
import classes from './comments.module.css';
import { placeCards } from './placeCards';
import { sendComment } from './sendComment';
import { ThreadCard } from './ThreadCard';

const leastRoomBelow = 64;

/** Lengthens the note so far that one can scroll to the last card. */
function useRoomBelow(field: HTMLElement, bottom: number): void {
  // With a bottom of 1000, a field 900 high and a window of 800, overflow is 1000 + 64 - 900 =
  // 164; an own padding of 20 counts as 64, so the note gets 228px. A bottom of 0, as without
  // threads, changes nothing. The cleanup runs before the next measurement, so padding added
  // earlier isn't counted twice.
  useLayoutEffect(() => {
    const overflow = bottom && bottom + leastRoomBelow - Math.max(field.scrollHeight, window.innerHeight);
    if (overflow <= 0) return;
    const { paddingBottom: own } = field.style;
    const padding = Math.max(leastRoomBelow, Number.parseFloat(getComputedStyle(field).paddingBottom));
    const raised = `${Math.round(padding + overflow)}px`;
    field.style.paddingBottom = raised;
    return () => {
      // The host may have set its own meanwhile.
      if (field.style.paddingBottom === raised) field.style.paddingBottom = own;
    };
  }, [field, bottom]);
}

/** The threads of a shared note, each beside its text. */
export function CommentColumn({
  threads,
  user,
  collapsed,
  compact,
  readonly,
  focusY,
  archive,
  field,
  findMentions,
  drafts,
}: CommentUiState) {
  const [heights, setHeights] = useState<ReadonlyMap<string, number>>(new Map());
  // Answering the same map for a known height lets React skip the render; otherwise report and
  // render could go on in turn. The callback must stay the same function, since the cards'
  // measuring effect depends on it.
  const updateHeight = useCallback(
    ({ id, height }: { id: string; height: number }) =>
      setHeights(known => (known.get(id) === height ? known : new Map(known).set(id, height))),
    [],
  );
  const context = useMemo(() => ({ findMentions, drafts }), [findMentions, drafts]);

  // The cards stay where they are when the caret leaves a thread.
  const last = useRef({ anchor: -1, collapsed });
  const active = threads.findIndex(thread => thread.active);
  // An anchor from before a change of the collapsed state is dropped. The minimum keeps it within
  // a list that has become shorter, and gives -1 for an empty one.
  const remembered =
    last.current.collapsed === collapsed ? Math.min(last.current.anchor, threads.length - 1) : -1;
  const areBubbles = collapsed || compact;
  let anchor = active >= 0 ? active : remembered;
  let { offsets, bottom } = placeCards(threads, anchor, heights, areBubbles);
  // Above the page's top nobody could reach a card.
  if (active < 0 && offsets.get(threads[0]?.id)! < 0) {
    // Without an anchor the cards are placed from the first one downwards, so none is pushed up by
    // those below it. An empty list doesn't come here, as undefined < 0 is false.
    anchor = -1;
    ({ offsets, bottom } = placeCards(threads, anchor, heights, areBubbles));
  }
  // Written while rendering, so a fallback to -1 is remembered too and the cards don't jump back
  // at the next render.
  last.current = { anchor, collapsed };
  useRoomBelow(field, bottom);

  return (
    <ColumnContext value={context}>
      <div className={`commentscontainer ${classes.comments}`}>
        {Boolean(focusY) && (
          <button
            type="button"
            className={classes.adder}
            style={{ top: focusY! - 4, right: !threads.length ? 12 : areBubbles ? 52 : 260 }}
            aria-label={loc.t('Add a comment')}
            onMouseDown={event => {
              // Keeps the press from moving the focus out of the note. The comment is sent here
              // already, so the click handler answers only clicks with a detail of 0, those of the
              // keyboard; otherwise a mouse click would send twice.
              event.preventDefault();
              sendComment();
            }}
            onClick={({ detail }) => detail === 0 && sendComment()}
          >
            <Icon icon={commentIcons.add} />
          </button>
        )}
        {threads.map(({ id, comments, active, draftKey }) => (
          <ThreadCard
            key={draftKey ?? id}
            {...{ id, comments, active, draftKey, collapsed, readonly, user, updateHeight }}
            compact={compact && !active}
            top={offsets.get(id)}
            floating
          />
        ))}
        {archive && <CommentArchive {...archive} user={user} />}
      </div>
    </ColumnContext>
  );
}
