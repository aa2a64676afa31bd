import { type LanguageSupport, StreamLanguage, type StreamParser } from '@codemirror/language';

type Token = StreamParser<unknown>['token'];

/**
 * Some of the simpler modes stop at ordinary text, such as Chinese in Yacas or a comment of several lines in NSIS.
 * What is typed there must come into the code all the same, so the mode then goes on with the next letter.
 */
function steady(token: Token): Token {
  return (stream, state) => {
    // Their patterns don't take these two for letters, and some modes search on without end.
    if (stream.sol()) stream.string = stream.string.replace(/[\u2028\u2029]/g, ' ');
    try {
      // A mode may first change its state.
      for (let tries = 0; tries < 10; tries++) {
        const style = token(stream, state);
        if (stream.pos > stream.start) return typeof style === 'string' ? style : null;
      }
    } catch {}
    stream.next();
    return null;
  };
}

const steadied = new WeakSet<object>();

export function steadyMode(support: LanguageSupport): LanguageSupport {
  const { language } = support;
  if (!(language instanceof StreamLanguage) || steadied.has(language)) return support;
  steadied.add(language);
  const { streamParser } = language as unknown as { streamParser: { token: Token } };
  streamParser.token = steady(streamParser.token);
  return support;
}
