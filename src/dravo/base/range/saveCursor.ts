import { isTextNode } from '../dom/nodeKinds';
import { type RangePoint, selectRange } from './rangePoints';

/** A range that outlives changes of the content around it, by two elements that mark its ends. */
export interface SavedCursor {
  start: HTMLElement;
  end: HTMLElement;
  collapsed: boolean;
  /** Takes the markers out. The range between them, while they are still in the document. */
  restore(): Range | null;
}

/** Splits no text that the point doesn't stand within. */
export function insertAt({ container, offset }: RangePoint, node: Node): void {
  if (!isTextNode(container)) container.insertBefore(node, container.childNodes[offset] ?? null);
  else if (offset === 0) container.before(node);
  else if (offset === container.length) container.after(node);
  else container.splitText(offset).before(node);
}

const removeMarker = (marker: Element) => {
  const { parentNode } = marker;
  marker.remove();
  parentNode?.normalize();
};

export function saveCursor(range: Range | null, root: ParentNode = document): SavedCursor | null {
  if (!range) return null;
  const { collapsed } = range;
  // A save that was never restored leaves its markers.
  for (const left of root.querySelectorAll('vq-cursor')) removeMarker(left);
  const [start, end] = ['start', 'end'].map(side => {
    const marker = document.createElement('vq-cursor');
    marker.id = `vq-cursor-${side}`;
    return marker;
  });
  const from = { container: range.startContainer, offset: range.startOffset };
  insertAt({ container: range.endContainer, offset: range.endOffset }, end);
  if (collapsed) end.before(start);
  else insertAt(from, start);
  const restore = () => {
    // Whoever rewrote the markup made new markers of the same ids.
    const [first, last] = [start, end].map(marker =>
      marker.isConnected ? marker : document.getElementById(marker.id),
    );
    const restored = first && last && document.createRange();
    restored?.setStartAfter(first!);
    restored?.setEndBefore(last!);
    if (first) removeMarker(first);
    if (last) removeMarker(last);
    return restored;
  };
  return { start, end, collapsed, restore };
}

/** Runs a change during which the selection would be lost. */
export function keepingSelection<Result>(range: Range | null, change: () => Result): Result {
  const saved = saveCursor(range);
  const result = change();
  const restored = saved?.restore();
  if (restored) selectRange(restored);
  return result;
}
