import { useLayoutEffect, useRef } from 'react';
import { twoDigits } from '../../base/dates/clockTime';

const itemHeight = 40;

interface TimeWheelProps {
  label: string;
  /** It offers the numbers below this one. */
  count: number;
  value: number;
  onChange: (value: number) => void;
}

/** Numbers that are turned with the finger: the one in the middle is chosen. */
export function TimeWheel({ label, count, value, onChange }: TimeWheelProps) {
  const wheel = useRef<HTMLDivElement>(null);
  const turned = useRef<number>(undefined);
  const inMiddle = ({ scrollTop }: Element) =>
    Math.min(Math.max(Math.round(scrollTop / itemHeight), 0), count - 1);
  useLayoutEffect(() => {
    const { current } = wheel;
    // A wheel that is being turned is where it says: to set it would stop it.
    if (current && value !== turned.current) current.scrollTop = value * itemHeight;
    turned.current = value;
  }, [value]);
  return (
    <div
      ref={wheel}
      className="time-wheel"
      role="listbox"
      aria-label={label}
      onScroll={({ currentTarget }) => {
        const item = inMiddle(currentTarget);
        if (item === turned.current) return;
        turned.current = item;
        onChange(item);
      }}
    >
      {Array.from({ length: count }, (_, item) => (
        <button
          key={twoDigits(item)}
          type="button"
          role="option"
          aria-selected={item === value}
          onClick={() => onChange(item)}
        >
          {twoDigits(item)}
        </button>
      ))}
    </div>
  );
}
