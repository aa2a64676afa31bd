import { useEffect, useRef, useState } from 'react';

export interface Present<T> {
  item: T;
  /** It has gone from the list and is shown on while it leaves. */
  leaving: boolean;
}

/** Keeps what leaves a list on screen for as long as its leaving takes. */
export function useLeaving<T>(
  items: readonly T[],
  keyOf: (item: T) => string,
  milliseconds: number,
): Present<T>[] {
  const [gone, setGone] = useState<readonly T[]>([]);
  const last = useRef(items);
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>());
  const keys = new Set(items.map(keyOf));

  useEffect(() => {
    const now = new Set(items.map(keyOf));
    const left = last.current.filter(item => !now.has(keyOf(item)));
    last.current = items;
    if (left.length === 0) return;
    setGone(before => [...before, ...left]);
    const timer = setTimeout(() => {
      timers.current.delete(timer);
      setGone(before => before.filter(item => !left.includes(item)));
    }, milliseconds);
    timers.current.add(timer);
  }, [items, keyOf, milliseconds]);

  useEffect(() => {
    const running = timers.current;
    return () => running.forEach(clearTimeout);
  }, []);

  return [
    ...gone.filter(item => !keys.has(keyOf(item))).map(item => ({ item, leaving: true })),
    ...items.map(item => ({ item, leaving: false })),
  ];
}
