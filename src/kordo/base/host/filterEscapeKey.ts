import { noteLives } from '../editor/noteLives';
import { HostNotifier } from './hostNotifier';

type Taker = 'formatPainter' | 'insertMenu';

const takers = new Set<Taker>();
let untie: (() => void) | undefined;

function giveBack(): void {
  for (const taker of takers) filterEscapeKey(taker, false);
}

/** Tells the host whether the page wants the Escape key: while anything here does, and no longer than its note. */
export function filterEscapeKey(taker: Taker, esc: boolean): void {
  const wasTaken = takers.size > 0;
  if (esc) takers.add(taker);
  else takers.delete(taker);
  if (takers.size > 0 === wasTaken) return;
  untie?.();
  HostNotifier.send('filterKeyDown', { esc });
  untie = esc ? noteLives.current.onEnd(giveBack) : undefined;
}
