import { useEffect, useState } from 'react';
import classes from './counter.module.css';

export interface CounterBadgeProps {
  count: number;
  /** Of the on-screen keyboard, as the host reports it: the badge stands above it. */
  keyboardHeight?: number;
  onClick: () => void;
}

const scrollOffset = () => window.scrollY;

/** The note's character count at the bottom of the page. */
export function CounterBadge({ count, keyboardHeight, onClick }: CounterBadgeProps) {
  const [offset, setOffset] = useState(scrollOffset);
  const [height, setHeight] = useState(() => document.documentElement.offsetHeight);
  useEffect(() => {
    const onScroll = () => setOffset(scrollOffset());
    const onResize = () => setHeight(document.documentElement.offsetHeight);
    window.addEventListener('scroll', onScroll);
    window.addEventListener('resize', onResize);
    return () => {
      window.removeEventListener('scroll', onScroll);
      window.removeEventListener('resize', onResize);
    };
  }, []);
  const place = keyboardHeight
    ? { position: 'absolute' as const, top: height - keyboardHeight + offset - 40 }
    : { position: 'fixed' as const, bottom: 0 };
  return (
    <button type="button" className={classes.container} style={place} onClick={onClick}>
      <span className={classes.counter}>{count} 字符</span>
    </button>
  );
}
