import { type ComponentProps, useEffect, useState } from 'react';

interface MomentaryPanelProps extends ComponentProps<'div'> {
  /** Each new value gets the whole time again. */
  since: unknown;
  /** In milliseconds, without those that the pointer rests on it. */
  shownFor: number;
  onEnd: () => void;
}

/** Says something for a moment. */
export function MomentaryPanel({ since, shownFor, onEnd, ...rest }: MomentaryPanelProps) {
  const [isPointedAt, setPointedAt] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `since` starts the time anew, another function doesn't.
  useEffect(() => {
    if (isPointedAt) return;
    const timer = setTimeout(onEnd, shownFor);
    return () => clearTimeout(timer);
  }, [since, shownFor, isPointedAt]);
  return (
    <div
      role="status"
      // The caret stays in the note.
      onMouseDown={event => event.preventDefault()}
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
      {...rest}
    />
  );
}
