/*
 * Checks the node names in a dragged slice, nested ones included, against an allowed and a blocked
 * list, of which the allowed one wins once it names something.
 */
import type { Slice } from 'prosemirror-model';

export interface DropRules {
  /** Comma-separated node type names, or "all". */
  allowedDropNodes?: string | null;
  blockedDropNodes?: string | null;
}

/** Whether a place takes a dragged slice; without one, files are being dragged. */
export function canDropSlice(
  slice: Slice | null | undefined,
  { allowedDropNodes, blockedDropNodes }: DropRules,
): boolean {
  if (allowedDropNodes === 'all') return true;
  if (blockedDropNodes === 'all') return false;
  const names = (list?: string | null) =>
    list
      ? list
          .split(',')
          .map(name => name.trim())
          .filter(Boolean)
      : [];
  const allowed = names(allowedDropNodes);
  const blocked = names(blockedDropNodes);
  if (!slice) return allowed.includes('file');
  if (slice.content.childCount === 0) return false;
  let fits = true;
  slice.content.descendants(node => {
    if (allowed.length ? !allowed.includes(node.type.name) : blocked.includes(node.type.name)) fits = false;
    // False keeps the walk out of this node's children, but its siblings still come up; nothing
    // sets the result back to true.
    return fits;
  });
  return fits;
}
