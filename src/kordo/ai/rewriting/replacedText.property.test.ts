/** An answer takes the place of whatever is selected, or stands below it. All else of the note stays as it is. */
import fc from 'fast-check';
import { redo, undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { expect, test, vi } from 'vitest';
import { inCodeblock } from '../../base/blocks/codeBlocks';
import { partsCells } from '../../base/document/deleteText';
import { setEditorInstance } from '../../base/editor/editorInstance';
import { isList } from '../../base/lists/lists';
import { schema } from '../../base/testing/noteView';
import { parseAIMarkdownResult } from '../answer/parseAIMarkdownResult';
import { getSelectionText } from '../context/aiContext';
import { AIWriter } from '../gateway/AIWriter';
import { anyNote, anyWay, select } from '../testing/anyNote';
import { openAnswerNote } from '../testing/openAnswerNote';

// Each run of a property opens an editor, writes, undoes and redoes, and does so hundreds of times
// in one test, so a test gets two minutes.
vi.setConfig({ testTimeout: 120_000 });

/** What one sees of a note. */
function draw(node: Node): string {
  const { type, attrs, text } = node;
  const look = node.marks.map(({ type }) => type.name).join('+');
  if (text) return look ? `<${look}>${text}</>` : text;
  // Attributes that are null, false or 0 are left out, so an unset one and a cleared one draw
  // alike and don't fail a comparison.
  const set = ['indent', 'level', 'checked', 'textAlign']
    .filter(name => attrs[name])
    .map(name => ` ${name}=${attrs[name]}`);
  return `${type.name}${set.join('')}(${node.children.map(draw).join(node.isTextblock ? '' : ' ')})`;
}

/** The assistant has read nothing of these. */
const isUnread = (node: Node) =>
  node.isAtom ? !!node.type.spec.selectOnDelete : node.type.name === 'smarttable';

/**
 * Gives the unread nodes that lie wholly in the range, as the document's own objects. The helpers
 * below look for them by identity, so they must come from the note that is then changed, not from
 * an equal copy.
 */
function unreadIn(doc: Node, from = 0, to = doc.content.size): Node[] {
  const found: Node[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    const isOne = isUnread(node) && pos >= from && pos + node.nodeSize <= to;
    if (isOne) found.push(node);
    // Nothing is looked for inside a node that was found, so an unread one within a smart table
    // isn't counted a second time.
    return !isOne;
  });
  return found;
}

/** The lines, pictures and the like that stand wholly between two places, each with what it stands in. */
function linesIn(doc: Node, from = 0, to = doc.content.size, without: readonly Node[] = []): string[] {
  const found: string[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    if (without.includes(node)) return false;
    // An empty paragraph is no line here, nor is one that holds nothing but nodes in `without`:
    // the answer may leave or remove these.
    const isLine = node.isTextblock && node.children.some(child => !without.includes(child));
    // A line that the range cuts through is passed over, so the half-selected first and last lines
    // are compared by their words alone.
    if (!(isLine || (node.isBlock && node.isAtom)) || pos < from || pos + node.nodeSize > to) return true;
    const $pos = doc.resolve(pos);
    const around = Array.from({ length: $pos.depth }, (_, i) => $pos.node(i + 1));
    // Of the lists around an item, the innermost says how it looks.
    const names = around.map((node, i) => (isList(node) && isList(around[i + 1]) ? 'list' : node.type.name));
    found.push([...names, draw(node)].join(' '));
    return false;
  });
  return found;
}

function wordsIn(doc: Node, from = 0, to = doc.content.size, without: readonly Node[] = []): string[] {
  let text = '';
  doc.nodesBetween(from, to, (node, pos) => {
    if (without.includes(node)) return false;
    // Positions are turned into offsets in this text node: with `from` 12 and the node at 10, its
    // first two characters are cut. Other nodes give a blank, which keeps the words of
    // neighbouring blocks apart, while a word that is half bold stays one.
    text += node.text?.slice(Math.max(from - pos, 0), to - pos) ?? ' ';
    return true;
  });
  return text.split(/\s+/).filter(Boolean);
}

