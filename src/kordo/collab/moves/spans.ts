import type { Item } from 'yjs';
import { type LetterId, type SharedType, sharedId } from './letters';

/** One change that moved letters or deleted elements. */
export class Move {
  /** How many letters it moved. */
  weight = 0;
  /** It puts a merge right; no user asked for it. */
  isMending = false;
  /** It makes rows follow the columns that others have changed. */
  isAnswer = false;
  /** It made a heading of another line. */
  isHeading = false;
  /** How far the mover knew each writer of what it moved or deleted. */
  readonly seen = new Map<number, number>();

  /** `start` is the clock of the first item that the change wrote, and `end` that behind its last. */
  constructor(
    readonly client: number,
    readonly start: number,
    public end = Number.POSITIVE_INFINITY,
  ) {}

  hasSeen(id: LetterId): boolean {
    const { client, clock } = sharedId(id);
    return clock < (client === this.client ? this.end : (this.seen.get(client) ?? 0));
  }

  hasWritten({ id }: Item): boolean {
    return id.client === this.client && id.clock >= this.start && id.clock < this.end;
  }

  hasMade(type: SharedType | undefined): boolean {
    return !!type?._item && this.hasWritten(type._item);
  }
}

/** Letters in a row that are copies of others in a row. */
export interface Span {
  from: LetterId;
  to: LetterId;
  length: number;
  move: Move;
  /** An undo brought them back; they stood nowhere meanwhile. */
  isReturn: boolean;
}

/** Letters that somebody has locked: `to` is the block that holds them all. */
export type Lock = Span;

/** A letter at the other end of a span. */
export interface Relative {
  id: LetterId;
  span: Span;
}

const shelf = 64;

/** Spans by the letters that they cover at one of their ends. */
export class SpanIndex {
  private readonly shelves = new Map<number, Span[]>();

  constructor(private readonly end: 'from' | 'to') {}

  /** Takes in a span, or what it has grown by from an offset on. */
  add(span: Span, offset = 0): void {
    const start = span[this.end];
    for (let at = Math.floor((start + offset) / shelf); at * shelf < start + span.length; at++) {
      const spans = this.shelves.get(at);
      if (!spans) this.shelves.set(at, [span]);
      else if (spans.at(-1) !== span) spans.push(span);
    }
  }

  get isEmpty(): boolean {
    return !this.shelves.size;
  }

  get all(): Set<Span> {
    return new Set([...this.shelves.values()].flat());
  }

  covering(id: LetterId): Span[] {
    const spans = this.shelves.get(Math.floor(id / shelf)) ?? [];
    return spans.filter(span => id >= span[this.end] && id < span[this.end] + span.length);
  }
}

const weightOf = ({ isReturn, move }: Span) => (isReturn ? 0 : move.weight);

/**
 * The same on every page. The larger move wins, so that of two cuts through one line the order stays. A line that one
 * takes out of its list, while another makes it a heading, is a heading.
 */
export const byRank = ({ span: a, id }: Relative, { span: b, id: other }: Relative) =>
  weightOf(b) - weightOf(a) ||
  Number(b.move.isHeading) - Number(a.move.isHeading) ||
  b.move.client - a.move.client ||
  other - id;
