import { foldingClass } from './foldingClasses';
import { characterClasses, isCjk, isWordCharacter } from './wordCharacters';

export interface TermMatcher {
  /** Finds the next match from its `lastIndex` on. */
  regex: RegExp;
  /** What the term itself covers of a match, without the characters that the match needed around it. */
  getTextRange(match: RegExpExecArray): [start: number, end: number];
}

const stopWords = new Set(
  `a an and are as at be but by for if in into is it no not of on or such that the their then there these
  they this to was will with`.split(/\s+/),
);

const isSeparator = (char: string) => !isWordCharacter(char) && char !== '_' && char !== '\uff3f';
const isBoundary = (char: string) => !isWordCharacter(char) || isCjk(char);

/** A letter and its accents can be stored as one, as several, or with the last accent apart. All look the same. */
function anyForm(letter: string): string {
  const [base, ...marks] = letter.normalize('NFD');
  const apart = marks.map(mark => (base + marks.filter(other => other !== mark).join('')).normalize() + mark);
  // Each once: from two that are the same, a sentence that is found but for its end would take for ever.
  const forms = new Set([letter, letter.normalize(), letter.normalize('NFD'), ...apart]);
  return marks.length ? `(?:${[...forms].join('|')})` : letter;
}

/** Runs of separators match any such run; Chinese characters may have some between them. */
function patternOf(term: string, separator: string, isExact: boolean): string {
  let pattern = '';
  let afterSeparator = false;
  let afterCjk = false;
  for (const char of term.split('')) {
    const isSpace = isSeparator(char);
    if (isSpace) {
      if (!afterSeparator) pattern += `${separator}+`;
    } else {
      if (afterCjk) pattern += `${separator}*`;
      // Asked for in capitals, a letter stands for itself: its class has small ones only.
      const isCapital = isExact && char !== char.toLowerCase();
      const others = isCjk(char) || isCapital ? undefined : foldingClass(char);
      // To a regular expression "İ" is "i" in no letter case.
      const members = isExact ? others : others?.replace('[i', '[iİ');
      pattern += members ? `${members}[\\u0300-\\u036f]*` : char;
    }
    afterCjk = !isSpace && isCjk(char);
    afterSeparator = isSpace;
  }
  return pattern;
}

/** Finds words as the note search does: whole, whatever their accents; a "*" at the end leaves the end open. */
export function noteSearchMatcher(text: string, caseSensitive = false): TermMatcher | undefined {
  const trimmed = text.trim().replace(/\p{L}\p{M}+/gu, letter => letter.normalize());
  const isPrefix = trimmed.endsWith('*');
  const term = isPrefix ? trimmed.slice(0, -1) : trimmed;
  if (!term || stopWords.has(term.toLowerCase())) return;
  const { separator, boundary } = characterClasses();
  const hasLead = !isBoundary(term[0]);
  const lead = hasLead ? `(^|${boundary})` : '';
  const tail = isPrefix || isBoundary(term[term.length - 1]) ? '' : `(?:${boundary}|$)`;
  return {
    regex: new RegExp(
      `${lead}(${patternOf(term, separator, caseSensitive)})${tail}`,
      caseSensitive ? 'g' : 'gi',
    ),
    getTextRange(match) {
      const start = match.index + (hasLead ? match[1].length : 0);
      return [start, start + match[hasLead ? 2 : 1].length];
    },
  };
}

/** The pattern in which each character of the term stands for itself. */
export const escapeRegexChars = (term: string): string => term.replace(/[-[\]/{}()*+?.\\^$|]/g, '\\$&');

/**
 * The later parts of a letter that is stored in parts: accents, Japanese voicing marks, Korean final sounds.
 * Without the Greek iota below a letter: in any letter case, that is an iota of its own, too.
 */
const letterGoesOn = '[\\u0300-\\u0344\\u0346-\\u036f\\u3099\\u309a\\u11a8-\\u11ff]';

/** The capital of "i" may have its dot, as in "İzmir". No regular expression takes it for the same letter. */
const dotted = /^(?:i\u0307?|İ)$/i;
const anyDotted = '[iİ]\u0307?';

/** Finds the term as it looks, in any letter case unless told otherwise. No blank looks unlike another. */
export function plainTermMatcher(term: string | RegExp, caseSensitive = false): TermMatcher {
  const source =
    term instanceof RegExp ? term.source : escapeRegexChars(term).replace(/[ \u00a0]/g, '[ \u00a0]');
  const pattern = source.replace(/\p{L}\p{M}*/gu, letter =>
    !caseSensitive && dotted.test(letter) ? anyDotted : anyForm(letter),
  );
  return {
    regex: new RegExp(`${pattern}(?!${letterGoesOn})`, caseSensitive ? 'g' : 'gi'),
    getTextRange: match => [match.index, match.index + match[0].length],
  };
}

/** All that the matcher finds in a text, as ranges of the term itself. */
export function* matchesIn(
  { regex, getTextRange }: TermMatcher,
  text: string,
): Generator<[start: number, end: number]> {
  regex.lastIndex = 0;
  for (let match = regex.exec(text); match; match = regex.exec(text)) {
    const range = getTextRange(match);
    yield range;
    // What ended this match can begin the next; an empty match must not stand still.
    regex.lastIndex = Math.max(range[1], match.index + 1);
  }
}
