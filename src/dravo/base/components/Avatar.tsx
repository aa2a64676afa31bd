/*
 * Draws a round trip of props into a span, with a second span for the photo when there is an
 * address for it.
 */
import type { MouseEventHandler } from 'react';
import classes from './avatar.module.css';
import { avatarAddress } from './avatarAddress';

interface AvatarProps {
  initial?: string;
  color?: string;
  photoUrl?: string;
  className?: string;
  onMouseOver?: MouseEventHandler;
  onMouseOut?: MouseEventHandler;
  onClick?: MouseEventHandler;
}

/** A person's picture, or the first letters of the name. */
export function Avatar({ initial = '', color, photoUrl, className = '', ...listeners }: AvatarProps) {
  // The initial goes out as an attribute, not as text in the span. `JSON.stringify` quotes the
  // address, so that a bracket or a quote in it doesn't end the `url()`.
  return (
    <span
      className={`${classes.avatar} ${className}`}
      style={{ backgroundColor: color }}
      data-initial={initial}
      {...listeners}
    >
      {photoUrl && (
        <span
          className={classes.photo}
          style={{ backgroundImage: `url(${JSON.stringify(avatarAddress(photoUrl))})` }}
        />
      )}
    </span>
  );
}
