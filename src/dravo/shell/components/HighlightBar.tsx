import { useEffect, useState } from 'react';

interface HighlightBarProps {
  positions: { top: number }[][];
  darkMode: boolean;
}

/** A strip at the window's edge that stands for the whole page, with a mark where each search hit is. */
export function HighlightBar({ positions, darkMode }: HighlightBarProps) {
  const [height, setHeight] = useState(window.innerHeight);
  useEffect(() => {
    const measure = () => setHeight(window.innerHeight);
    window.addEventListener('resize', measure);
    return () => window.removeEventListener('resize', measure);
  }, []);
  const hitsByTop = new Map<number, number>();
  for (const [first] of positions) if (first) hitsByTop.set(first.top, (hitsByTop.get(first.top) ?? 0) + 1);
  const ratio = Math.max(document.documentElement.offsetHeight / height, 1);
  return (
    <div className="vq-highlight-bar" style={{ background: darkMode ? '#2A2A2A' : '#faFAFA' }}>
      {[...hitsByTop].map(([top, hits]) => (
        <i key={top} style={{ top: top / ratio, background: hits > 1 ? '#EC7C10' : '#FBB50C' }} />
      ))}
    </div>
  );
}
