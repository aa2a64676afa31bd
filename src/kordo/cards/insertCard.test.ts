/*
 * Checks where cards land and where the caret goes on, using small documents built from the
 * editor's own schema. Each test puts a caret at a counted position, inserts, and compares the
 * outcome as text, so a stray empty paragraph or a lost list item shows as well. The list and
 * quote tests type "new" afterwards, which makes the caret's place visible in the document.
 */
import type { Node } from 'prosemirror-model';
import { EditorState, TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { createSchema } from '../base/schema/createSchema';
import { insertCardAtCaret, insertCardAtSelection } from './insertCard';

const schema = createSchema();
const { doc, p, bookmark } = schema.nodes;

// Opening or closing a node counts one, and so does a letter or a card. In the first row p(ab)
// takes 0 to 4 and the card 4 to 5, so the new paragraph opens at 5 and its inside is 6.
test.each([
  ['behind the last text', 3, 'p(ab) bookmark p()', 6],
  ['within a text', 2, 'p(a) bookmark p(b)', 5],
])('a card %s leaves the caret below it', (_place, caret, shape, after) => {
  const state = EditorState.create({ doc: doc.create(null, p.create(null, schema.text('ab'))) });
  const at = state.apply(state.tr.setSelection(TextSelection.create(state.doc, caret)));
  const { selection, doc: changed } = at.apply(insertCardAtCaret(at, bookmark.create({ href: 'b' })));
  const blocks = changed.children.map(({ type, textContent }) =>
    type === p ? `p(${textContent})` : type.name,
  );
  expect(blocks.join(' ')).toBe(shape);
  expect([selection instanceof TextSelection, selection.from]).toEqual([true, after]);
});

test.each([
  ['at the end of a list item', 'a', 'doc(ul(li(p("a"))), '],
  ['for the empty first item of a list', '', 'doc('],
])('cards %s leave one line to write on in: the next item', (_place, first, above) => {
  const { ul, li } = schema.nodes;
  const items = [first, 'b'].map(text => li.create(null, p.create(null, text ? schema.text(text) : null)));
  const start = EditorState.create({ doc: doc.create(null, [ul.create(null, items)]) });
  // ul, li and p open before the first text, which thus starts at 3. The caret comes to 4 behind
  // "a", and to 3 in the empty item.
  const state = start.apply(start.tr.setSelection(TextSelection.create(start.doc, 3 + first.length)));
  const { tr } = state;
  insertCardAtSelection(tr, state, bookmark.create({ href: 'b' }), bookmark.create({ href: 'c' }));
  expect(`${tr.insertText('new').doc}`).toBe(`${above}bookmark, bookmark, ul(li(p("new")), li(p("b"))))`);
});

test('a card for an empty line of a list or quote stands right above that, not above them', () => {
  const { ul, li, blockquote } = schema.nodes;
  // ProseMirror refuses an empty text node, so an empty line gets no child.
  const line = (text: string) => p.create(null, text ? schema.text(text) : null);
  const item = (text: string) => li.create(null, line(text));
  const shapeOf = (block: Node, caret: number) => {
    const start = EditorState.create({ doc: doc.create(null, block) });
    const state = start.apply(start.tr.setSelection(TextSelection.create(start.doc, caret)));
    return `${insertCardAtCaret(state, bookmark.create({ href: 'b' })).insertText('new').doc}`;
  };
  // The item "a" ends at 6; the empty li and its p open there, which puts the caret at 8.
  expect(shapeOf(ul.create(null, ['a', '', 'c'].map(item)), 8)).toBe(
    'doc(ul(li(p("a"))), bookmark, ul(li(p("new")), li(p("c"))))',
  );
  expect(shapeOf(blockquote.create(null, ['a', ''].map(line)), 5)).toBe(
    'doc(blockquote(p("a")), bookmark, blockquote(p("new")))',
  );
});
