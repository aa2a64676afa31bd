/*
 * Checks where files and mind maps land in a note, what happens to the text around them, and how
 * an existing picture takes new data. Each test builds a document, puts a selection on it and
 * collects the insertions in one transaction, whose document is then compared as text or by
 * attributes. The view is a bare object, since the code reads only its optional fields. The mind
 * map tests also depend on the shared store, and so set the opened map there before they insert.
 */
import type { Node } from 'prosemirror-model';
import { EditorState, NodeSelection, TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { createSchema } from '../schema/createSchema';
import { setEditingMindmapModule } from '../store/actions';
import { dispatchToStore } from '../store/editorStore';
import { insertMindMapImage, insertResourceNode, updateResourceNodes } from './resourceInsertion';

const schema = createSchema();
const { doc, image, p, table, tr, td } = schema.nodes;
const cell = td.create(null, p.create(null, schema.text('cell')));
/**
 * `rows` is a table with one cell, `pair` one with two cells side by side, which gives the drop
 * tests a border between cells to aim at.
 */
const [rows, pair] = [[cell], [cell, cell]].map(cells => table.create(null, tr.create(null, cells)));
const date = td.create({ typeInfo: { type: 'date', data: {} } }, cell.content);
const dates = schema.nodes.smarttable.create(null, tr.create(null, date));
const [a, b] = ['a', 'b'].map(text => p.create(null, schema.text(text)));
const list = schema.nodes.ul.create(
  null,
  [a, b].map(line => schema.nodes.li.create(null, line)),
);
const box = schema.nodes.callout.create(null, a);

test.each([
  ['at the end of the last line', 3, 'p(ab) 1 2 3 p()'],
  ['within a line', 2, 'p(a) 1 2 3 p(b)'],
  ['before a line', 1, '1 2 3 p(ab)'],
  ['before a picture', 3, 'p(ab) 1 2 3 p() picture', [image.create({ filename: 'picture' })]],
  ['before a table', 3, 'p(ab) 1 2 3 p() p(cell)', [table.create(null, tr.create(null, cell))]],
])('files added together %s stand in their order below it', (_place, caret, expected, below = []) => {
  // In `p(ab)` position 1 is before the "a", 2 between the letters and 3 behind the "b"; the
  // carets of the cases above count on this.
  const start = EditorState.create({ doc: doc.create(null, [p.create(null, schema.text('ab')), ...below]) });
  const state = start.apply(start.tr.setSelection(TextSelection.create(start.doc, caret)));
  const { tr } = state;
  // One transaction takes all three files, and `multiple` is true. The first goes by the caret;
  // the later ones find the document changed and go on from where the last one left off.
  for (const filename of ['1', '2', '3'])
    insertResourceNode({} as never, tr, state, { hash: filename, filename, mime: 'text/plain' }, null, true);
  const blocks = tr.doc.children.map(node => node.attrs.filename ?? `p(${node.textContent})`);
  expect(blocks.join(' ')).toBe(expected);
  // What is typed next is written below them, and over nothing.
  expect(tr.selection.$from.parent).toBe(tr.doc.lastChild?.isTextblock ? tr.doc.lastChild : tr.doc.child(4));
  expect(tr.selection.empty).toBe(true);
});

test('a picture stays one, as large as it was, when the host leaves that empty', () => {
  const picture = image.create({ hash: 'a', mime: 'image/png', filename: 'a.png', width: 20 });
  const state = EditorState.create({ doc: doc.create(null, picture) });
  const { tr } = state;
  // The empty texts must not overwrite the type, name and width of the picture. The record has no
  // reference either, so the one made up for it must not replace the picture's own.
  const record = { hash: 'a', uploadstate: 'uploaded' as const, mime: '', filename: '', width: '' };
  updateResourceNodes({} as never, tr, state, record);
  expect(tr.doc.firstChild!.attrs).toEqual({ ...picture.attrs, uploadstate: 'uploaded' });
});

test('files added together to a list part it once', () => {
  const { ul, li } = schema.nodes;
  const item = (text: string) => li.create(null, p.create(null, schema.text(text)));
  const start = EditorState.create({ doc: doc.create(null, [ul.create(null, [item('a'), item('b')])]) });
  // Position 4 is the end of "a". The first file parts the list there and leaves the caret in a
  // new empty item below; the others must go directly above that lower list instead of parting it
  // again.
  const state = start.apply(start.tr.setSelection(TextSelection.create(start.doc, 4)));
  const { tr } = state;
  for (const hash of ['1', '2', '3'])
    insertResourceNode({} as never, tr, state, { hash, filename: hash, mime: 'text/plain' }, null, true);
  expect(`${tr.doc}`).toBe('doc(ul(li(p("a"))), file, file, file, ul(li(p), li(p("b"))))');
  expect(tr.doc.children.map(({ attrs }) => attrs.filename).join('')).toBe('123');
});

test('files put in on an empty line of a list or callout take its place, and leave an empty callout', () => {
  const { ul, li, callout } = schema.nodes;
  const line = (text: string) => p.create(null, text ? schema.text(text) : null);
  const item = (text: string) => li.create(null, line(text));
  const shapeOf = (block: Node, caret: number) => {
    const start = EditorState.create({ doc: doc.create(null, [block, line('end')]) });
    const state = start.apply(start.tr.setSelection(TextSelection.create(start.doc, caret)));
    const { tr } = state;
    for (const hash of ['1', '2'])
      insertResourceNode({} as never, tr, state, { hash, mime: 'text/plain' }, null, true);
    // Typing "new" afterwards makes the caret's place visible in the result.
    return `${tr.insertText('new').doc}`;
  };
  // Position 8 is inside the empty second item. It isn't lost: it becomes the first item of the
  // lower list and takes what is typed.
  expect(shapeOf(ul.create(null, ['a', '', 'c'].map(item)), 8)).toBe(
    'doc(ul(li(p("a"))), file, file, ul(li(p("new")), li(p("c"))), p("end"))',
  );
  // Position 5 is the callout's empty last line. That line goes, and the caret moves on to the
  // start of "end".
  expect(shapeOf(callout.create(null, ['a', ''].map(line)), 5)).toBe(
    'doc(callout(p("a")), file, file, p("newend"))',
  );
  // Here the empty line is the callout's only one, so it stays to keep the callout filled.
  expect(shapeOf(callout.create(null, line('')), 2)).toBe('doc(callout(p), file, file, p("newend"))');
});

test('a file dropped on a line goes where one put in at the caret goes, and leaves no empty line', () => {
  const { h, ul, li } = schema.nodes;
  const items = ['c', 'd'].map(text => li.create(null, p.create(null, schema.text(text))));
  const blocks = [h.create(null, schema.text('ab')), p.create(), ul.create(null, items)];
  const start = EditorState.create({ doc: doc.create(null, blocks) });
  // The start, middle and end of the heading, the inside of the empty line, then both ends of "c"
  // and of "d". Each is a place where a caret can stand.
  const places = [1, 2, 3, 5, 9, 10, 14, 15];
  const put = (caret: number, place: number | null) => {
    const state = start.apply(start.tr.setSelection(TextSelection.create(start.doc, caret)));
    const { tr } = state;
    insertResourceNode({} as never, tr, state, { hash: '1', mime: 'text/plain' }, place);
    return `${tr.doc}`;
  };
  // The caret stays in the heading at 2 while the file is dropped elsewhere, so equal results show
  // that the drop place alone decides.
  expect(places.map(place => put(2, place))).toEqual(places.map(place => put(place, null)));
  expect(put(2, 1)).toMatch(/^doc\(file, h\("ab"\), p,/);
});

// The numbers are positions between nodes, not in text. In the list, 2 lies inside the first item
// but before its line, and 7 likewise in the second; 14 is the end of the note, right behind the
// table.
test.each([
  ['below a last table', [p.create(), rows], 14, 'p, table(tr(td(p("cell")))), FILES, p'],
  ['below the empty line of a new note', [p.create()], 2, 'FILES, p'],
  ['on the marker of an item', [list], 2, 'FILES, ul(li(p("a")), li(p("b")))'],
  ['on the marker of the next one', [list], 7, 'ul(li(p("a"))), FILES, ul(li(p("b")))'],
  ['at the upper edge of a callout', [box], 1, 'FILES, callout(p("a"))'],
  ['between the edges of two cells', [pair], 10, 'table(tr(td(p("cell")), td(FILES, p("cell"))))'],
  ['in a cell whose date is picked', [dates], 9, 'smarttable(tr(td(p("cell")))), FILES, p'],
])('files dropped %s part and empty nothing there', (_where, blocks, place, expected) => {
  const state = EditorState.create({ doc: doc.create(null, blocks) });
  const dropPlace = { from: place, to: place, isGone: false, drop() {} };
  // Each case runs with one file and with two. As strings, '12' is greater than '1' and '1' is
  // not, which makes `multiple` true only for the pair.
  for (const hashes of ['1', '12']) {
    const { tr } = state;
    for (const hash of hashes)
      insertResourceNode({ dropPlace } as never, tr, state, { hash, mime: 'text/plain' }, null, hashes > '1');
    expect(`${tr.doc}`).toBe(`doc(${expected.replace('FILES', [...hashes].fill('file').join(', '))})`);
  }
});

test.each([
  ['its place', { isGone: false }, 'p(a) new p(words)'],
  ['a place below them, when somebody has deleted it', { isGone: true }, 'p(a) old p(words) new p()'],
  ['a place below them, when it comes again', undefined, 'p(a) old p(words) new p()'],
])('an edited mind map takes no selected words, but %s', (_place, old, expected) => {
  // The picture fills positions 3 to 4 and "words" 5 to 10, which is what the place and the
  // selection below refer to.
  const blocks = [p.create(null, schema.text('a')), image.create({ filename: 'old', marks: 'map' })];
  const start = EditorState.create({
    doc: doc.create(null, [...blocks, p.create(null, schema.text('words'))]),
  });
  const state = start.apply(start.tr.setSelection(TextSelection.create(start.doc, 5, 10)));
  const place = old && { from: 3, to: 4, ...old, drop() {} };
  dispatchToStore(setEditingMindmapModule({ place }));
  const { tr } = state;
  // The markup `map` holds no identifiers, so it can't be told apart as another map, and the
  // opened place decides.
  insertMindMapImage({} as never, tr, state, { hash: 'n', filename: 'new', mime: 'image/png', vqml: 'map' });
  expect(tr.doc.children.map(node => node.attrs.filename ?? `p(${node.textContent})`).join(' ')).toBe(
    expected,
  );
});

/**
 * Builds encoded markup in which the root is always `1`, so two maps share that identifier even
 * when they have nothing else in common.
 */
const map = (...ids: string[]) =>
  encodeURIComponent(
    `<vq-note><center>${JSON.stringify({ id: '1', name: '', children: ids.map(id => ({ id })) })}</center></vq-note>`,
  );

// Two shared identifiers make it the same map: `a, b` and `b, c` share `1` and `b`, whereas `x`
// shares only the root. In the last case the identifiers agree, but the answer with a reference
// has already closed the edit.
test.each([
  ['that was opened takes its place', map('b', 'c'), false, 'map(new)'],
  ['that is new stands behind the one that was opened', map('x'), false, 'map(old) map(new)'],
  ['that follows an edit with a reference stands behind it', map('a', 'b'), true, 'map(old) map(new)'],
])('a mind map %s', (_what, vqml, isAnswered, expected) => {
  const marks = map('a', 'b');
  const comment = [{ id: 'thread', info: { resolved: false } }];
  const opened = image.create({ filename: 'old', reference: 'r', marks, comment });
  const start = EditorState.create({ doc: doc.create(null, [opened, p.create()]) });
  // The result must be the same whether the picture itself is selected or the caret is in the line
  // below it.
  for (const selection of [NodeSelection.create(start.doc, 0), TextSelection.create(start.doc, 2)]) {
    // Set anew for each selection, because the insertion clears it from the store.
    dispatchToStore(
      setEditingMindmapModule({ place: { from: 0, to: 1, isGone: false, drop() {} }, reference: 'r' }),
    );
    const state = start.apply(start.tr.setSelection(selection));
    const { tr } = state;
    const insert = (change: object) =>
      insertMindMapImage({} as never, tr, state, { hash: 'n', mime: 'image/png', ...change });
    if (isAnswered) insert({ reference: 'r', vqml: marks });
    insert({ filename: 'new', vqml });
    const maps = tr.doc.children.filter(({ type }) => type === image);
    expect(maps.map(({ attrs }) => `map(${attrs.filename})`).join(' ')).toBe(expected);
    // The comments stay with the map at the first place, even when its picture is replaced; a map
    // added behind it starts without any.
    expect(maps.map(({ attrs }) => attrs.comment)).toEqual([comment, null].slice(0, maps.length));
  }
});

test('an edited copy of a mind map leaves the one that it was dragged off as it was', () => {
  const original = image.create({ hash: 'o', filename: 'old', reference: 'r', marks: map('a', 'b') });
  // Both pictures have the reference `r`; the store names the second one, at 1 to 2, as the one
  // opened.
  let state = EditorState.create({ doc: doc.create(null, [original, original, p.create()]) });
  dispatchToStore(
    setEditingMindmapModule({ place: { from: 1, to: 2, isGone: false, drop() {} }, reference: 'r' }),
  );
  // The host may save it more than once.
  for (const filename of ['new', 'newer']) {
    const { tr } = state;
    const record = { hash: filename, filename, mime: 'image/png', reference: 'r', vqml: map('a', filename) };
    expect(insertMindMapImage({} as never, tr, state, record)).toBe(true);
    // The first save gives the untouched copy another reference. The second save finds the store
    // cleared and goes by `r` alone, so it must see the changed document to meet just one picture.
    state = state.apply(tr);
  }
  const maps = state.doc.children.slice(0, 2).map(({ attrs: { filename, marks } }) => [filename, marks]);
  expect(maps).toEqual([
    ['old', map('a', 'b')],
    ['newer', map('a', 'newer')],
  ]);
});
