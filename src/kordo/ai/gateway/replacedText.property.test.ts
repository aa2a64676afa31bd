/** An answer takes the place of whatever is selected: what it says again stays as it is, and so does all around it. */
import fc from 'fast-check';
import { redo, undo } from 'prosemirror-history';
import type { Mark, Node } from 'prosemirror-model';
import { AllSelection, type Selection, TextSelection } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { partsCells } from '../../base/document/deleteText';
import { setEditorInstance } from '../../base/editor/editorInstance';
import { isList } from '../../base/lists/lists';
import { block, p, schema } from '../../base/testing/noteView';
import { parseAIMarkdownResult } from '../answer/parseAIMarkdownResult';
import { getSelectionText } from '../context/aiContext';
import { openAnswerNote } from '../testing/openAnswerNote';
import { AIWriter } from './AIWriter';

// Vitest counts all 500 runs as one test, and each run opens and destroys a note view of its own,
// so two minutes are for all of them together.
vi.setConfig({ testTimeout: 120_000 });

/** Each stands in a note once. */
const vocabulary = `apple river stone cloud window garden paper silver morning bridge candle forest hammer
  island jacket kitchen ladder mirror needle orange pencil quarter rabbit saddle tunnel violin winter
  yellow zebra anchor basket copper dragon engine feather guitar`.split(/\s+/);

const { bold, comment, fontsize, link } = schema.marks;
const looks: Record<string, readonly Mark[]> = {
  plain: [],
  bold: [bold.create()],
  large: [fontsize.create({ value: 20 })],
  linked: [link.create({ href: 'https://notes.test' })],
  remarked: [comment.create({ id: 'c' })],
};

const item = (...words: Node[]) => block('li', p(...words));
const cell = (...content: Node[]) => block('td', ...content);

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
  quote: ([a, b]) => [block('blockquote', p(...a), p(...b))],
  callout: ([a, b]) => [block('callout', p(...a), p(...b))],
  // Dates are inline leaves without letters: one stands between words and two side by side at a
  // line's end, where a count of characters and one of positions could drift apart.
  dates: ([a, b, c]) => [p(...a, ' ', block('date'), ' ', ...b), p(...c, ' ', block('date'), block('date'))],
  table: ([a, b]) => [block('table', block('tr', cell(p(...a)), cell(p(...b))))],
  'list in a cell': ([a, b, c]) => [
    block('table', block('tr', cell(block('ul', item(...a), item(...b))), cell(p(...c)))),
  ],
  // These three take none of the drawn words. As `select` starts from words, a selection holds
  // such a block only by reaching past it, or as part of the whole note.
  file: () => [block('file')],
  card: () => [block('bookmark')],
  rule: () => [block('hr')],
};

/** The looks of a line's words. */
const line = fc.array(fc.constantFrom('plain', 'plain', 'plain', ...Object.keys(looks)), {
  minLength: 1,
  maxLength: 3,
});
/**
 * Three lines are drawn even for kinds that use fewer, as `noteOf` hands all three over. At most 4
 * blocks of 3 lines with 3 words take 36 words, which is just what the vocabulary has: raise a
 * limit here and it needs more words.
 */
const anyBlocks = fc.array(
  fc.tuple(fc.constantFrom(...Object.keys(kinds)), fc.array(line, { minLength: 3, maxLength: 3 })),
  { minLength: 1, maxLength: 4 },
);

/**
 * Builds the blocks between "start" and "finish", which aren't in the vocabulary. They put text
 * above and below whatever is drawn, and give a note of nothing but rules or files words to
 * select.
 */
function noteOf(drawn: readonly [kind: string, lines: string[][]][]): Node[] {
  // Runs on through all lines of all blocks, so no word comes twice. Lines that a kind leaves out
  // use up their words, too.
  let next = 0;
  const wordsOf = (line: string[]) =>
    line.flatMap((look, i) => {
      const word = schema.text(vocabulary[next++], looks[look]);
      if (!i) return [word];
      // Two words that look the same do so together, but each has a link of its own.
      const isRun = look === line[i - 1] && look !== 'linked';
      // The blank shares a look only within a run: bold, bold gives one bold "apple river", while
      // linked, linked gives two links with a plain blank between them.
      return [schema.text(' ', isRun ? looks[look] : []), word];
    });
  return [p('start'), ...drawn.flatMap(([kind, lines]) => kinds[kind](lines.map(wordsOf))), p('finish')];
}

