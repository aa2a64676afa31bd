/*
 * Checks the flags for the top toolbar, and when the bar of formats may open, against one note
 * that holds a block of each tested kind. Selections are made by looking up a text in that note,
 * so no positions need counting and the texts must differ from each other.
 */
import type { Node } from 'prosemirror-model';
import { AllSelection, NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { expect, test } from 'vitest';
import { make, p } from '../../base/testing/testEditor';
import { hasSelectedText, selectionFlags } from './selectionFlags';

const cell = (text: string, type?: string) => make('td', [p(text)], type ? { typeInfo: { type } } : {});
const rows = (...cells: Node[][]) => cells.map(row => make('tr', row));
const chip = make('date', [], {});
const note = make('doc', [
  p(['one', chip]),
  make('h', 'title', { level: 1 }),
  make('ul', [make('li', [p('item')])]),
  make('blockquote', [p('said')]),
  make('callout', [p('look')]),
  make('codeblock', 'code'),
  make('table', rows([cell('a1'), cell('a2')], [cell('a3'), cell('a4')])),
  make('smarttable', rows([cell('day', 'date'), cell('sum', 'number')])),
  make('hr'),
]);

/**
 * Gives the first match, or -1 if there is none. 'inside' finds the text node, whose position is
 * that of a caret before its first letter; 'cell' finds the position before the cell, which
 * `CellSelection.create` needs.
 */
function at(text: string, find: 'inside' | 'cell' = 'inside'): number {
  let found = -1;
  note.descendants((node, pos) => {
    const fits = find === 'cell' ? node.type.name === 'td' : node.isText;
    if (found < 0 && fits && node.textContent === text) found = pos;
  });
  return found;
}
const caret = (text: string) => TextSelection.create(note, at(text));
const range = (text: string) => TextSelection.create(note, at(text), at(text) + text.length);
const cells = (from: string, to: string) => CellSelection.create(note, at(from, 'cell'), at(to, 'cell'));

// The last column names exactly the flags that are set; one too many fails as well. The rule is
// the last block and 1 long, hence the size less 1.
test.each<[string, Selection, string]>([
  ['a caret in a paragraph', caret('one'), 'hasText'],
  ['a word', range('one'), 'hasText hasRange'],
  ['a heading', caret('title'), 'hasText isInHead'],
  ['a list', caret('item'), 'hasText isInList'],
  ['a quote', caret('said'), 'hasText isInBlockquote'],
  ['a callout', caret('look'), 'hasText isInCalloutContent'],
  ['code', caret('code'), 'hasText isInCodeblock'],
  ['a table cell', caret('a1'), 'hasText isInOneTableCell isInTable'],
  ['some cells', cells('a1', 'a2'), 'hasText hasRange isInTable'],
  ['all cells', cells('a1', 'a4'), 'hasText hasRange isInTable nodeSelectionNodeType'],
  ['a date column', caret('day'), 'isInSmartTable isInTable'],
  ['a number column', caret('sum'), 'hasText isInSmartTable isInTable'],
  [
    'a rule',
    NodeSelection.create(note, note.content.size - 1),
    'cannotTransform hasRange nodeSelectionNodeType',
  ],
  ['everything', new AllSelection(note), 'hasText hasRange'],
])('the toolbar knows %s', (_what, selection, flags) => {
  // false and null both drop out, so `nodeSelectionNodeType` counts as set when it holds a name.
  const set = Object.entries(selectionFlags(selection)).filter(([, flag]) => flag);
  expect(set.map(([name]) => name).sort()).toEqual(flags.split(' ').sort());
});

test('the bar of formats is for text', () => {
  expect(hasSelectedText(range('one'))).toBe(true);
  expect(hasSelectedText(caret('one'))).toBe(false);
  // 'one' fills 1 to 4 and the chip 4 to 5: a range that isn't empty, but has no text.
  expect(hasSelectedText(TextSelection.create(note, 4, 5))).toBe(false);
  expect(hasSelectedText(cells('a1', 'a2'))).toBe(false);
});
