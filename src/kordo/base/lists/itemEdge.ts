import type { Selection } from 'prosemirror-state';
import { isLi } from './listItems';

/** The place below or above the item, where the caret stands at the end or start of its text. */
export function itemEdge({ $from, empty }: Selection): number | null {
  const depth = $from.depth - 1;
  const { parent, parentOffset } = $from;
  if (!empty || depth < 1 || !isLi($from.node(depth)) || !parent.content.size) return null;
  if (parentOffset === parent.content.size && $from.indexAfter(depth) === $from.node(depth).childCount)
    return $from.after(depth);
  return parentOffset === 0 && $from.index(depth) === 0 ? $from.before(depth) : null;
}
