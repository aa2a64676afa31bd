import type { Person } from '../../base/editor/CommentingState';

export type MarkKind = '*' | '_' | '~' | '`' | 'Codeblock';
export type TokenKind = '<SOF>' | '<EOF>' | 'Text' | 'Mention' | '\n' | MarkKind;

export interface TokenData {
  /** Of a mention: without the "@" and the no-break spaces. */
  text: string;
  /** A mark can open here. */
  ahead?: boolean;
  /** A mark can close here. */
  behind?: boolean;
  /** A mention stands between no-break spaces, and is edited as a whole. */
  decorated?: boolean;
  user?: Person | null;
  suggestions?: Person[];
}

export const noBreak = '\u00a0';

/** A piece of a comment as it is typed; its offsets count code units of that text. */
export class CommentToken {
  prev: CommentToken | null = null;
  next: CommentToken | null = null;
  selected = false;

  constructor(
    readonly kind: TokenKind,
    public start: number,
    public end: number,
    readonly data: TokenData | null = null,
  ) {}

  /** The tokens behind this one that stand for text. */
  *following(): Generator<CommentToken & { data: TokenData }> {
    for (let token = this.next; token?.data; token = token.next)
      yield token as CommentToken & { data: TokenData };
  }

  toString(): string {
    return this.data ? `${this.kind} "${JSON.stringify(this.data)}"` : this.kind;
  }

  inspect() {
    const { kind, data, start, end } = this;
    return { kind, data, start, end };
  }
}
