import { useEffect, useState } from 'react';

const pageHeight = () => document.documentElement.offsetHeight;

/** A strip at the window's edge that shows where in the note the search hits are. */
export function HighlightBar({ positions }: { positions: { top: number }[][] }) {
  const [height, setHeight] = useState(window.innerHeight);
  useEffect(() => {
    const measure = () => setHeight(window.innerHeight);
    window.addEventListener('resize', measure);
    return () => window.removeEventListener('resize', measure);
  }, []);
  const tops = positions.filter(boxes => boxes.length).map(([{ top }]) => top);
  const scale = Math.min(1, height / Math.max(pageHeight(), 1));
  return (
    <div className="vq-highlight-bar">
      {[...new Set(tops)].map(top => (
        <i
          key={top}
          className={tops.filter(other => other === top).length > 1 ? 'several' : undefined}
          style={{ top: top * scale }}
        />
      ))}
    </div>
  );
}
