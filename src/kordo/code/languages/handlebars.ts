/*
 * Colours Handlebars templates piece by piece: markup tags, comments and the expressions in
 * braces. The library hands over one line at a time, so whatever is still open at a line's end is
 * kept in the place, which goes from call to call. The token method looks there first and lets the
 * matching function read on; each of these sets inside back to null at its closing mark. With
 * nothing open, it looks for an opening mark.
 */
import { StreamLanguage, type StringStream } from '@codemirror/language';

interface Place {
  /** What ends the part that the line is in. */
  inside: null | 'expression' | 'comment' | 'tag' | 'markup comment';
  /** The braces that close the expression. */
  end: string;
  /**
   * True until the expression's first word or value, so that a leading sign such as # is told from
   * one further on.
   */
  isStart: boolean;
}

const words = /^(?:if|unless|each|with|else|as|this|true|false|null|undefined|lookup|log)\b/;

function expression(stream: StringStream, place: Place): string | null {
  if (stream.match(place.end)) {
    place.inside = null;
    return 'brace';
  }
  if (stream.eatSpace()) return null;
  const isStart = place.isStart;
  place.isStart = false;
  // The closing quote may be missing: what is typed so far is a string already.
  if (stream.match(/^"(?:[^"\\]|\\.)*"?|^'(?:[^'\\]|\\.)*'?/)) return 'string';
  if (stream.match(/^-?\d+(?:\.\d+)?\b/)) return 'number';
  if (isStart && stream.match(/^[#/^>&!*]+/)) {
    place.isStart = true;
    return 'operator';
  }
  if (stream.match(words)) return 'keyword';
  if (stream.match(/^@?[\w$-]+(?==)/)) return 'attributeName';
  if (stream.match(/^@?[\w$./-]+/)) return 'variableName';
  stream.next();
  return null;
}

function tag(stream: StringStream, place: Place): string | null {
  if (stream.match(/^\/?>/)) {
    place.inside = null;
    return 'angleBracket';
  }
  if (stream.eatSpace()) return null;
  // Stops at a brace, so that the next call can open an expression within the quotes.
  if (stream.match(/^"[^"{]*"?|^'[^'{]*'?/)) return 'string';
  if (stream.match(/^[\w:@-]+/)) return 'attributeName';
  stream.next();
  return null;
}

function comment(stream: StringStream, place: Place, end: string): string {
  if (stream.skipTo(end)) {
    stream.match(end);
    place.inside = null;
  } else stream.skipToEnd();
  return 'comment';
}

/** Markup with expressions in braces. */
export const handlebars = StreamLanguage.define<Place>({
  name: 'handlebars',
  startState: () => ({ inside: null, end: '', isStart: false }),
  token(stream, place) {
    if (place.inside === 'comment') return comment(stream, place, place.end);
    if (place.inside === 'markup comment') return comment(stream, place, '-->');
    if (place.inside === 'expression') return expression(stream, place);
    // Has to come before the plain braces, which would match here too.
    if (stream.match(/^\{\{!(?:--)?/)) {
      place.inside = 'comment';
      place.end = stream.current().endsWith('--') ? '--}}' : '}}';
      return 'comment';
    }
    const open = stream.match(/^\{\{\{?/) as RegExpMatchArray | null;
    if (open) {
      // As many braces close as have opened: after {{{ the end is }}}.
      Object.assign(place, { inside: 'expression', end: '}'.repeat(open[0].length), isStart: true });
      return 'brace';
    }
    if (place.inside === 'tag') return tag(stream, place);
    if (stream.match('<!--')) {
      place.inside = 'markup comment';
      return 'comment';
    }
    if (stream.match(/^<\/?[\w:-]+/)) {
      place.inside = 'tag';
      return 'tagName';
    }
    stream.next();
    stream.eatWhile(/[^<{]/);
    return null;
  },
  languageData: { commentTokens: { block: { open: '{{!--', close: '--}}' } } },
});