/**
 * Their words are those that `isNew` knows. One that is added here must be added there too, or the
 * second test takes it for a part of the note.
 */
const answers = {
  'a line': 'mountain ocean',
  'a title and a line': 'mountain:\n\nocean',
  lines: 'mountain\n\nocean\n\ndesert',
  items: '- mountain\n- ocean',
  'inner items': '- mountain\n  - ocean\n- desert',
  'numbered items': '1. mountain\n2. ocean\n3. desert',
  'a line and items': 'mountain\n\n- ocean\n- desert',
  tasks: '- [ ] mountain\n- [x] ocean',
  'a heading': '# mountain\n\nocean',
  'a quote': '> mountain\n\nocean',
  'a rule': 'mountain\n\n---\n\nocean',
  'a table': '| mountain | ocean |\n| - | - |\n| desert | valley |',
  'a table between lines': 'mountain\n\n| ocean | desert |\n| - | - |\n| valley | meadow |\n\nharbour',
  code: '~~~\nmountain\nocean\n~~~',
  'code between lines': 'mountain\n\n~~~\nocean\n~~~\n\ndesert',
};
const isNew = (text: string) => /mountain|ocean|desert|valley|meadow|harbour/.test(text);
const anyAnswer = fc.constantFrom(...Object.values(answers));

/** Whether the assistant is, for what is selected. */
const isOffered = (selection: Selection) =>
  !(selection instanceof CellSelection) &&
  !partsCells(selection.$from, selection.$to) &&
  ![selection.$from, selection.$to].some(inCodeblock);

/** Writes an answer into the note, and sees that it can be undone. */
function write(view: EditorView, about: string, answer: string, way: 'replace' | 'insert'): Node {
  const { doc } = view.state;
  const writer = new AIWriter(view);
  writer[way](parseAIMarkdownResult(answer, { requestId: 'r' }));
  const after = view.state.doc;
  // Throws where the answer has left content that the schema doesn't allow, before anything is
  // compared.
  after.check();
  // A single undo must bring back the whole note, so an answer that took two undo steps would fail
  // here.
  undo(view.state, view.dispatch);
  expect(view.state.doc.eq(doc), about).toBe(true);
  redo(view.state, view.dispatch);
  expect(view.state.doc.eq(after), about).toBe(true);
  writer.stop();
  view.destroy();
  return after;
}

