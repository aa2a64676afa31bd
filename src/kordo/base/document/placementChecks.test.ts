/*
 * Asks the placement checks about one shared note with a paragraph, a list item, a table cell and
 * a callout. The tests point into it by fixed numbers, so a longer text or another block in front
 * shifts the places behind it, and the numbers must follow.
 */
import { EditorState, TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { createSchema } from '../schema/createSchema';
import {
  canWrapIn,
  extendSelectionToBlockEdges,
  selectionFitsParents,
  selectionOutsideContainers,
  topBlocksCanBecome,
} from './placementChecks';

const schema = createSchema();
const { doc, p, h, ul, li, table, tr, td, callout, codeblock, blockquote, hr } = schema.nodes;
const line = (text: string) => p.create(null, schema.text(text));

/** The first paragraph's text starts at 1, the item's at 7, the cell's at 15, the callout's at 22. */
const note = doc.create(null, [
  line('ab'),
  ul.create(null, li.create(null, line('c'))),
  table.create(null, tr.create(null, td.create(null, line('d')))),
  callout.create(null, line('e')),
]);
const select = (from: number, to = from) => TextSelection.create(note, from, to);

test('a cell takes lists, but no headings, rules or tables', () => {
  expect(canWrapIn(td, ul)).toBe(true);
  expect([h, hr, table, callout].map(type => canWrapIn(td, type))).toEqual([false, false, false, false]);
  expect(canWrapIn(blockquote, note.firstChild!.content)).toBe(true);
});

// After the position: whether a heading fits the parent of the text's block, whether the top
// block's content can go into a quote, and whether the place is outside containers.
test.each([
  ['a paragraph', 1, true, true, true],
  ['an item', 7, false, false, true],
  ['a cell', 15, false, false, false],
  ['a callout', 22, false, true, false],
])('%s', (_, at, fitsHeading, becomesQuote, outside) => {
  expect(note.resolve(at).parent.textContent).not.toBe('');
  expect(selectionFitsParents(select(at), -1, h)).toBe(fitsHeading);
  expect(topBlocksCanBecome(select(at), false, codeblock, null, true)).toBe(true);
  expect(topBlocksCanBecome(select(at), true, blockquote, null)).toBe(becomesQuote);
  expect(selectionOutsideContainers(select(at))).toBe(outside);
});

// The end steps from 8 to 9 and 10, then the start from 7 to 6 and 5. Both stop at depth 1, inside
// the list, so the list itself isn't taken in.
test("a selection of an item's whole text takes the item in", () => {
  const { tr: transaction } = EditorState.create({ doc: note, selection: select(7, 8) });
  const { from, to } = extendSelectionToBlockEdges(transaction).selection;
  expect([from, to]).toEqual([5, 10]);
});
