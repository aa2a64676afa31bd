import type { StateBlock, Token } from 'markdown-it';

/** What a line begins an item with. */
interface Marker {
  kind: 'ordered' | 'bullet' | 'todo';
  /** Lines with the same key continue one list. */
  key: string;
  value?: number;
  checked?: boolean;
  /** Where the marker ends in the source. */
  end: number;
  /** How far what belongs to the item is set in, when not as far as its text. */
  indent?: number;
}

const markers: [RegExp, (match: RegExpExecArray) => Omit<Marker, 'end'>][] = [
  [
    // Several in a row are a date, as "1. 5. 2026".
    /(\d{1,9})([.)])(?=[ \t]|$)(?![ \t]+\d+[.)](?:[ \t]|$))/y,
    ([, value, delimiter]) => ({ kind: 'ordered', key: delimiter, value: Number(value) }),
  ],
  [
    /([-*+][ \t]+)?\[([ xX]?)\](?=[ \t]|$)/y,
    ([marker, , box]) => ({ kind: 'todo', key: marker.toLowerCase(), checked: /x/i.test(box), indent: 2 }),
  ],
  [/[-*+](?=[ \t]|$)/y, ([bullet]) => ({ kind: 'bullet', key: bullet })],
];

function markerAt({ src, bMarks, eMarks, tShift }: StateBlock, line: number): Marker | null {
  const start = bMarks[line] + tShift[line];
  const text = src.slice(start, eMarks[line]);
  for (const [pattern, read] of markers) {
    pattern.lastIndex = 0;
    const match = pattern.exec(text);
    if (match) return { ...read(match), end: start + match[0].length };
  }
  return null;
}

/** Where the text after a marker starts, and its column. */
function textAfter(
  state: StateBlock,
  line: number,
  end: number,
): { start: number; column: number; first: number } {
  const first = state.sCount[line] + end - (state.bMarks[line] + state.tShift[line]);
  let column = first;
  let start = end;
  for (; start < state.eMarks[line]; start++) {
    const char = state.src[start];
    if (char === '\t') column += 4 - ((column + state.bsCount[line]) % 4);
    else if (char === ' ') column++;
    else break;
  }
  return { start, column, first };
}

function readItem(state: StateBlock, line: number, endLine: number, marker: Marker): void {
  const { start, column, first } = textAfter(state, line, marker.end);
  const empty = start >= state.eMarks[line];
  const space = column - first;
  const indent = marker.indent
    ? state.sCount[line] + marker.indent
    : first + (empty || space > 4 ? 1 : space);

  const { tight, listIndent, blkIndent } = state;
  const lineStart = state.bMarks[line];
  const tShift = state.tShift[line];
  const sCount = state.sCount[line];
  state.listIndent = blkIndent;
  state.blkIndent = indent;
  // The line goes on after the marker. A box is wider than what belongs to its item is set in.
  if (marker.indent) state.bMarks[line] = start;
  state.tShift[line] = start - state.bMarks[line];
  state.sCount[line] = marker.indent ? indent : column;
  const held = state.tokens.length;
  if (empty && state.isEmpty(line + 1)) state.line = Math.min(line + 2, endLine);
  else state.md.block.tokenize(state, line, endLine);
  if (state.tokens.length === held) state.push('blank_line', 'p', 0);
  Object.assign(state, { tight, listIndent, blkIndent });
  state.bMarks[line] = lineStart;
  state.tShift[line] = tShift;
  state.sCount[line] = sCount;
}

function openList(state: StateBlock, { kind, value }: Marker): Token {
  const token = state.push('list_open', kind === 'ordered' ? 'ol' : 'ul', 1);
  if (kind === 'ordered' && value !== 1) token.attrSet('start', String(value));
  if (kind === 'todo') {
    token.attrSet('style', '--vq-todo: true;');
    token.attrSet('class', 'contains-task-list');
  }
  return token;
}

const otherSigns: { readonly [sign: string]: string } = { '+': '-', '-': '+' };

/** "+ cheap" beside "- loud" speaks for a thing and against it, or counts money: as items both would look the same. */
function isSigned(state: StateBlock, start: number, { key }: Marker): boolean {
  const other = otherSigns[key];
  // Most texts have only one of them.
  state.env.hasSigns ??= [/^[ \t>]*\+[ \t]/m, /^[ \t>]*-[ \t]/m].every(sign => sign.test(state.src));
  if (!other || !state.env.hasSigns) return false;
  const indent = state.sCount[start];
  const [first, end] = [Math.max(start - 30, 0), Math.min(start + 30, state.lineMax)];
  for (const step of [-1, 1])
    for (let line = start + step; line >= first && line < end; line += step) {
      if (state.isEmpty(line) || state.sCount[line] > indent) continue;
      const sign = state.sCount[line] === indent && markerAt(state, line)?.key;
      if (sign === other) return true;
      if (sign !== key) break;
    }
  return false;
}

/** Numbered, bulleted and to-do lists. An item's text is always in paragraphs. */
export function list(state: StateBlock, startLine: number, endLine: number, silent: boolean): boolean {
  const isIndented = (line: number) => state.sCount[line] - state.blkIndent >= 4;
  if (isIndented(startLine)) return false;
  if (
    state.listIndent >= 0 &&
    state.sCount[startLine] - state.listIndent >= 4 &&
    state.sCount[startLine] < state.blkIndent
  )
    return false;
  const first = markerAt(state, startLine);
  if (!first || isSigned(state, startLine, first)) return false;
  if (silent && state.parentType === 'paragraph' && state.sCount[startLine] >= state.blkIndent) {
    if (first.kind === 'ordered' && first.value !== 1) return false;
    if (first.kind !== 'todo' && state.skipSpaces(first.end) >= state.eMarks[startLine]) return false;
  }
  if (silent) return true;

  const { parentType } = state;
  const ends = state.md.block.ruler.getRules('list');
  const open = openList(state, first);
  state.parentType = 'list';
  let line = startLine;
  for (let marker: Marker | null = first; marker; ) {
    const item = state.push('list_item_open', 'li', 1);
    if (marker.kind === 'todo') item.attrSet('style', `--vq-checked:${!!marker.checked};`);
    item.map = [line, 0];
    readItem(state, line, endLine, marker);
    state.push('list_item_close', 'li', -1);
    line = state.line;
    item.map[1] = line;
    if (line >= endLine || state.sCount[line] < state.blkIndent || isIndented(line)) break;
    if (ends.some(rule => rule(state, line, endLine, true))) break;
    const { value } = marker;
    marker = markerAt(state, line);
    if (marker?.kind !== first.kind || marker.key !== first.key) break;
    // Many write "1." before each item. Other numbers mean something, as "24. May" and "31. May".
    if (marker.value !== value && marker.value !== value! + 1) break;
  }
  state.push('list_close', open.tag, -1);
  open.map = [startLine, line];
  state.line = line;
  state.parentType = parentType;
  return true;
}
