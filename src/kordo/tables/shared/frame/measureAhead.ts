import { putOffLayout } from '../../../base/geometry/pendingLayout';
import { whenIdle } from '../../../base/views/VisibilityObserver';

const perSlice = 10;

const waiting = new Map<HTMLElement, (height: number) => void>();

function measure(count: number): void {
  const slice = [...waiting].slice(0, count);
  // To ask is enough. If the box were shown for it, a press before the next frame would miss all cells.
  const heights = slice.map(([box]) => box.querySelector('table')!.offsetHeight);
  for (const [i, [box, tell]] of slice.entries()) {
    waiting.delete(box);
    // A folded table has none.
    if (heights[i]) tell(heights[i]);
  }
}

const measureAll = () => measure(waiting.size);

function measureSome(): void {
  measure(perSlice);
  if (waiting.size) whenIdle(measureSome);
}

/**
 * The browser passes over a table that is out of sight, and so doesn't know its height. Each is laid out once
 * while the page is idle: else it would grow when it is first seen, and move all that follows.
 */
export function measureAhead(box: HTMLElement, tell: (height: number) => void): void {
  if (!waiting.size) whenIdle(measureSome);
  waiting.set(box, tell);
  putOffLayout(measureAll);
}
