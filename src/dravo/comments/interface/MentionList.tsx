/*
 * Draws the people a mention may mean in a portal on the body, below the mention or above it where
 * the window has no room. It holds no selection: pointer moves and clicks report an index, and the
 * owner passes the selected one back in.
 */
import { useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import type { TargetRect } from '../../../common/ui/tooltip/placeTooltip';
import { Avatar } from '../../base/components/Avatar';
import type { Person } from '../../base/editor/CommentingState';
import classes from './people.module.css';

export interface Suggestions {
  users: Person[];
  selectedIndex: number;
  /** Where the mention stands in the page. */
  rect: TargetRect;
}

interface MentionListProps extends Suggestions {
  onChange: (index: number) => void;
  onSelect: (index: number) => void;
}

const rowHeight = 42;
/**
 * Four rows show at once; further ones are reached by scrolling.
 */
const listHeight = 4 * rowHeight;
const gap = 6;

/** Whom the mention that is being typed may mean. */
export function MentionList({ users, selectedIndex, rect, onChange, onSelect }: MentionListProps) {
  const list = useRef<HTMLDivElement>(null);
  // Scrolls just far enough to show the selected row. From 0, index 5 has its top at 210 and needs
  // at least 210 + 42 - 168 = 84; going back to index 1 then lowers it to 42. A row already in
  // sight moves nothing.
  useLayoutEffect(() => {
    const element = list.current!;
    const top = selectedIndex * rowHeight;
    element.scrollTop = Math.min(Math.max(element.scrollTop, top + rowHeight - listHeight), top);
  }, [selectedIndex]);
  // The rectangle is in page coordinates, so the scroll position is taken off before comparing
  // with the window. The visual viewport also accounts for an on-screen keyboard where it shrinks
  // that viewport.
  const below = rect.y + rect.height + gap;
  const fitsBelow =
    below - window.scrollY + listHeight <= (window.visualViewport?.height ?? window.innerHeight) - 4;
  // Above, a short list must end at the mention, so its real height counts: two users take 84, not
  // 168.
  const top = fitsBelow ? below : rect.y - gap - Math.min(users.length * rowHeight, listHeight);
  return createPortal(
    <div
      ref={list}
      role="listbox"
      className={classes.list}
      style={{ left: Math.max(rect.x, 4), top, maxHeight: listHeight }}
      onMouseDown={event => event.preventDefault()}
    >
      {users.map(({ username, name, email, initial, color, photoUrl }, i) => (
        // biome-ignore lint/a11y: the text area keeps the focus, and takes the keys.
        <div
          key={username}
          role="option"
          aria-selected={i === selectedIndex}
          className={classes.row}
          style={{ height: rowHeight }}
          onMouseMove={() => i !== selectedIndex && onChange(i)}
          onClick={() => onSelect(i)}
        >
          <Avatar className={classes.avatar} {...{ initial, color, photoUrl }} />
          <div>
            <div className={classes.title}>{name}</div>
            {email && <div className={classes.subtitle}>{email}</div>}
          </div>
        </div>
      ))}
    </div>,
    document.body,
  );
}
