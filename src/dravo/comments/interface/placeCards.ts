import type { ThreadRecord } from '../../base/editor/CommentingState';

/** A card begins a little above its text. */
const lead = 12;
const gap = 4;
const bubbleHeight = 26;

/**
 * The tops of the cards, and where the last one ends. The anchor stands at its text; the others as near
 * theirs as they can without touching.
 */
export function placeCards(
  threads: readonly Pick<ThreadRecord, 'id' | 'y' | 'active'>[],
  anchor: number,
  heights: ReadonlyMap<string, number>,
  areBubbles: boolean,
): { offsets: Map<string, number>; bottom: number } {
  const offsets = new Map<string, number>();
  const wanted = (i: number) => (threads[i].y ?? 0) - lead;
  const heightOf = (i: number) =>
    areBubbles && i !== anchor ? bubbleHeight : (heights.get(threads[i].id) ?? 0);
  let bottom = 0;
  if (anchor >= 0) {
    offsets.set(threads[anchor].id, wanted(anchor));
    bottom = wanted(anchor) + heightOf(anchor) + gap;
    let limit = wanted(anchor) - (threads[anchor].active ? lead : gap);
    for (let i = anchor - 1; i >= 0; i--) {
      const top = Math.min(wanted(i), limit - heightOf(i));
      offsets.set(threads[i].id, top);
      limit = top - gap;
    }
  }
  for (let i = anchor + 1; i < threads.length; i++) {
    const top = Math.max(wanted(i), bottom);
    offsets.set(threads[i].id, top);
    bottom = top + heightOf(i) + gap;
  }
  return { offsets, bottom };
}
