import { Fragment, type Mark, type Node } from 'prosemirror-model';
import { hasRole } from '../../base/schema/nodeRoles';
import { type Stretch, type TextEdit, textEdits } from '../../base/text/textEdits';
import { type Piece, splitsWord, wordsIn } from '../../base/text/words';
import { oldLinesOf, plainWords } from './oldLinesOf';

/** The selected words of a line, and which of them have a comment, a link or a format. */
interface Line {
  content: Fragment;
  /** A blank stands for each chip. */
  text: string;
  marks: { mark: Mark; from: number; to: number }[];
  /** Where dates, people and the like stand, of which the assistant has read nothing. */
  chips: number[];
}

function linesIn(doc: Node, from: number, to: number): Line[] {
  const lines: Line[] = [];
  doc.nodesBetween(from, to, (block, pos) => {
    if (!block.isTextblock) return true;
    const start = pos + 1;
    const content = block.content.cut(Math.max(from - start, 0), Math.min(to - start, block.content.size));
    const line: Line = { content, text: '', marks: [], chips: [] };
    for (const node of content.content) {
      const at = line.text.length;
      line.text += node.text ?? ' ';
      if (node.type.spec.selectOnDelete) line.chips.push(at);
      for (const mark of node.marks) {
        const { name, spec } = mark.type;
        if (name !== 'link' && spec.group !== 'textformat') continue;
        // Bold words of which some are red, too, are bold together.
        const before = line.marks.find(({ to, mark: other }) => to === at && other.eq(mark));
        if (before) before.to = line.text.length;
        else line.marks.push({ mark, from: at, to: line.text.length });
      }
    }
    if (line.text.trim()) lines.push(line);
    return false;
  });
  return lines;
}

/** Where words of the old text stand in the new one, or those that have taken their place. */
function wordsAfter(edits: readonly TextEdit[], from: number, to: number): [from: number, to: number] {
  const first = edits.findLast(edit => edit.from <= from);
  const last = edits.findLast(edit => edit.from < to);
  return [
    first ? (from < first.to ? first.newFrom : from - first.to + first.newTo) : from,
    last ? (to <= last.to ? last.newTo : to - last.to + last.newTo) : to,
  ];
}

const partedWord = (text: string, place: number) =>
  wordsIn(text).find(({ at, size }) => at < place && place < at + size);

/** Where a line has these words together once, be they in another order: "12 March" is "March 12", too. */
function onlyPlaceOf(words: string, line: string): Stretch | undefined {
  const [wanted, all] = [words, line].map(text =>
    wordsIn(withoutCapitals(text)).filter(({ worth }) => worth),
  );
  const textOf = (pieces: readonly Piece[]) => String(pieces.map(({ text }) => text).sort());
  const text = textOf(wanted);
  const isStart = ({ text }: Piece) => wanted.some(word => word.text === text);
  const starts = [...all.keys()].filter(
    i => isStart(all[i]) && textOf(all.slice(i, i + wanted.length)) === text,
  );
  if (starts.length !== 1) return;
  const last = all[starts[0] + wanted.length - 1];
  return { from: all[starts[0]].at, to: last.at + last.size };
}

/** Words that take the place of others are formatted as these were, but not the sentence behind them. */
const sentenceEnd = /[.!?;:)]+\s|[。！？；：]/;

/** Where a format goes on: a line that has it whole keeps it so, and words do that no other text has run into. */
function formatAfter(
  edits: readonly TextEdit[],
  text: string,
  now: string,
  { from, to }: Stretch,
): [from: number, to: number] {
  const hasWords = (start: number, end = text.length) => text.slice(start, end).trim() !== '';
  if (!hasWords(0, from) && !hasWords(to)) return [0, now.length];
  const isLost = edits.some(
    edit => edit.from < to && edit.to > from && (hasWords(edit.from, from) || hasWords(to, edit.to)),
  );
  const [start, last] = isLost ? [0, 0] : wordsAfter(edits, from, to);
  const words = text.slice(from, to);
  const stop = sentenceEnd.test(words) ? -1 : now.slice(start, last).search(sentenceEnd);
  const end = stop < 0 ? last : start + stop;
  const isThere = withoutCapitals(now.slice(start, end)) === withoutCapitals(words);
  const moved = !isThere && onlyPlaceOf(words, text) && onlyPlaceOf(words, now);
  if (moved && (moved.from < start || moved.to > end)) return [moved.from, moved.to];
  if (start >= end) return [0, 0];
  // A word has its new ending in the same format.
  const first = partedWord(text, from) ? undefined : partedWord(now, start);
  const ending = partedWord(text, to) ? undefined : partedWord(now, end);
  return [first?.at ?? start, ending ? ending.at + ending.size : end];
}

/** Chips stand behind the word that they stood behind, with the blanks around them. */
function withChips(line: Node, { content, text, chips }: Line, edits: readonly TextEdit[]): Node {
  const now = line.textContent;
  let words = line.content;
  let last = text.length;
  let next = now.length;
  for (const chip of [...chips].reverse()) {
    // Others beside it have come with the one behind them.
    if (chip >= last) continue;
    const from = text.slice(0, chip).trimEnd().length;
    const to = text.length - text.slice(chip).trimStart().length;
    const place = from && wordsAfter(edits, from - 1, from)[1];
    const word = partedWord(now, place);
    // Where the words between two of them are gone, they stand side by side.
    const start = Math.min(word ? word.at + word.size : place, next);
    const end = Math.min(now.length - now.slice(start).trimStart().length, next);
    const group = chips.filter(at => at >= from && at < to);
    const own = content.cut(start ? from : group[0], end < now.length ? to : group.at(-1)! + 1);
    words = words.cut(0, start).append(own).append(words.cut(end));
    last = from;
    next = start;
  }
  return line.copy(words);
}

