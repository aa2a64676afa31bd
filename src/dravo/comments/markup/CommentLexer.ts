/*
 * Cuts a comment's text into a linked chain of tokens, one at a time as the caller asks for the
 * next. Reading goes on from the end offset of the token before, and a token already linked is
 * handed back without being read again. A sign that fits no mention or mark stays ordinary text,
 * and an end token without data closes the chain.
 */
import { CommentToken, type MarkKind, noBreak } from './CommentToken';

const mentionStart = '\t\n *(/[_{';
const mentionEnd = '\t\n !"\')*,./:;]`}~';
const opening = '\t\n !"#$%\'(*+,-./:;=?[^_`{~';
const closing = '\t\n !"#$%\')*+,-./:;]^_`}~';
const fence = '```';

/** Reads a comment as it is typed, token by token. */
export class CommentLexer {
  constructor(private readonly source: string) {}

  /** The token behind the given one. */
  advance(before: CommentToken): CommentToken {
    before.next ??= this.lex(before.end);
    before.next.prev = before;
    return before.next;
  }

  private lex(start: number): CommentToken {
    const { source } = this;
    if (start >= source.length) return new CommentToken('<EOF>', source.length, source.length);
    let at = start;
    let special: CommentToken | null = null;
    for (; at < source.length; at++) {
      special = this.lexSpecial(at);
      if (special) break;
    }
    if (special && at === start) return special;
    const text = new CommentToken('Text', start, at, { text: source.slice(start, at) });
    // The scan had to read the special token to know where the text ends, so it is linked here and
    // advance does not read it twice.
    text.next = special;
    return text;
  }

  private lexSpecial(at: number): CommentToken | null {
    const character = this.source[at];
    if (character === '\n') return new CommentToken('\n', at, at + 1, { text: '\n' });
    if (character === '@' || this.source.startsWith(`${noBreak}@`, at)) return this.lexMention(at);
    return '*_~`'.includes(character) ? this.lexMark(at) : null;
  }

  private lexMention(start: number): CommentToken | null {
    const { source } = this;
    const decorated = source[start] === noBreak;
    if (!decorated && start > 0 && !mentionStart.includes(source[start - 1])) return null;
    const from = start + (decorated ? 2 : 1);
    let to = from;
    while (to < source.length && !mentionEnd.includes(source[to]) && source[to] !== noBreak) to++;
    // Without its closing no-break space this is no decorated mention, and the whole run falls
    // back to text.
    if (decorated && source[to] !== noBreak) return null;
    const data = { user: null, decorated, text: source.slice(from, to) };
    return new CommentToken('Mention', start, to + Number(decorated), data);
  }

  private lexMark(start: number): CommentToken | null {
    const { source } = this;
    const text = source.startsWith(fence, start) ? fence : source[start];
    const end = start + text.length;
    // In "*a*" the first star can open and the last can close; the star in "2*3" has a digit on
    // either side, does neither and stays text.
    const ahead = start === 0 || opening.includes(source[start - 1]);
    const behind = end === source.length || closing.includes(source[end]);
    const kind = (text === fence ? 'Codeblock' : text) as MarkKind;
    return ahead || behind ? new CommentToken(kind, start, end, { ahead, behind, text }) : null;
  }
}
