/*
 * Builds random notes for property tests and turns two numbers into a selection within them. A
 * draw names up to four kinds of block, each with the looks of three lines; blocksOf turns these
 * into nodes with words from the vocabulary. Later, select lists the words of the finished
 * document, picks two by number and applies one of the ways to them. The words are handed out in a
 * fixed order, so the same draw gives the same text.
 */
import fc from 'fast-check';
import type { Mark, Node } from 'prosemirror-model';
import { AllSelection, type Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { findAnyCell, findAnyTable, findTable } from '../../base/tables/tableFinders';
import { block, p, schema } from '../../base/testing/noteView';

/** For tests: random notes, and what one selects in them. */

/** Each stands in a note once. */
const vocabulary = `apple river stone cloud window garden paper silver morning bridge candle forest hammer
  island jacket kitchen ladder mirror needle orange pencil quarter rabbit saddle tunnel violin winter
  yellow zebra anchor basket copper dragon engine feather guitar`.split(/\s+/);

const { bold, comment, fontsize, forecolor, link } = schema.marks;
const linkTo = (name: string) => link.create({ href: `https://${name}.test` });
const looks: Record<string, readonly Mark[]> = {
  plain: [],
  bold: [bold.create()],
  'bold and red': [bold.create(), forecolor.create({ color: '#ff0000' })],
  large: [fontsize.create({ value: 20 })],
  linked: [linkTo('notes')],
  'linked together': [linkTo('pages')],
  remarked: [comment.create({ id: 'c' })],
};

const item = (...words: Node[]) => block('li', p(...words));
const cell = (...content: Node[]) => block('td', ...content);
const row = (...cells: Node[]) => block('tr', ...cells);

/** Each makes blocks of three lines of words, or of some of them. */
const kinds: Record<string, (lines: Node[][]) => Node[]> = {
  paragraph: ([a]) => [p(...a)],
  lines: ([a, b]) => [p(...a), p(), p({ indent: 1 }, ...b)],
  heading: ([a, b]) => [block('h', { level: 2 }, ...a), p(...b)],
  list: ([a, b, c]) => [block('ul', item(...a), item(...b), item(...c))],
  'inner list': ([a, b, c]) => [block('ul', item(...a), block('ol', item(...b)), item(...c))],
  'deep list': ([a, b, c]) => [block('ol', item(...a), block('ol', item(...b), block('ol', item(...c))))],
  tasks: ([a, b]) => [p(block('todo'), ...a), p(block('todo', { checked: true }), ...b)],
  'task list': ([a, b]) => [block('todolist', item(...a), block('li', { checked: true }, p(...b)))],
  'tasks and bullets': ([a, b, c]) => [
    block('todolist', block('li', { checked: true }, p(...a)), block('ul', item(...b)), item(...c)),
  ],
  centred: ([a, b]) => [
    p({ textAlign: 'center' }, ...a),
    block('h', { level: 1, textAlign: 'center' }, ...b),
  ],
  quote: ([a, b]) => [block('blockquote', p(...a), p(...b))],
  callout: ([a, b]) => [block('callout', p(...a), p(...b))],
  dates: ([a, b, c]) => [p(...a, ' ', block('date'), ' ', ...b), p(...c, ' ', block('date'), block('date'))],
  'locked word': ([a, b]) => [p(...a, ' ', block('crypt', { ciphertext: 'c' }), ' ', ...b)],
  // Only the text of the words goes in, without their marks. The second line starts with two
  // blanks, so there is an indent to keep.
  code: ([a, b]) => [block('codeblock', ...plain(a), '\n  ', ...plain(b))],
  // The last cell has no words, so a selection of cells can take in an empty one.
  table: ([a, b, c]) => [block('table', row(cell(p(...a)), cell(p(...b))), row(cell(p(...c)), cell(p())))],
  'list in a cell': ([a, b, c]) => [
    block('table', row(cell(block('ul', item(...a), item(...b))), cell(p(...c)))),
  ],
  'smart table': ([a, b]) => [block('smarttable', row(cell(p(...a)), cell(p(...b))))],
  picture: ([a, b]) => [p(...a), block('img'), p(...b)],
  file: () => [block('file')],
  card: () => [block('bookmark')],
  rule: () => [block('hr')],
};

/**
 * The kinds use this before its declaration, which works because they run only when a note is
 * generated. The text is there, as the words of a line are text nodes.
 */
const plain = (words: readonly Node[]) => words.map(({ text }) => text!);

/** The looks of a line's words. */
const line = fc.array(fc.constantFrom('plain', 'plain', 'plain', ...Object.keys(looks)), {
  minLength: 1,
  maxLength: 3,
});

/** What stands above and below. */
const ends: Record<string, Node[][]> = {
  words: [[p('start')], [p('finish')]],
  'empty lines': [[p()], [p()]],
  nothing: [[], []],
};

function blocksOf(drawn: readonly [kind: string, lines: string[][]][], around: string): Node[] {
  // Counts through the whole note, which keeps its words distinct. A kind that ignores some of its
  // three lines still uses up their words. Four blocks of three lines of three words take 36,
  // exactly what the vocabulary holds, so higher limits need more words.
  let next = 0;
  const wordsOf = (line: string[]) =>
    line.flatMap((look, i) => {
      const word = schema.text(vocabulary[next++], looks[look]);
      if (!i) return [word];
      // Two words do so together what both do, but some have a link of their own.
      const before = line[i - 1] === 'linked' ? [] : looks[line[i - 1]];
      // The blank gets the marks that both neighbours have: between 'bold' and 'bold and red' it
      // is bold but not red. After 'linked' it has none, so two such words are two links, while
      // two that are 'linked together' form one.
      const shared = before.filter(mark => mark.isInSet(looks[look]));
      return [schema.text(' ', shared), word];
    });
  const [above, below] = ends[around];
  return [...above, ...drawn.flatMap(([kind, lines]) => kinds[kind](lines.map(wordsOf))), ...below];
}

/**
 * 'words' is listed twice among the surroundings, so it is drawn about as often as the other two
 * together.
 */
export const anyNote: fc.Arbitrary<Node[]> = fc
  .tuple(
    fc.array(fc.tuple(fc.constantFrom(...Object.keys(kinds)), fc.tuple(line, line, line)), {
      minLength: 1,
      maxLength: 4,
    }),
    fc.constantFrom('words', ...Object.keys(ends)),
  )
  .map(drawn => blocksOf(...drawn));

interface Stretch {
  from: number;
  to: number;
}

interface Place {
  word: Stretch;
  line: Stretch;
  /** The end of the line above, and the start of that below. */
  above: number;
  below: number;
}

/** What one selects from one place to another: both are lines and words, the first one first. */
const ways: Record<string, (first: Place, last: Place) => Stretch> = {
  'a word': ({ word }) => word,
  'a word and the blank behind it': ({ word, line }) => ({
    from: word.from,
    to: Math.min(word.to + 1, line.to),
  }),
  'from word to word': (first, last) => ({ from: first.word.from, to: last.word.to }),
  'from within a word': (first, last) => ({ from: first.word.from + 2, to: last.word.to - 2 }),
  'down to the next line': (first, last) => ({ from: first.word.from, to: last.below }),
  'whole lines': (first, last) => ({ from: first.line.from, to: last.line.to }),
  'whole lines down to the next': (first, last) => ({ from: first.line.from, to: last.below }),
  'from the end of the line above': (first, last) => ({ from: first.above, to: last.line.to }),
};

/**
 * Finds the words in document order, each with its line and the nearest ends of the neighbouring
 * lines. The lines are gathered in a pass of their own, because a word also needs the line after
 * its own.
 */
function placesIn(doc: Node): Place[] {
  const lines: Stretch[] = [];
  const places: Place[] = [];
  doc.descendants((node, pos) => {
    if (node.isTextblock) lines.push({ from: pos + 1, to: pos + 1 + node.content.size });
  });
  doc.descendants((node, pos) => {
    for (const { index, 0: text } of node.text?.matchAll(/\S+/g) ?? []) {
      const word = { from: pos + index, to: pos + index + text.length };
      const at = lines.findIndex(({ to }) => to >= word.to);
      const line = lines[at];
      // The first line has none above and the last none below; their own start and end stand in.
      const [above, below] = [lines[at - 1]?.to ?? line.from, lines[at + 1]?.from ?? line.to];
      places.push({ word, line, above, below });
    }
  });
  return places;
}

/** How somebody selects something, whatever the note: two numbers say which of its words. */
export const anyWay = fc.tuple(fc.constantFrom(...Object.keys(ways), 'all', 'cells'), fc.nat(99), fc.nat(99));

/**
 * Numbers beyond the count of words wrap round: among 7 words, 99 picks the one at index 1.
 * Sorting makes the order of the numbers irrelevant. Ways that use the last place need two
 * numbers.
 */
export function select(doc: Node, way: string, ...parts: number[]): Selection {
  const places = placesIn(doc);
  if (way === 'all' || !places.length) return new AllSelection(doc);
  const [first, last] = parts
    .map(part => places[part % places.length])
    .sort((a, b) => a.word.from - b.word.from);
  const $word = doc.resolve(first.word.from);
  const table = findTable($word);
  if (way === 'cells' && table) {
    // Going back over the closing of the table and of its last row leads to just behind the last
    // cell; less the size of that cell, it is the position before it.
    const end = table.pos + table.node.nodeSize - 2;
    const lastCell = end - table.node.lastChild!.lastChild!.nodeSize;
    return CellSelection.create(doc, findAnyCell($word)!.pos, lastCell);
  }
  // 'cells' is not among the ways, so outside a table it selects a single word.
  const { from, to } = (ways[way] ?? ways['a word'])(first, last);
  const tables = [from, to].map(pos => findAnyTable(doc.resolve(pos)));
  // Ends in the same table, or both outside of tables, compare as equal and stay as they are. With
  // two different tables, both ends are widened.
  const [above, below] = tables[0]?.pos === tables[1]?.pos ? [] : tables;
  // Who selects text and a part of a table has the whole table.
  return TextSelection.create(doc, above?.pos ?? from, below ? below.pos + below.node.nodeSize : to);
}
