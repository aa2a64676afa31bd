import type { StateCore, StateInline } from 'markdown-it';
import { format, type InlineRule, takeAsText, withoutEnd } from '../../base/text/markdownRules';

/** In an address the signs of markdown are letters like any other. */
export const address: InlineRule = (state, silent) => {
  const { src, pos, posMax } = state;
  if (!src.startsWith('://', pos) || !/[a-z][a-z\d+.-]*$/i.test(src.slice(Math.max(pos - 20, 0), pos)))
    return false;
  return takeAsText(state, withoutEnd(/^[^\s<>[\]`"\\]*/.exec(src.slice(pos, posMax))![0]), silent);
};

/**
 * A password mixes letters of both cases, digits and signs, and is worth nothing without one of them: "R^QWJ^c3AZh!".
 * "Fe^3+^/Fe^2+^", "C~n~H~2n+2~", "**iPhone15Pro**", code and links are none.
 */
export function isPassword(word: string): boolean {
  // In "(**GPT-4o mini**)" the format begins inside the brackets.
  const bare = word.replace(/^["'([]+|["')\].,;:!?]+$/g, '');
  if (/(?:^|\W)(?:\*\*|__|~~|==|`)|^([*_~^]).*\1$|`.+`|\]\(|:\/\//.test(bare)) return false;
  const text = bare.replace(/([~^])[\dn+-]+\1/g, '');
  const runs = text.match(/[a-z]+|[A-Z]+|\d+|[^a-zA-Z\d]+/g) ?? [];
  const isMixed = [/[a-z]/, /[A-Z]/, /\d/, /[^a-z\d]/i].every(kind => kind.test(text));
  return isMixed && text.length >= 8 && runs.length >= text.length * 0.4;
}

/** In a password the signs of markdown are letters like any other. */
export const password: InlineRule = (state, silent) => {
  const { src, pos, posMax } = state;
  if (!/[*_~^=`\\]/.test(src[pos])) return false;
  const [before] = /[!-~]*$/.exec(src.slice(Math.max(pos - 64, 0), pos))!;
  const [rest] = /^[!-~]*/.exec(src.slice(pos, Math.min(pos + 64, posMax)))!;
  const text = withoutEnd(rest);
  return !!text && isPassword(before + rest) && takeAsText(state, text, silent);
};

/** No phrase begins with what follows the single signs of "*.js;*.ts", "a.*, b.*", "-*-" and "(*^_^*)". */
export const withoutPatterns = (State: typeof StateInline): typeof StateInline =>
  class extends State {
    override scanDelims(start: number, canSplitWord: boolean) {
      const found = super.scanDelims(start, canSplitWord);
      if (found.length === 1 && /[\p{Pe}^>|￣,.;:/-]/u.test(this.src[start + 1] ?? ''))
        found.can_open = false;
      return found;
    }
  };

/** Text between two single characters: "^" raises it, "~" lowers it. */
export const script =
  (char: string, tag: 'sup' | 'sub'): InlineRule =>
  (state, silent) => {
    const start = state.pos;
    const { posMax: max, src } = state;
    if (silent || src[start] !== char || start + 2 >= max) return false;
    let found = false;
    for (state.pos = start + 1; state.pos < max; state.md.inline.skipToken(state)) {
      found = src[state.pos] === char;
      if (found) break;
    }
    const end = state.pos;
    state.pos = start;
    const text = src.slice(start + 1, end);
    // "^_^" is a face, and in Chinese "~" a tone or a range. "~/b:~/c" are paths, "a[^1] b[^2]" has notes.
    const isScript =
      /[\p{L}\p{N}]/u.test(text) &&
      !/^\s|\s$|^\/|^[^[]*\]|\[$/.test(text) &&
      !(char === '~' && /\p{Lo}/u.test(text));
    // In "x^2+y^2" and "10^-3 = 10^(-3)" the second character opens something of its own.
    const opens = /[\s\p{P}\p{S}].*[\p{L}\p{N})]$/u.test(text) && /[\p{L}\p{N}({-]/u.test(src[end + 1] ?? '');
    if (!found || !isScript || opens) return false;
    return format(state, tag, tag, char, end);
  };

/** Many write "geht`s" with a backtick. */
const isApostrophe = (text: string, at: number) =>
  /^\p{Script=Latin}`\p{Script=Latin}/u.test(text.slice(at - 1, at + 2));

/** Code between runs of backticks; three or more make it a block. */
export const codeSpan: InlineRule = (state, silent) => {
  const run = /`+/y;
  run.lastIndex = state.pos;
  const opening = run.exec(state.src)?.[0];
  if (!opening) return false;
  const start = state.pos + opening.length;
  const closing = /`+/g;
  closing.lastIndex = start;
  let match = closing.exec(state.src);
  while (match && match[0] !== opening) match = closing.exec(state.src);
  const isText = match && isApostrophe(state.src, state.pos) && isApostrophe(state.src, match.index);
  if (!match || isText || match.index >= state.posMax) {
    if (!silent) state.pending += opening;
    state.pos = start;
    return true;
  }
  if (!silent) {
    const text = state.src.slice(start, match.index).replace(/\n/g, ' ');
    const token = state.push(opening.length > 2 ? 'code_block' : 'code_inline', 'code', 0);
    token.markup = opening;
    token.content = /^ .*\S.* $/.test(text) ? text.slice(1, -1) : text;
  }
  state.pos = match.index + opening.length;
  return true;
};

/** A formula between two pairs of dollar signs. In a makefile they begin names: "echo $$a $$b". */
export const formula: InlineRule = (state, silent) => {
  const pattern = /\$\$(?!\$)((?:(?!\$\$).)+)\$\$(?![$\w({])/y;
  pattern.lastIndex = state.pos;
  const match = pattern.exec(state.src);
  // "$$ - $$$" is what a restaurant costs.
  if (
    !match ||
    state.src[state.pos - 1] === '$' ||
    pattern.lastIndex > state.posMax ||
    !/[\p{L}\p{N}]/u.test(match[1])
  )
    return false;
  if (!silent) state.push('math_inline', 'eq', 0).content = match[1];
  state.pos = pattern.lastIndex;
  return true;
};

/**
 * Device addresses and code have colons as the names of emojis do: "3c:ab:12", "sync::watch::Sender", "for (;;)". So have
 * the line below a table's head, "|:--:|", places in a file or book, as "a.c:100: b", and what a shell joins: "${A}:${B}".
 * "CRP <3 mg/l" and "K <3.5" are no hearts, and the grade in "(A, B-)" wears no glasses.
 */
const ofSigns = new RegExp(
  [
    /(?:^|[^:\w+-])\w[\w+-]*:(?:[\w+-]*:)*:?[a-z][\w+-]*::?\w|[;)];[()]|^[\s|:-]{4,}$/,
    /\w:(?:100|1234):|[)'"\]]::[a-z]|:\$[({]/,
    /<3(?:[.,]\d|;)|<3 ?(?:%|(?:[ckmnµ]?(?:g|l|m|mol|s)|min|hours?|days?|weeks?|months?|years?)\b)/,
    /\([^()]*[bx\d]-\)/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'i',
);

/** "v}:P" may end a password. One without such signs stands beside an emoji like any other word. */
const hidesFace = (word: string) => /[:;=<]/.test(word) && isPassword(word);

export function noEmoji({ tokens }: StateCore): void {
  for (const token of tokens.flatMap(({ children }) => children ?? []))
    if (
      token.type === 'text' &&
      (ofSigns.test(token.content) || token.content.match(/[!-~]+/g)?.some(hidesFace))
    )
      token.type = 'text_special';
}