interface Stretch {
  from: number;
  to: number;
}

/**
 * Finds the insides of all textblocks, empty ones too, and all words, both in the order of the
 * document. `select` relies on that order to find the line of a word and its neighbours.
 */
function stretchesOf(doc: Node): { lines: Stretch[]; words: Stretch[] } {
  const lines: Stretch[] = [];
  const words: Stretch[] = [];
  doc.descendants((node, pos) => {
    // A textblock's content begins one position behind the block itself: "start" in the first
    // paragraph, at 0, goes from 1 to 6. Text has no such opening, so words below are counted from
    // `pos` as it is.
    if (node.isTextblock) lines.push({ from: pos + 1, to: pos + 1 + node.content.size });
    for (const { index, 0: word } of node.text?.matchAll(/\S+/g) ?? [])
      words.push({ from: pos + index, to: pos + index + word.length });
  });
  return { lines, words };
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

interface Place {
  word: Stretch;
  line: Stretch;
  /** The end of the line above, and the start of that below. */
  above: number;
  below: number;
}

/**
 * Any numbers will do for `parts`, since they wrap around the count of words, and sorting puts the
 * earlier word first. Both may pick the same word: with two letters off each end, even one of five
 * letters, the shortest here, keeps one. A way that isn't in `ways`, such as "all", selects the
 * whole note.
 */
function select(doc: Node, way: string, ...parts: number[]): Selection {
  if (!(way in ways)) return new AllSelection(doc);
  const { lines, words } = stretchesOf(doc);
  const [first, last] = parts
    .map(part => words[part % words.length])
    .sort((a, b) => a.from - b.from)
    .map((word): Place => {
      // Lines come in order and don't overlap, so the first that ends at or behind the word's end
      // is the one that holds it.
      const at = lines.findIndex(({ to }) => to >= word.to);
      const line = lines[at];
      return {
        word,
        line,
        above: lines[at - 1]?.to ?? line.from,
        below: lines[at + 1]?.from ?? line.to,
      };
    });
  const { from, to } = ways[way](first, last);
  return TextSelection.create(doc, from, to);
}

/** What one sees of a note. */
function draw(node: Node): string {
  const { type, attrs, text } = node;
  const look = node.marks.map(({ type }) => type.name).join('+');
  if (text) return look ? `<${look}>${text}</>` : text;
  // Only what is set shows: an unchecked box looks like one without the attribute. Other
  // attributes, such as ids, may change without a difference in the drawing.
  const set = ['indent', 'level', 'checked']
    .filter(name => attrs[name])
    .map(name => ` ${name}=${attrs[name]}`);
  return `${type.name}${set.join('')}(${node.children.map(draw).join(node.isTextblock ? '' : ' ')})`;
}

/** The lines that stand wholly between two places, each with what it stands in. */
function linesBetween(doc: Node, from: number, to: number): string[] {
  const found: string[] = [];
  doc.descendants((node, pos) => {
    // Lines that the places cut through are left out, as the answer may change these. Empty ones
    // are, too, so this doesn't tell whether an empty line has come or gone.
    if (!node.isTextblock || !node.childCount || pos < from || pos + node.nodeSize > to) return;
    const $pos = doc.resolve(pos);
    const around = Array.from({ length: $pos.depth }, (_, i) => $pos.node(i + 1));
    // Of the lists around an item, the innermost says how it looks.
    const names = around.map((node, i) => (isList(node) && isList(around[i + 1]) ? 'list' : node.type.name));
    found.push([...names, draw(node)].join(' '));
  });
  return found;
}

/**
 * Blocks and leaves count as blanks, or the last word of one line would run into the first of the
 * next.
 */
const wordsIn = (doc: Node, from = 0, to = doc.content.size): string[] =>
  doc.textBetween(from, to, ' ', ' ').split(/\s+/).filter(Boolean);

/**
 * None of the words in these notes contains one of the three names. Without a match it is
 * undefined, which is equal on both sides, too.
 */
const countUnread = (doc: Node) => draw(doc).match(/file|bookmark|date/g)?.length;

/**
 * These words are in no drawn note, so what an answer brings can be told from what was there.
 */
const others = {
  'a line': 'mountain ocean',
  lines: 'mountain\n\nocean\n\ndesert',
  items: '- mountain\n- ocean',
  'numbered items': '1. mountain\n2. ocean\n3. desert',
  'a line and items': 'mountain\n\n- ocean\n- desert',
  'a heading': '# mountain\n\nocean',
};

test('an answer changes of a note what it says in other words, and nothing else', () => {
  fc.assert(
    fc.property(
      anyBlocks,
      fc.constantFrom(...Object.keys(ways), 'all'),
      fc.nat(99),
      fc.nat(99),
      fc.constantFrom('the same', 'another word', ...Object.values(others)),
      (drawn, way, first, last, said) => {
        const blocks = noteOf(drawn);
        const note = schema.nodes.doc.create(null, blocks);
        const { $from, $to, from, to } = select(note, way, first, last);
        // Draws that don't hold here are skipped, not failed.
        fc.pre(!partsCells($from, $to) && wordsIn(note, from, to).length > 0);

        const view = openAnswerNote(blocks);
        const { doc, tr } = view.state;
        // ProseMirror takes only selections that point into the current document, so the one made
        // in `note` can't be used again. Its `from` and `to` serve below all the same, as both
        // documents are built from the same blocks.
        view.dispatch(tr.setSelection(select(doc, way, first, last)));
        setEditorInstance({ view } as never);
        // Each line that was read becomes a paragraph of the answer: in Markdown a single line
        // break wouldn't part them.
        const read = getSelectionText(undefined, false)
          .split('\n')
          .map(text => text.trim())
          .filter(Boolean)
          .join('\n\n');
        const isHalf = way === 'from within a word';
        let answer = read;
        let expected: string | undefined = draw(doc);
        if (said === 'another word' && !isHalf) {
          const words = wordsIn(doc, from, to);
          const word = words[first % words.length];
          // Replaces the first match only, which is the chosen word, as each stands in the note
          // once.
          answer = read.replace(word, 'mountain');
          // Nobody knows where that leads.
          expected = expected.replace(`<link>${word}</>`, word).replace(word, 'mountain');
        } else if (said !== 'the same' && said !== 'another word') {
          answer = said;
          // How other lines should look isn't foretold: for these answers only the words, the
          // surroundings and the unread blocks are compared.
          expected = undefined;
        }

        const writer = new AIWriter(view);
        writer.replace(parseAIMarkdownResult(answer, { requestId: 'r' }));
        const after = view.state.doc;
        after.check();
        const now = draw(after);
        const about = `${way}: ${JSON.stringify(read)} to ${JSON.stringify(answer)} in\n${draw(doc)}\n${now}`;
        if (expected !== undefined) expect(now, about).toBe(expected);
        const words = [...wordsIn(doc, 0, from), ...answer.match(/[a-z]+/g)!, ...wordsIn(doc, to)];
        // Half words can't be compared one by one: with "ple riv" selected in "apple river" the
        // parts are "ap", "ple", "riv" and "er", but the note has two words. Without blanks both
        // sides read "appleriver".
        const glue = isHalf ? '' : ' ';
        expect(wordsIn(after).join(glue), about).toBe(words.join(glue));
        const above = linesBetween(doc, 0, from);
        const below = linesBetween(doc, to, doc.content.size);
        const lines = linesBetween(after, 0, after.content.size);
        expect(lines.slice(0, above.length), about).toEqual(above);
        // Counted from the end, since the answer may have more or fewer lines than it replaces: of
        // 8 lines with 2 below the selection, those from index 6 on must be the old ones.
        expect(lines.slice(lines.length - below.length), about).toEqual(below);
        expect(countUnread(after), about).toBe(countUnread(doc));

        undo(view.state, view.dispatch);
        // A single undo has to bring everything back, so the whole replacement must be one step of
        // the history. `eq` also compares the attributes that `draw` leaves out.
        expect(view.state.doc.eq(doc), about).toBe(true);
        redo(view.state, view.dispatch);
        expect(view.state.doc.eq(after), about).toBe(true);
        writer.stop();
        view.destroy();
      },
    ),
    { numRuns: 500 },
  );
});
