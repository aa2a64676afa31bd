import type { Transaction } from 'prosemirror-state';
import type { Mappable } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { noteLives } from '../editor/noteLives';

/** A place in the note that outlives changes: it moves along with what stands there. */
export interface KeptRange {
  readonly from: number;
  readonly to: number;
  /** What stood there has been deleted, or the note has gone. The numbers then mean nothing. */
  readonly isGone: boolean;
  /** Nobody needs it any more. */
  drop(): void;
}

class Range implements KeptRange {
  isGone = false;

  constructor(
    public from: number,
    public to: number,
    readonly drop: () => void,
    readonly whenGone?: () => void,
  ) {}

  follow(mapping: Mappable): void {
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
export function followChange(view: EditorView, { docChanged, mapping }: Transaction): void {
  if (!docChanged) return;
  for (const range of rangesOf.get(view) ?? []) {
    range.follow(mapping);
    if (range.isGone) lose(range);
  }
}

/** The view shows another document. */
export function loseRanges(view: EditorView): void {
  for (const range of rangesOf.get(view) ?? []) {
    range.isGone = true;
    lose(range);
  }
}