function withMark(line: Node, mark: Mark, from: number, to: number): Node {
  const { content } = line;
  const nodes = content.cut(from, to).content.map(node => node.mark(mark.addToSet(node.marks)));
  return line.copy(content.cut(0, from).append(Fragment.fromArray(nodes)).append(content.cut(to)));
}

/** Capitals make no other words. One letter would become two. */
const withoutCapitals = (text: string) => text.replaceAll('İ', 'I').toLowerCase();

const isFormat = ({ type }: Mark) => !['comment', 'link'].includes(type.name);

function withMarks(line: Node, old: Line): Node {
  const { text, marks } = old;
  const { textContent } = line;
  if (!hasRole(line, 'line') || textContent.length !== line.content.size) return line;
  const edits = textEdits(withoutCapitals(text), withoutCapitals(textContent));
  const formatted = marks.reduce((marked, { mark, ...words }) => {
    const [from, to] = isFormat(mark)
      ? formatAfter(edits, text, textContent, words)
      : wordsAfter(edits, words.from, words.to);
    // Other words may lead elsewhere.
    const isSame = plainWords(textContent.slice(from, to)) === plainWords(text.slice(words.from, words.to));
    if (mark.type.name === 'link' && !isSame) return marked;
    // A heading has looks of its own.
    if (from >= to || (isFormat(mark) && line.type.name !== 'p')) return marked;
    return withMark(marked, mark, from, to);
  }, line);
  return old.chips.length ? withChips(formatted, old, edits) : formatted;
}

/** Empty ones don't count. */
const linesOf = (nodes: readonly Node[]): readonly Node[] =>
  nodes.flatMap(node => (node.isTextblock ? (node.childCount ? node : []) : linesOf(node.children)));

interface Place {
  line: number;
  at: number;
}

/** Finds words that stand in these lines once, be they no part of others. Long notes have thousands of lines and formats. */
function onlyPlaceIn(lines: readonly string[]): (words: string) => Place | undefined {
  const places = new Map<string, Place[]>();
  for (const [line, text] of lines.entries())
    for (const { text: word, at } of wordsIn(text))
      if (!places.get(word)?.push({ line, at })) places.set(word, [{ line, at }]);
  return words => {
    const starts = wordsIn(words).map(({ text, at: before }) => ({ before, places: places.get(text) ?? [] }));
    const rarest = starts.reduce((a, b) => (b.places.length < a.places.length ? b : a));
    let only: Place | undefined;
    for (const { line, at } of rarest.places) {
      const [text, start] = [lines[line], at - rarest.before];
      const isPart = () => splitsWord(text, start) || splitsWord(text, start + words.length);
      if (!text.startsWith(words, start) || isPart()) continue;
      if (only) return;
      only = { line, at: start };
    }
    return only;
  };
}

/** Whatever lines an answer makes of the old ones, words that both have once keep their link, comment and format. */
function withSameWords(answer: readonly Node[], lines: readonly Line[]): readonly Node[] {
  const placeBefore = onlyPlaceIn(lines.map(({ text }) => text));
  const placeAfter = onlyPlaceIn(linesOf(answer).map(({ textContent }) => textContent));
  const isOn = (mark: Mark) => answer.some(node => node.rangeHasMark(0, node.content.size, mark));
  const found = new Map<number, { mark: Mark; from: number; to: number }[]>();
  for (const { text, marks } of lines)
    for (const { mark, from, to } of marks) {
      const words = text.slice(from, to).trim();
      const isLost = isFormat(mark)
        ? to - from < text.trim().length
        : mark.type.name === 'link' || !isOn(mark);
      const place = words && isLost && placeBefore(words) && placeAfter(words);
      if (!place) continue;
      const { line, at } = place;
      const kept = { mark, from: at, to: at + words.length };
      if (!found.get(line)?.push(kept)) found.set(line, [kept]);
    }
  let next = 0;
  const take = (node: Node): Node => {
    if (!node.isTextblock) return node.isLeaf ? node : node.copy(Fragment.from(node.children.map(take)));
    const kept = node.childCount ? found.get(next++) : undefined;
    if (!kept || !hasRole(node, 'line') || node.textContent.length !== node.content.size) return node;
    return kept
      .filter(({ mark }) => !isFormat(mark) || node.type.name === 'p')
      .reduce((line, { mark, from, to }) => withMark(line, mark, from, to), node);
  };
  return found.size ? answer.map(take) : answer;
}

export const countLines = (nodes: readonly Node[]): number => linesOf(nodes).length;

/**
 * The assistant reads plain text. In the lines that its answer makes of old ones, words that stay keep
 * their link, lines and words their formats, chips their place, and what others have remarked on words is about those that
 * take their place. Undo takes away no remark: words that stay have none but their own.
 */
export function keepMarks(answer: readonly Node[], doc: Node, from: number, to: number): readonly Node[] {
  const lines = linesIn(doc, from, to);
  if (!lines.some(({ marks, chips }) => marks.length + chips.length)) return answer;
  const olds = oldLinesOf(
    lines.map(({ text }) => text),
    linesOf(answer).map(({ textContent }) => textContent),
  );
  const take = (node: Node): Node => {
    if (!node.isTextblock) return node.isLeaf ? node : node.copy(Fragment.fromArray(node.children.map(take)));
    const old = node.childCount ? olds.shift() : undefined;
    return old === undefined ? node : withMarks(node, lines[old]);
  };
  return withSameWords(answer.map(take), lines);
}
