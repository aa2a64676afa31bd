import type { StateBlock, StateCore, Token } from 'markdown-it';
import { isPassword } from './inlineRules';

type BlockRule = (state: StateBlock, startLine: number, endLine: number, silent: boolean) => boolean;

const lineText = ({ src, bMarks, tShift, eMarks }: StateBlock, line: number) =>
  src.slice(bMarks[line] + tShift[line], eMarks[line]);

const isIndented = (state: StateBlock, line: number) => state.sCount[line] - state.blkIndent >= 4;

/** Code between lines of backticks. */
export const fence: BlockRule = (state, startLine, endLine, silent) => {
  const opening = /^(`{3,})([^`]*)$/.exec(lineText(state, startLine));
  if (!opening || isIndented(state, startLine)) return false;
  if (silent) return true;
  const [, markup, info] = opening;
  let line = startLine + 1;
  let closed = false;
  for (; line < endLine; line++) {
    const text = lineText(state, line);
    if (text && state.sCount[line] < state.blkIndent) break;
    closed = /^`{3,} *$/.test(text) && text.trimEnd().length >= markup.length && !isIndented(state, line);
    if (closed) break;
  }
  const token = state.push('fence', 'code', 0);
  token.info = info;
  token.markup = markup;
  token.content = state.getLines(startLine + 1, line, state.sCount[startLine], true);
  state.line = closed ? line + 1 : line;
  token.map = [startLine, state.line];
  return true;
};

/** A line of three or more of one character; "=" counts here. */
export const hr: BlockRule = (state, startLine, _endLine, silent) => {
  if (isIndented(state, startLine)) return false;
  if (!/^([*\-_=])(?:[ \t]*\1){2,}[ \t]*$/.test(lineText(state, startLine))) return false;
  if (silent) return true;
  state.line = startLine + 1;
  state.push('hr', 'hr', 0).map = [startLine, state.line];
  return true;
};

/** A heading over a line of signs. Two of them begin the signature of a mail. */
export const underlined: BlockRule = (state, line, endLine) => {
  const next = line + 1;
  if (next >= endLine || state.sCount[next] < state.blkIndent) return false;
  const [, sign] = /^([=-])\1{2,}[ \t]*$/.exec(lineText(state, next)) ?? [];
  if (!sign || isIndented(state, line) || isIndented(state, next)) return false;
  const tag = sign === '=' ? 'h1' : 'h2';
  const map: [number, number] = [line, next + 1];
  state.push('heading_open', tag, 1).map = map;
  Object.assign(state.push('inline', '', 0), { content: lineText(state, line).trim(), map, children: [] });
  state.push('heading_close', tag, -1);
  state.line = next + 1;
  return true;
};

/** Lines that belong to nothing further in end a quote, and the first paragraph of an item. */
export const terminate: BlockRule = (state, line, _endLine, silent) => {
  if (!silent) return false;
  if (state.parentType === 'blockquote')
    return !/^\s{2}/.test(state.src.slice(state.bMarks[line], state.eMarks[line]));
  if (state.parentType !== 'paragraph' || state.sCount[line] >= state.blkIndent) return false;
  return state.tokens[state.tokens.length - 1]?.type === 'list_item_open';
};

/** Every line of pasted text is a paragraph. Outside lists and quotes it keeps its indent. */
export const paragraph: BlockRule = (state, startLine, endLine) => {
  const { parentType } = state;
  const ends = state.md.block.ruler.getRules('paragraph');
  state.parentType = 'paragraph';
  let line = startLine + 1;
  for (; line < endLine && !state.isEmpty(line); line++) {
    const own = state.sCount[line] - state.blkIndent <= 3 && state.sCount[line] >= 0;
    if (own && ends.some(rule => rule(state, line, endLine, true))) break;
  }
  const lines = state.getLines(startLine, line, state.blkIndent, false).split('\n');
  const isNested = state.level > 0;
  state.line = line;
  lines.forEach((text, i) => {
    const map: [number, number] = [startLine + i, startLine + i + 1];
    const open = state.push('paragraph_open', 'p', 1);
    open.map = map;
    open.attrSet('style', 'white-space:pre-wrap');
    const inline = state.push('inline', '', 0);
    inline.content = isNested ? text.trim() : text.trimEnd();
    inline.map = map;
    inline.children = [];
    state.push('paragraph_close', 'p', -1);
  });
  state.parentType = parentType;
  return true;
};

/** A heading without words would vanish. */
export const bareHeading: BlockRule = (state, line, _endLine, silent) =>
  !silent && /^#{1,6}[ \t]*$/.test(lineText(state, line)) && paragraph(state, line, line + 1, silent);

/** "> 100 high" beside "< 50 low" compares, and a password may begin with the sign of a quote. */
export const noQuote: BlockRule = (state, line, _endLine, silent) => {
  const text = lineText(state, line);
  if (silent || text[0] !== '>') return false;
  const around = state.src.slice(Math.max(state.bMarks[line] - 500, 0), state.eMarks[line] + 500);
  const compares = /^>=?\s?\d/.test(text) && /^[ \t]*<=?\s?\d/m.test(around);
  return (compares || (/^\S+$/.test(text) && isPassword(text))) && paragraph(state, line, line + 1, silent);
};

/** Blank lines stay, as empty paragraphs; between the items of a list they would tear it apart. */
export function blankLines(state: StateCore): void {
  const lines = state.src.split('\n');
  const tokens: Token[] = [];
  const addBefore = (line: number, blank: RegExp) => {
    for (let above = line - 1; above >= 0 && blank.test(lines[above]); above--)
      tokens.push(new state.Token('blank_line', 'p', 0));
  };
  let lists = 0;
  for (const token of state.tokens) {
    if (!lists && token.map && token.type !== 'inline')
      addBefore(token.map[0], token.level ? /^\s*>[\s>]*$/ : /^\s*$/);
    if (/^list_(?:open|close)$/.test(token.type)) lists += token.nesting;
    tokens.push(token);
  }
  // The last line break only ends its line, and code that is never closed has its blank lines inside.
  const last = tokens[tokens.length - 1];
  if (last?.type !== 'fence' || last.map![1] < lines.length - 1)
    addBefore(lines.length - (state.src.endsWith('\n') ? 1 : 0), /^\s*$/);
  state.tokens = tokens;
}
