import MarkdownIt, { type StateBlock, type StateInline } from 'markdown-it';
import { bold, code, formulaSource, path } from '../../base/text/markdownRules';

type Parser = InstanceType<typeof MarkdownIt>;
type BlockRule = (state: StateBlock, line: number, endLine: number, silent: boolean) => boolean;

const openingMarker = /\{\s*color\s*:\s*([\w#]+\s*)\}/y;
const closingMarker = /\{\s*color\s*\}/y;

const isInColour = ({ tokens }: StateInline) =>
  tokens.reduce((depth, { tag, nesting }) => depth + (tag === 'font' ? nesting : 0), 0) > 0;

/** Text between "{color:red}" and "{color}" is coloured. By itself the second one is somebody's code. */
function colour(state: StateInline, silent: boolean): boolean {
  if (silent || state.src[state.pos] !== '{') return false;
  for (const marker of [openingMarker, closingMarker]) {
    marker.lastIndex = state.pos;
    const match = marker.exec(state.src);
    if (!match || marker.lastIndex > state.posMax) continue;
    const opens = marker === openingMarker;
    if (!opens && !isInColour(state)) continue;
    const token = state.push(opens ? 'font_open' : 'font_close', 'font', opens ? 1 : -1);
    if (opens) token.attrSet('color', match[1]);
    state.pos = marker.lastIndex;
    return true;
  }
  return false;
}

const lineBreakTag = /<br\s*\/?>/iy;

/** Markdown itself has no way to begin a line in a table's cell. */
function lineBreak(state: StateInline, silent: boolean): boolean {
  lineBreakTag.lastIndex = state.pos;
  if (!lineBreakTag.test(state.src)) return false;
  if (!silent) state.push('hardbreak', 'br', 0);
  state.pos = lineBreakTag.lastIndex;
  return true;
}

/**
 * "2026. 3. 14." is a date, and no lists in each other. "[Ann]: Yes" would vanish, as if it named an address for links, and
 * ">5 mg" would lose its sign.
 */
const plainStart = /^(?:\d+\.[ \t]+\d+\.(?:[ \t]|$)|\[[^\]]+\]:(?!\s*<?(?:https?|mailto):)|>[=\d])/;

/** Nor is a sentence code, however far it is set in. */
function plainLine(state: StateBlock, line: number, endLine: number, silent: boolean): boolean {
  const text = state.src.slice(state.bMarks[line] + state.tShift[line], state.eMarks[line]);
  const isIndented = state.sCount[line] - state.blkIndent >= 4;
  const plain = isIndented ? /\p{Lo}|[.!?]["”’]?\s*$/u : plainStart;
  if (silent || !plain.test(text)) return false;
  const paragraph = state.md.block.ruler.getRules('').at(-1)!;
  return paragraph(state, line, endLine, silent);
}

/** Each line of a quote has its sign: what is right below that is the answer to it, as in a mail. */
const belowQuote: BlockRule = ({ parentType }, _line, _endLine, silent) =>
  silent && parentType === 'blockquote';

const underlinedTitle = /.*[^\s.。][ \t]*\n {0,3}([=-])\1{2,}[ \t]*$/my;

/** Below several lines or a sentence, signs only part these from what follows, and two begin the signature of a mail. */
const ofTitles =
  (heading: BlockRule): BlockRule =>
  (state, line, endLine, silent) => {
    underlinedTitle.lastIndex = state.bMarks[line];
    return underlinedTitle.test(state.src) && heading(state, line, endLine, silent);
  };

/** Stands for a bar that parts no cells. No markdown has it. */
const bar = '\0';

const cellsIn = (row: string) =>
  row
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|');

/** The cells of a row that has more than there are columns: bars in code part nothing, and the last cell has the rest. */
function cellsOfLongRow(row: string, columns: number): string[] | undefined {
  if (cellsIn(row.replaceAll('\\|', bar)).length <= columns) return;
  const cells = cellsIn(row.replace(/\\\||(`+)[^`]+\1/g, part => part.replace(/\\?\|/g, bar)));
  // Empty cells behind it are no rest.
  const last = cells
    .splice(columns - 1)
    .join('|')
    .replace(/[|\s]+$/, '');
  return [...cells, last].map(cell => cell.replaceAll(bar, '|').trim());
}

/** Markdown parts a row also within its code, as in `a | b`, and drops what no column is left for. */
const withLongRows =
  (table: BlockRule): BlockRule =>
  (state, line, endLine, silent) => {
    const first = state.tokens.length;
    if (!table(state, line, endLine, silent)) return false;
    const tokens = state.tokens.slice(first);
    const columns = tokens.filter(({ type }) => type === 'th_open').length;
    const textOf = (row: number) => state.src.slice(state.bMarks[row] + state.tShift[row], state.eMarks[row]);
    let cells: string[] | undefined;
    for (const token of tokens) {
      if (token.type === 'tr_open') cells = cellsOfLongRow(textOf(token.map![0]), columns);
      else if (token.type === 'inline' && cells) token.content = cells.shift() ?? '';
    }
    return true;
  };

let parser: Parser | undefined;

/**
 * Reads answers. Markup in them stays text, but for line breaks. It comes with the page's first script: a host may
 * hand an answer over at any time, and saves the note as soon as the command has answered.
 */
export function answerParser(): Parser {
  if (parser) return parser;
  parser = new MarkdownIt({ html: false, linkify: false, typographer: false, breaks: true });
  const blockRules = parser.block.ruler.getRules('');
  parser.block.ruler.at('table', withLongRows(blockRules[0]), { alt: ['paragraph', 'reference'] });
  parser.block.ruler.at('lheading', ofTitles(blockRules.at(-2)!));
  parser.block.ruler.before('code', 'plain_line', plainLine);
  parser.block.ruler.before('code', 'below_quote', belowQuote, { alt: ['blockquote'] });
  const { ruler } = parser.inline;
  ruler.after('text', 'path', path);
  ruler.after('text', 'code', code);
  ruler.after('emphasis', 'colour', colour);
  ruler.before('emphasis', 'bold', bold);
  ruler.before('escape', 'formula_source', formulaSource);
  ruler.before('autolink', 'line_break', lineBreak);
  return parser;
}