test('an answer changes of a note what it says in other words, and nothing else', () => {
  fc.assert(
    fc.property(
      anyNote,
      anyWay,
      fc.oneof(fc.constantFrom('the same', 'another word'), anyAnswer),
      (blocks, [way, ...parts], said) => {
        const note = schema.nodes.doc.create(null, blocks);
        const selection = select(note, way, ...parts);
        const { from, to } = selection;
        // Needs no editor, so runs without words or without an offer are dropped before one is
        // opened. The word picked below relies on it: with no words the remainder would be NaN.
        fc.pre(isOffered(selection) && wordsIn(note, from, to).length > 0);

        const view = openAnswerNote(blocks);
        const { doc, tr } = view.state;
        view.dispatch(tr.setSelection(select(doc, way, ...parts)));
        setEditorInstance({ view } as never);
        // A blank line between the lines makes a paragraph of each in Markdown; with single breaks
        // they would run together into one.
        const read = getSelectionText(undefined, false)
          .split('\n')
          .map(text => text.trim())
          .filter(Boolean)
          .join('\n\n');
        const isHalf = way === 'from within a word';
        const kept = unreadIn(doc, from, to);
        let answer = read;
        // Some words of a smart table are in the answer, too, and it stays whole.
        const isRead = !kept.some(node => !node.isAtom);
        let expected = isRead ? draw(doc) : undefined;
        if (said === 'another word' && !isHalf) {
          const words = wordsIn(doc, from, to);
          // The remainder keeps the number within the list: 7 with three words picks the one at
          // index 1.
          const word = words[parts[0] % words.length];
          answer = read.replace(word, 'mountain');
          // Nobody knows where that leads, or whether other code is code.
          const isFixed = new RegExp(`<link>[^<]*${word}|codeblock\\([^)]*${word}`).test(draw(doc));
          // Without an expected drawing, only the checks of words, lines and unread nodes below
          // apply.
          expected = isFixed ? undefined : expected?.replace(word, 'mountain');
        } else if (isNew(said)) {
          answer = said;
          expected = undefined;
        }
        const before = `${way}: ${JSON.stringify(read)} to ${JSON.stringify(answer)} in\n${draw(doc)}`;
        const after = write(view, before, answer, 'replace');

        const about = `${before}\n${draw(after)}`;
        if (expected !== undefined) expect(draw(after), about).toBe(expected);
        // Takes the words out of the Markdown: `- [x] ocean` gives just `ocean`, as markers,
        // numbers and the x are shorter than three letters. A colon stays, since it is part of the
        // text.
        const news = answer === said ? said.match(/[a-z]{3,}:?/g)! : answer.split(/\s+/);
        // A selection that begins within a word leaves its first half joined to the answer: `gar`
        // and `mountain` may be one word in the note and two in this list. Joined without blanks,
        // both read the same.
        const glue = isHalf ? '' : ' ';
        const words = [...wordsIn(doc, 0, from), ...news, ...wordsIn(doc, to)];
        // What the assistant hasn't read stays in the note but is in no answer, so it is left out
        // of the count of words.
        expect(wordsIn(after, 0, undefined, kept).join(glue), about).toBe(words.join(glue));
        const above = linesIn(doc, 0, from);
        const below = linesIn(doc, to);
        const lines = linesIn(after, 0, undefined, kept);
        // Lines above must come first and those below last, in their old order and surroundings.
        // What stands between them is the answer's and the cut lines' affair.
        expect(lines.slice(0, above.length), about).toEqual(above);
        expect(lines.slice(lines.length - below.length), about).toEqual(below);
        expect(unreadIn(after).length, about).toBe(unreadIn(doc).length);
      },
    ),
    { numRuns: 500 },
  );
});

test('an answer stands below what is selected, and the note around it stays whole', () => {
  fc.assert(
    fc.property(anyNote, anyWay, anyAnswer, (blocks, [way, ...parts], answer) => {
      const note = schema.nodes.doc.create(null, blocks);
      const selection = select(note, way, ...parts);
      const { to } = selection;
      fc.pre(selection instanceof CellSelection || isOffered(selection));

      const view = openAnswerNote(blocks);
      const { doc, tr } = view.state;
      view.dispatch(tr.setSelection(select(doc, way, ...parts)));
      const before = `${way}, ${to}: ${JSON.stringify(answer)} in\n${draw(doc)}`;
      const after = write(view, before, answer, 'insert');

      const about = `${before}\n${draw(after)}`;
      const lines = linesIn(after);
      const first = lines.findIndex(isNew);
      const last = lines.findLastIndex(isNew);
      // Everything from the first new line to the last is cut out, with a rule that stands between
      // them. What remains must be the old note, line for line.
      expect([...lines.slice(0, first), ...lines.slice(last + 1)], about).toEqual(linesIn(doc));
      // `linesIn` passes over empty paragraphs, so they are counted apart. Where there are none,
      // both sides are undefined.
      const countEmpty = (node: Node) => draw(node).match(/\bp\(\)/g)?.length;
      expect(countEmpty(after), about).toBe(countEmpty(doc));
      // The index of the first new word is also the number of old words above it. With `two`
      // selected in `one two three`, it may be 2 or 3: not before the selection's end, nor beyond
      // the outermost block that holds it.
      const above = wordsIn(after).findIndex(isNew);
      const end = selection.$to.depth ? selection.$to.after(1) : to;
      expect(above, about).toBeGreaterThanOrEqual(wordsIn(doc, 0, to).length);
      expect(above, about).toBeLessThanOrEqual(wordsIn(doc, 0, end).length);
    }),
    { numRuns: 200 },
  );
});
