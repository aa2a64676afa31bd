import { type ReactNode, useEffect, useRef, useState } from 'react';

/** So many at a time: a search may find thousands, and each card costs something. */
const portion = 60;

interface GraduallyProps<Item> {
  items: readonly Item[];
  draw: (item: Item) => ReactNode;
}

/** The entries of a list, drawn a little ahead of the reader. */
export function Gradually<Item>({ items, draw }: GraduallyProps<Item>) {
  const [count, setCount] = useState(portion);
  const end = useRef<HTMLLIElement>(null);
  const isLonger = items.length > count;
  useEffect(() => {
    if (!isLonger) return;
    const observer = new IntersectionObserver(
      entries => entries.some(({ isIntersecting }) => isIntersecting) && setCount(count + portion),
      { root: end.current!.closest('#scrollWrapper'), rootMargin: '1000px' },
    );
    observer.observe(end.current!);
    return () => observer.disconnect();
  }, [isLonger, count]);
  return (
    <>
      {items.slice(0, count).map(draw)}
      {isLonger && <li ref={end} aria-hidden />}
    </>
  );
}
