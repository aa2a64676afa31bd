import type { StateInline } from 'markdown-it';

/** What markdown says to people and assistants beyond its own rules, in a paste and in an answer. */
export type InlineRule = (state: StateInline, silent: boolean) => boolean;

/** Takes over letters as they stand, with the signs of markdown in them. */
export function takeAsText(state: StateInline, text: string, silent: boolean): true {
  if (!silent) state.pending += text;
  state.pos += text.length;
  return true;
}

/** Formats what stands between the sign at the current place and the same sign at `end`. */
export function format(state: StateInline, name: string, tag: string, sign: string, end: number): true {
  const { posMax } = state;
  state.posMax = end;
  state.pos += sign.length;
  state.push(`${name}_open`, tag, 1).markup = sign;
  state.md.inline.tokenize(state);
  state.push(`${name}_close`, tag, -1).markup = sign;
  state.pos = end + sign.length;
  state.posMax = posMax;
  return true;
}

/** "张**，李**（北京）" hides names: what stands between its signs begins or ends as no phrase does. */
const isPhrase = (text: string) =>
  !/^[\s\p{Pe}\p{Pf}，。、；：！？,.;:!?]|[\s，、,]$/u.test(text) &&
  (!/^[\p{Ps}\p{Pi}]/u.test(text) || /[\p{Pe}\p{Pf}]$/u.test(text));

/**
 * Bold text beside letters and signs. Chinese has no blanks around "**注意：**请看" and "约**5%**的人", and markdown would
 * take the end of one such phrase for the start of the next.
 */
export const bold: InlineRule = (state, silent) => {
  const { src, pos, posMax } = state;
  const pattern = /\*\*((?:`[^`]+`|[^*`])+)\*\*(?!\*)/y;
  pattern.lastIndex = pos;
  const text = pattern.exec(src)?.[1];
  if (silent || !text || pattern.lastIndex > posMax || !isPhrase(text)) return false;
  return format(state, 'strong', 'strong', '**', pattern.lastIndex - 2);
};

/**
 * Between "\(" and "\)", or "\[" and "\]", assistants write formulas. "\[1\]" and "\[a \- b\]" are none. Where such a
 * bracket stands on a line of its own, the lines below have signs that no markdown needs a backslash for.
 */
const source = /^\\(?:\(.+?\\\)|\[(.*?)\\\]|[{},;:%&]|\\(?=\s|$))/;
const ofFormula = /(?:^|[^\\])[\^_=]|\\[a-z\\]/i;

/** The backslashes of a formula's source are no escapes. */
export const formulaSource: InlineRule = (state, silent) => {
  const { src, pos, posMax } = state;
  const isAlone = /^\\[[\]][^\S\n]*(?:\n|$)/.test(src.slice(pos)) && !/\S.*$/.test(src.slice(0, pos));
  const pattern = isAlone ? /^\\./ : source;
  const [found, inBrackets = '='] = pattern.exec(src.slice(pos, posMax)) ?? [];
  return !!found && ofFormula.test(inBrackets) && takeAsText(state, found, silent);
};

/** Signs at the end of an address or a path may close what stands around it. */
export const withoutEnd = (text: string) => text.replace(/[*_~=^]+[.,;:!?)]*$/, '');

/** In a path of Windows the signs of markdown are letters like any other, and it would lose its backslashes. */
export const path: InlineRule = (state, silent) => {
  const { src, pos, posMax } = state;
  const before = src.slice(Math.max(pos - 2, 0), pos);
  const [found] = /^(?::|\\\\[\w.$-]+|(?=\\\.))\\[^\s<>[\]`"]*/.exec(src.slice(pos, posMax)) ?? [];
  // The backslash in "1\. a" keeps the line from being an item.
  const isOther = src[pos] === ':' ? !/(?:^|[^a-z\d])[a-z]$/i.test(before) : /\d$/.test(before);
  return !!found && !isOther && takeAsText(state, withoutEnd(found), silent);
};

/**
 * Between letters and numbers a sign calculates, compares, or names a range: as a format it would be gone from "a*b*c",
 * "x**2", "a==b" and "3~5". So would the ends of names in code, what "a[0](b)" has in brackets, and the stars that hide
 * something in "138****1234" and "****-****-1234", and the face of "(*^_^*)".
 */
const ofCode = new RegExp(
  [
    /(?:^|(?!^)[\s-])\*{4,}(?=[\s-])/,
    /[\da-z](?:\*|\*{3,})(?=[\da-z])|\)\*(?=[\da-z(])|[\da-z)]\*\*(?=\d)|\d\*\*(?=[a-z(])/,
    /[\da-z)\]]==(?=[\da-z('"-])|\d~(?=\d)/,
    /[\da-z)\]]\[(?=[^[\]]*\]\([^/:#.)]*\))/,
    /(?:^|[^*])\*[^\s*\p{L}\p{N}]+\*(?!\*)/u,
    /(?:^|.)__(?:init|main)__|(?:^|.)__\w+?__(?=[('"/]|\.\w| ==? )|[./'"]__\w+?__/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'isuy',
);

export const code: InlineRule = (state, silent) => {
  const { src, pos, posMax } = state;
  ofCode.lastIndex = Math.max(pos - 1, 0);
  const isFound = ofCode.test(src) && ofCode.lastIndex <= posMax;
  return isFound && takeAsText(state, src.slice(pos, ofCode.lastIndex), silent);
};
