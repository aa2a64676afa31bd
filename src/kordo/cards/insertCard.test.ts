import { EditorState, TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { createSchema } from '../base/schema/createSchema';
import { insertCardAtCaret } from './insertCard';

const schema = createSchema();
const { doc, p, bookmark } = schema.nodes;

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
