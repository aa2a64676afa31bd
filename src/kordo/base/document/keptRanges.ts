import type { Node } from 'prosemirror-model';
import { Selection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { noteLives } from '../editor/noteLives';
import { type FollowedPlace, sharedPlacesOf } from '../editor/sharedMetas';
import { hasRole } from '../schema/nodeRoles';
import { changedRanges } from './selectionRanges';

/** A place in the note that outlives changes: it moves along with what stands there. */
export interface KeptRange {
  readonly from: number;
  readonly to: number;
  /**
   * What stood there has been deleted, or the note has gone. The numbers then mean nothing. Once the block around it
   * comes back, they are right again.
   */
  readonly isGone: boolean;
  /** Nobody needs it any more. */
  drop(): void;
}

/** The block that holds a range, or is it, and how far into the block that begins. */
interface Surroundings {
  block: Node;
  offset: number;
}

function surroundingsOf(doc: Node, from: number, to: number): Surroundings | undefined {
  const $from = doc.resolve(from);
  const { nodeAfter } = $from;
  if (nodeAfter?.isBlock && from + nodeAfter.nodeSize === to) return { block: nodeAfter, offset: 0 };
  const depth = $from.sharedDepth(to);
  return depth ? { block: $from.node(depth), offset: from - $from.before(depth) } : undefined;
}

/** The chip, card or block that a range covers. */
function coveredNode(doc: Node, from: number, to: number): Node | undefined {
  const node = doc.nodeAt(from);
  return node && !node.isText && from + node.nodeSize === to ? node : undefined;
}

/** A file that is cut and pasted is read anew, and has another reference. */
const isSameFile = (node: Node, { type, attrs: { hash, marks } }: Node) =>
  !!hash && node.type === type && node.attrs.hash === hash && node.attrs.marks === marks;

/** Where the block has come into the note. Another who moves it deletes it in one place and inserts it in another. */
function findInserted(tr: Transaction, block: Node): number | undefined {
  let found: number | undefined;
  for (const { from, to } of changedRanges(tr))
    tr.doc.nodesBetween(from, to, (node, pos) => {
      if (found === undefined && (node.eq(block) || isSameFile(node, block))) found = pos;
      return found === undefined;
    });
  return found;
}

/**
 * Where what stood right behind a place is after a change, or with -1 what stood right before it. Somebody else may have
 * moved, joined or parted its line, or made something else of it, where the steps only tell of another line.
 */
export function followText(tr: Transaction, pos: number, side: 1 | -1): FollowedPlace {
  const known = sharedPlacesOf(tr)?.ofText(pos, side);
  if (known) return known;
  const mapped = tr.mapping.mapResult(pos, side);
  return { pos: mapped.pos, isGone: side > 0 ? mapped.deletedAfter : mapped.deletedBefore };
}

/** The same for a caret, which stays with the letter before it. */
export function followCaret(tr: Transaction, pos: number): FollowedPlace {
  const before = followText(tr, pos, -1);
  return before.isGone ? followText(tr, pos, 1) : before;
}

/** Somebody else has parted a box of lines: neither half is what a menu was opened for. */
function isParted(tr: Transaction, pos: number, now: number): boolean {
  const box = tr.before.nodeAt(pos);
  if (!box || !hasRole(box, 'box') || !sharedPlacesOf(tr)) return false;
  const end = now + (tr.doc.nodeAt(now)?.nodeSize ?? 0);
  const first = followText(tr, Selection.near(tr.before.resolve(pos + 1)).from, 1);
  const last = followText(tr, Selection.near(tr.before.resolve(pos + box.nodeSize - 1), -1).to, -1);
  return [first, last].some(text => !text.isGone && (text.pos < now || text.pos > end));
}

/** The same for a node: where it stands now, if anywhere. */
export function followNode(tr: Transaction, pos: number): FollowedPlace & { isParted?: boolean } {
  const mapped = tr.mapping.mapResult(pos, 1);
  if (!mapped.deletedAfter) {
    const isHalf = isParted(tr, pos, mapped.pos);
    return { pos: mapped.pos, isGone: isHalf, isParted: isHalf };
  }
  const node = tr.before.nodeAt(pos);
  const places = sharedPlacesOf(tr);
  const isChanged = !places && !!node && tr.mapping.map(pos + node.nodeSize, -1) > mapped.pos;
  // What somebody else has put in its place is another.
  const now = node && places?.ofNode(node);
  if (typeof now !== 'number') return { pos: mapped.pos, isGone: !isChanged };
  const isHalf = isParted(tr, pos, now);
  return { pos: now, isGone: isHalf, isParted: isHalf };
}

class Range implements KeptRange {
  isGone = false;
  private left?: Surroundings & { size: number; node?: Node };

  constructor(
    public from: number,
    public to: number,
    readonly drop: () => void,
    readonly whenGone?: () => void,
  ) {}

  follow(tr: Transaction): void {
    if (!this.isGone) {
      const { from, to } = this;
      let node = coveredNode(tr.before, from, to);
      // Only when both halves are joined again it is the same.
      if (node && this.followNode(tr)) node = undefined;
      else if (!node) this.followText(tr);
      if (!this.isGone) return;
      const around = surroundingsOf(tr.before, from, to);
      this.left = around && { ...around, size: to - from, node };
    }
    const { left } = this;
    if (!left) return;
    const moved = left.node && sharedPlacesOf(tr)?.ofNode(left.node);
    const node = typeof moved === 'number' && tr.doc.nodeAt(moved);
    if (node) this.comeBack(moved, node.nodeSize);
    else {
      const pos = findInserted(tr, left.block);
      if (pos !== undefined) this.comeBack(pos + left.offset, left.size);
    }
  }

  private comeBack(from: number, size: number): void {
    this.from = from;
    this.to = from + size;
    this.isGone = false;
    this.left = undefined;
  }

  /** Answers whether it was parted. */
  private followNode(tr: Transaction): boolean {
    const { pos, isGone, isParted = false } = followNode(tr, this.from);
    const size = isGone ? 0 : (tr.doc.nodeAt(pos)?.nodeSize ?? 0);
    this.from = pos;
    this.to = pos + size;
    this.isGone = !size;
    return isParted;
  }

  private followText(tr: Transaction): void {
    if (this.from === this.to) {
      const { pos, isGone } = followCaret(tr, this.from);
      this.from = this.to = pos;
      this.isGone = isGone;
      return;
    }
    this.from = followText(tr, this.from, 1).pos;
    this.to = followText(tr, this.to, -1).pos;
    this.isGone = this.to <= this.from;
  }
}

const rangesOf = new WeakMap<EditorView, Set<Range>>();

/**
 * For whatever acts on a place later: a menu, a picker, a preview, an answer of the host. A bare position
 * points elsewhere after the next change above it. `whenGone` runs if what stands there is deleted.
 */
export function keepRange(view: EditorView, from: number, to = from, whenGone?: () => void): KeptRange {
  const ranges = rangesOf.get(view) ?? new Set();
  rangesOf.set(view, ranges);
  const drop = () => {
    ranges.delete(range);
    untie();
  };
  const range = new Range(from, to, drop, whenGone);
  ranges.add(range);
  const untie = noteLives.current.onEnd(() => {
    range.isGone = true;
    ranges.delete(range);
  });
  return range;
}

/** Keeps the place of the node at a position. */
export const keepNode = (view: EditorView, pos: number, whenGone?: () => void): KeptRange =>
  keepRange(view, pos, pos + (view.state.doc.nodeAt(pos)?.nodeSize ?? 0), whenGone);

function lose({ drop, whenGone }: Range): void {
  drop();
  whenGone?.();
}

/** From where the view takes in a transaction, and from nowhere else. */
export function followChange(view: EditorView, tr: Transaction): void {
  if (!tr.docChanged) return;
  for (const range of rangesOf.get(view) ?? []) {
    range.follow(tr);
    // Who closes then has no use for it when it comes back.
    if (range.isGone && range.whenGone) lose(range);
  }
}

/** The view shows another document. */
export function loseRanges(view: EditorView): void {
  for (const range of rangesOf.get(view) ?? []) {
    range.isGone = true;
    lose(range);
  }
}
