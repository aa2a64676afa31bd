import type { Mark, MarkType, Node, ResolvedPos } from 'prosemirror-model';
import type { ResolvedRange } from './findNodes';

export function markAttrInSet(
  marks: Mark | readonly Mark[],
  type: MarkType,
  name: string,
): string | undefined {
  const list: readonly Mark[] = Array.isArray(marks) ? marks : [marks];
  return type.isInSet(list)?.attrs[name];
}

export interface MarkExtent {
  from: number;
  to: number;
  mark: Mark;
}

/** The run of neighbours around the position that carry the same mark: a whole link, say. */
export function markExtentAt($pos: ResolvedPos | null | undefined, type: MarkType): MarkExtent | null {
  const parent = $pos?.parent;
  if (!$pos || !parent?.childCount) return null;
  const index = Math.min($pos.index(), parent.childCount - 1);
  const mark = type.isInSet(parent.child(index).marks);
  if (!mark) return null;
  const carries = (at: number) => mark.isInSet(parent.child(at).marks);
  let first = index;
  while (first > 0 && carries(first - 1)) first--;
  let last = index;
  while (last < parent.childCount - 1 && carries(last + 1)) last++;
  return { from: $pos.posAtIndex(first), to: $pos.posAtIndex(last + 1), mark };
}

/** Whether the test holds for every text in the ranges; nothing when they have none. It stops at the first that fails. */
function everyText(ranges: readonly ResolvedRange[], test: (text: Node) => boolean): boolean | undefined {
  let holds: boolean | undefined;
  for (const { $from, $to } of ranges) {
    if ($from.pos === $to.pos) continue;
    $from.doc.nodesBetween($from.pos, $to.pos, node => {
      if (holds !== false && node.isText) holds = test(node);
      return holds !== false;
    });
  }
  return holds;
}

/** The attribute that all text in the ranges shares: null when it differs, or without text. */
export function commonMarkAttr(
  ranges: readonly ResolvedRange[],
  type: MarkType,
  name: string,
): string | null | undefined {
  let first: { value?: string } | undefined;
  const isShared = everyText(ranges, ({ marks }) => {
    const value = markAttrInSet(marks, type, name);
    first ??= { value };
    return value === first.value || (!value && !first.value);
  });
  return isShared ? first?.value : null;
}

export function rangesAllHaveMark(
  ranges: readonly ResolvedRange[],
  wanted: MarkType | ((mark: Mark) => boolean),
): boolean {
  const fits = typeof wanted === 'function' ? wanted : ({ type }: Mark) => type === wanted;
  return everyText(ranges, ({ marks }) => marks.some(fits)) ?? false;
}

/** Whether all text in the ranges carries the same marks. */
export function rangesShareMarks(ranges: readonly ResolvedRange[]): boolean {
  let first: readonly Mark[] | undefined;
  const isShared = everyText(ranges, ({ marks }) => {
    first ??= marks;
    return marks.length === first.length && first.every(mark => mark.isInSet(marks));
  });
  return isShared ?? false;
}
