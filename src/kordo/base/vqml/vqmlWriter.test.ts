/*
 * Checks the written note on two points: file names count when documents are compared, and lists
 * with some boxed items survive writing and reading.
 */
import { expect, test } from 'vitest';
import { make, p } from '../testing/testEditor';
import { generateNoteDoc } from './generateNoteDoc';
import { getVQML, isStoredAlike } from './vqmlWriter';

test('a file that gets another name is a change of the note, wherever it stands', () => {
  const named = (filename: string) =>
    ['file', 'audio', 'video', 'image'].map(type => make(type, [], { hash: 'h', filename }));
  const places = [
    ...named('a').map((_, i) => (name: string) => named(name)[i]),
    ...named('a').map(
      (_, i) => (name: string) =>
        make('table', make('tr', [make('td', p('x')), make('td', [p('y'), named(name)[i]])])),
    ),
  ];
  for (const place of places) {
    const doc = (name: string) => make('doc', [p('before'), place(name), p('after')]);
    doc('a').check();
    // Both documents have the same size and block count, so the names "a" and "b" decide before
    // that block's markup is compared; for the table they are found among its descendants.
    expect(isStoredAlike(doc('a'), doc('b')), String(doc('a'))).toBe(false);
    expect(isStoredAlike(doc('a'), doc('a')), String(doc('a'))).toBe(true);
  }
});

test('the items beside one that begins with a box get none when the note is opened again', () => {
  const item = (text: string, isTask = false) => make('li', p([...(isTask ? [make('todo')] : []), text]));
  const list = make('ul', [
    make('ul', [item('a')]),
    item('b'),
    item('c', true),
    make('ul', [item('d')]),
    item('e'),
  ]);
  // Writing parts the list at each change of box: a nested list stays with the item before it, and
  // a leading one with the item after it, which gives [a, b], [c, d] and [e].
  const doc = make('doc', [list]);
  expect(String(generateNoteDoc(getVQML(doc, doc.type.schema), doc.type.schema))).toBe(
    'doc(ul(ul(li(p("a"))), li(p("b"))), todolist(li(p("c")), ul(li(p("d")))), ul(li(p("e"))))',
  );
});
