import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import type { Mappable } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { noteLives } from '../editor/noteLives';
import { nodeFinderOf } from '../editor/sharedMetas';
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

/** Where the block has come into the note. Another who moves it deletes it in one place and inserts it in another. */
function findInserted(tr: Transaction, block: Node): number | undefined {
  let found: number | undefined;
  for (const { from, to } of changedRanges(tr))
    tr.doc.nodesBetween(from, to, (node, pos) => {
      if (found === undefined && node.eq(block)) found = pos;
      return found === undefined;
    });
  return found;
}

/** What a range says, with a sign for each chip. */
const textIn = (doc: Node, from: number, to: number) => doc.textBetween(from, to, '\n', '\ufffc');

/** Somebody else's Enter leaves one half of a line where it is, and writes the other on a new line above or below. */
function placeInOtherHalf(tr: Transaction, { parent, parentOffset, pos }: ResolvedPos): number | undefined {
  if (!tr.mapping.mapResult(pos).deletedAfter) return;
  const start = tr.mapping.map(pos - parentOffset - 1);
  const { nodeBefore, nodeAfter } = tr.doc.resolve(start);
  const end = start + (nodeAfter?.nodeSize ?? 0);
  const halves: [half: Node | null, at: number, offset: (size: number) => number][] = [
    [nodeBefore, start - (nodeBefore?.nodeSize ?? 0), () => 0],
    [tr.doc.nodeAt(end), end, size => parent.content.size - size],
  ];
  for (const [half, at, offset] of halves) {
    if (!half?.isTextblock) continue;
    const { size } = half.content;
    const from = offset(size);
    const isInside = from >= 0 && parentOffset >= from && parentOffset < from + size;
    if (
      isInside &&
      from + size <= parent.content.size &&
      textIn(parent, from, from + size) === textIn(half, 0, size)
    )
      return at + 1 + parentOffset - from;
  }
}

/**
 * Where a place in a line has gone when somebody else has moved or parted the line, or made something else of it. The
 * steps only tell that another line stands there now.
 */
export function placeInChangedLine(tr: Transaction, pos: number): number | undefined {
  const findNode = nodeFinderOf(tr);
  const $pos = findNode && tr.before.resolve(pos);
  if (!$pos?.parent.isTextblock) return;
  if (!tr.mapping.mapResult($pos.before()).deletedAfter) return placeInOtherHalf(tr, $pos);
  const start = findNode?.($pos.parent);
  const line = typeof start === 'number' ? tr.doc.nodeAt(start) : null;
  return line?.isTextblock ? start! + 1 + Math.min($pos.parentOffset, line.content.size) : undefined;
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
    const findNode = nodeFinderOf(tr);
    if (!this.isGone) {
      const { from, to } = this;
      const node = coveredNode(tr.before, from, to);
      this.map(tr.mapping);
      // What somebody else has put in its place is another.
      this.isGone ||= !!findNode && !!node && tr.mapping.mapResult(from).deletedAfter;
      if (!this.isGone || this.followLine(tr, from, to)) return;
      const around = surroundingsOf(tr.before, from, to);
      this.left = around && { ...around, size: to - from, node };
    }
    const { left } = this;
    if (!left) return;
    const moved = left.node && findNode?.(left.node);
    const node = typeof moved === 'number' && tr.doc.nodeAt(moved);
    if (node) this.comeBack(moved, node.nodeSize);
    else {
      const pos = findInserted(tr, left.block);
      if (pos !== undefined) this.comeBack(pos + left.offset, left.size);
    }
  }

  private followLine(tr: Transaction, from: number, to: number): boolean {
    const [start, end] = [from, to].map(pos => placeInChangedLine(tr, pos));
    if (start === undefined || end === undefined) return false;
    if (textIn(tr.doc, start, end) !== textIn(tr.before, from, to)) return false;
    this.comeBack(start, end - start);
    return true;
  }

  private comeBack(from: number, size: number): void {
    this.from = from;
    this.to = from + size;
    this.isGone = false;
    this.left = undefined;
  }

  private map(mapping: Mappable): void {
    if (this.from === this.to) {
      const { pos, deletedAcross } = mapping.mapResult(this.from, -1);
      this.from = this.to = pos;
      this.isGone = deletedAcross;
      return;
    }
    this.from = mapping.map(this.from, 1);
    this.to = mapping.map(this.to, -1);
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
