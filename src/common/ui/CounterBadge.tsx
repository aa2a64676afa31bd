import { useEffect, useState } from 'react';
import classes from './counter.module.css';

export interface CounterBadgeProps {
  count: number;
  locale: string;
  /** Of the on-screen keyboard, as the host reports it: the badge stands above it. */
  keyboardHeight?: number;
  onClick: () => void;
}

const pagePlace = () => ({ offset: window.scrollY, height: window.innerHeight });

/** The note's character count at the bottom of the page. */
export function CounterBadge({ count, locale, keyboardHeight, onClick }: CounterBadgeProps) {
  const [{ offset, height }, setPlace] = useState(pagePlace);
  const hasKeyboard = Boolean(keyboardHeight);
  useEffect(() => {
    // Without a keyboard the badge stays at the bottom by itself.
    if (!hasKeyboard) return;
    const follow = () => setPlace(pagePlace());
    follow();
    for (const move of ['scroll', 'resize']) window.addEventListener(move, follow);
    return () => {
      for (const move of ['scroll', 'resize']) window.removeEventListener(move, follow);
    };
  }, [hasKeyboard]);
  const place = keyboardHeight
    ? { position: 'absolute' as const, top: height - keyboardHeight + offset - 40 }
    : { position: 'fixed' as const, bottom: 0 };
  const unit = locale.startsWith('zh') ? '字符' : count === 1 ? 'character' : 'characters';
  return (
    <button
      type="button"
      className={classes.container}
      style={place}
      // Who looks at the count goes on writing.
      onMouseDown={event => event.preventDefault()}
      onClick={onClick}
    >
      <span className={classes.counter}>
        {count} {unit}
      </span>
    </button>
  );
}
