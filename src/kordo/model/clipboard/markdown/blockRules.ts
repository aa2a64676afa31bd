/*
 * Block rules for markdown-it that split pasted text into code, horizontal rules and one paragraph
 * per line. Called with `silent`, a rule only answers whether it applies at that line; otherwise
 * it pushes tokens and moves `state.line` past what it used. `terminate` works in silent mode
 * alone and makes no tokens. Before `paragraph` takes in a further line, it asks the rules
 * registered for ending paragraphs, which can read `parentType`.
 */
import type { StateBlock } from 'markdown-it';

type BlockRule = (state: StateBlock, startLine: number, endLine: number, silent: boolean) => boolean;

const lineText = ({ src, bMarks, tShift, eMarks }: StateBlock, line: number) =>
  src.slice(bMarks[line] + tShift[line], eMarks[line]);

const isIndented = (state: StateBlock, line: number) => state.sCount[line] - state.blkIndent >= 4;

/** Code between lines of backticks. */
export const fence: BlockRule = (state, startLine, endLine, silent) => {
  // The info part allows no backtick, so "```a```" on one line opens nothing.
  const opening = /^(`{3,})([^`]*)$/.exec(lineText(state, startLine));
  if (!opening || isIndented(state, startLine)) return false;
  if (silent) return true;
  const [, markup, info] = opening;
  let line = startLine + 1;
  let closed = false;
  for (; line < endLine; line++) {
    const text = lineText(state, line);
    // A less indented line with text belongs to what is outside: the code ends unclosed, and the
    // line is left for the next rule.
    if (text && state.sCount[line] < state.blkIndent) break;
    // Four opening backticks are not closed by three, so shorter fences can stand inside the code.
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

/** Lines that belong to nothing further in end a quote, and the first paragraph of an item. */
export const terminate: BlockRule = (state, line, _endLine, silent) => {
  if (!silent) return false;
  if (state.parentType === 'blockquote')
    return !/^\s{2}/.test(state.src.slice(state.bMarks[line], state.eMarks[line]));
  // `paragraph` pushes its tokens after the scan, so during the scan of an item's first paragraph
  // the last token is still the item's opening.
  if (state.parentType !== 'paragraph' || state.sCount[line] >= state.blkIndent) return false;
  return state.tokens[state.tokens.length - 1]?.type === 'list_item_open';
};

/** Every line of pasted text is a paragraph. */
export const paragraph: BlockRule = (state, startLine, endLine) => {
  const { parentType } = state;
  const ends = state.md.block.ruler.getRules('paragraph');
  state.parentType = 'paragraph';
  let line = startLine + 1;
  for (; line < endLine && !state.isEmpty(line); line++) {
    // Lines set in by four or more, or with a negative count, join the paragraph without asking
    // the rules.
    const own = state.sCount[line] - state.blkIndent <= 3 && state.sCount[line] >= 0;
    if (own && ends.some(rule => rule(state, line, endLine, true))) break;
  }
  const lines = state.getLines(startLine, line, state.blkIndent, false).trim().split('\n');
  state.line = line;
  lines.forEach((text, i) => {
    const map: [number, number] = [startLine + i, startLine + i + 1];
    state.push('paragraph_open', 'p', 1).map = map;
    const inline = state.push('inline', '', 0);
    inline.content = text.trim();
    inline.map = map;
    inline.children = [];
    state.push('paragraph_close', 'p', -1);
  });
  state.parentType = parentType;
  return true;
};
