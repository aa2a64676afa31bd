/*
 * Several clients share one note, edit it without knowing of each other, and must end with equal
 * attributes that keep what each of them did. A test gives content to its first client alone,
 * awaits `started()` and synchronizes, so that all of them edit from a common state. Their edits
 * then wait in outboxes until `exchange`, `exchangeInAnyOrder` or a hand-picked update delivers
 * them. Code block settings, column titles, picture marks and memos on recordings are tried this
 * way, some with generated edits and delivery orders, and the later tests add undo and redo.
 */
import fc from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate, type XmlElement } from 'yjs';
import { changeCodeBlock } from '../../../base/blocks/codeBlocks';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { block } from '../../../base/testing/noteView';
import { noteFragment } from '../../binding/sharedTypes';
import { type Client, closeAll, openShared, started, synchronize } from '../../testing/testClients';
import { applyKeptUpdate, applyOthersUpdate } from '../incoming';

// This also runs after a failed test. Tests that open clients repeatedly call `closeAll`
// themselves as well, at the end of each pass.
afterEach(closeAll);

/**
 * The value may hold only some of the settings, such as a title alone. The edit goes through the
 * editor view, as a user's would.
 */
const set = ({ view }: Client, value: object) =>
  view.dispatch(changeCodeBlock(view.state.tr, 0, view.state.doc.firstChild!, value));
const metaOf = ({ view }: Client) => view.state.doc.firstChild!.attrs.meta;

/** Each takes what the others have sent, until nobody has more to say. */
function exchange(...pages: Client[]): void {
  // Taking an update can make a page write an answer, which fills its outbox again, so one pass
  // over the pages may not be enough. `splice(0)` empties an outbox before its updates go out,
  // which leaves there only what was written since.
  for (let round = 0; pages.some(({ outbox }) => outbox.length); round++) {
    // Pages that went on answering each other would loop forever; the twentieth extra round fails
    // the test instead.
    expect(round).toBeLessThan(20);
    for (const { doc, outbox } of pages)
      for (const update of outbox.splice(0))
        for (const other of pages) if (other.doc !== doc) applyUpdate(other.doc, update, 'REMOTE');
  }
}

// Of two values that were written at once, the one of the higher number stays.
test.each([
  [1, 2],
  [2, 1],
])(
  'who names a code block and who chooses its language at once both have their way: %i, %i',
  async (a, b) => {
    // The third client always has number 3, while the two writers swap 1 and 2 between the cases,
    // so each of them once has the lower number.
    const namer = openShared([block('codeblock', 'x')], [], a);
    const [chooser, reader] = [openShared([], [], b), openShared([], [], 3)];
    const pages = [namer, chooser, reader];
    await started();
    synchronize(...pages);
    // The language from before the edits is kept, so that the reader can later set it back on
    // purpose.
    const { lang } = metaOf(namer);
    for (const title of ['n', 'na', 'nam']) set(namer, { title });
    set(chooser, { lang: 'Go' });
    set(chooser, { showLine: false });
    // The chooser hears only the oldest update waiting at the namer, after making its own two
    // changes, so the two know of each other unevenly. The update stays in the outbox and is
    // delivered again by `exchange`, which does no harm, as Yjs ignores what it already has.
    applyUpdate(chooser.doc, namer.outbox[0], 'REMOTE');
    set(namer, { title: 'name' });
    exchange(...pages);
    for (const page of pages)
      expect(metaOf(page)).toMatchObject({ title: 'name', lang: 'Go', showLine: false });
    // Nothing comes back that somebody has changed since.
    set(reader, { lang, title: '' });
    exchange(...pages);
    for (const page of pages) expect(metaOf(page)).toMatchObject({ title: '', lang, showLine: false });
  },
);

// The titles of all columns are one list in one attribute, so two writers replace the same value
// even when they mean different columns. From A and B, "A Price" and "Item B" must give "Item
// Price", and "A Price" with "New A B" must give "New A Price".
test.each([
  [1, 2, 'column'],
  [2, 1, 'column'],
  [1, 2, 'title'],
  [2, 1, 'title'],
])('a title stays when another writes a title or adds a column at once: %i, %i, %s', async (a, b, what) => {
  const heads = (...texts: string[]) => ({
    headInfos: texts.map(text => ({ text, style: {}, cellStyle: {}, countType: 'count' })),
  });
  const row = block('tr', block('td', block('p', 'a')), block('td', block('p', 'b')));
  const namer = openShared([block('smarttable', heads('A', 'B'), row)], [], a);
  const pages = [namer, openShared([], [], b), openShared([], [], 3)];
  await started();
  synchronize(...pages);
  // Position 2 lies inside the table and its row, before the first cell, so the new cell belongs
  // to the first title in `texts`. Cell and titles change in one transaction, which keeps the list
  // as long as the row.
  const change = ({ view }: Client, texts: string[], isWider = false) => {
    const { tr, schema } = view.state;
    if (isWider) tr.insert(2, schema.nodes.td.create(null, schema.nodes.p.create()));
    view.dispatch(tr.setNodeMarkup(0, null, heads(...texts)));
  };
  change(namer, ['A', 'Price']);
  change(pages[1], what === 'column' ? ['New', 'A', 'B'] : ['Item', 'B'], what === 'column');
  exchange(...pages);
  const titles = pages.map(({ view }) =>
    view.state.doc.firstChild!.attrs.headInfos.map(({ text }: { text: string }) => text).join(' '),
  );
  expect(titles).toEqual(Array(3).fill(what === 'column' ? 'New A Price' : 'Item Price'));
});

type Marks = Record<string, unknown> | { time: number; text: string }[];
/**
 * The attribute is a single encoded string, so two versions of it can only be combined by their
 * decoded content.
 */
const encoded = (marks: Marks) => encodeURIComponent(JSON.stringify(marks));
const memo = (time: number, text: string) => ({ time, text });

// The columns are the block type, the marks before, what the first and the second client write,
// and what must remain. In the second row one adds the memo at 5 while the other removes the one
// at 1, so only 5 is left. Two texts for a new memo at the same time are joined, as in "a_b",
// whichever client has the higher number.
test.each<[string, Marks | null, Marks, Marks, Marks]>([
  ['audio', null, [memo(5, 'a')], [memo(3, 'b')], [memo(3, 'b'), memo(5, 'a')]],
  ['audio', [memo(1, 'x')], [memo(1, 'x'), memo(5, 'a')], [], [memo(5, 'a')]],
  ['audio', [memo(1, 'x'), memo(2, 'y')], [memo(1, 'X'), memo(2, 'y')], [memo(1, 'x')], [memo(1, 'X')]],
  ['audio', null, [memo(5, 'a')], [memo(5, 'b')], [memo(5, 'a_b')]],
  [
    'image',
    null,
    { align: 'right' },
    { link: 'http://a.example' },
    { align: 'right', link: 'http://a.example' },
  ],
  [
    'image',
    { align: 'right' },
    {},
    { align: 'right', link: 'http://a.example' },
    { link: 'http://a.example' },
  ],
])(
  'memos on a recording, and how a picture stands and where it leads, outlive what another does at once: %s, %j',
  async (type, before, first, second, both) => {
    for (const [a, b, hasLeft] of [
      [1, 2, false],
      [2, 1, false],
      [1, 2, true],
      [2, 1, true],
    ] as const) {
      const numbers = [a, b];
      const attrs = { hash: 'h', marks: before && encoded(before) };
      const [one, other] = [
        openShared([block(type, attrs), block('p')], [], numbers[0]),
        openShared([], [], numbers[1]),
      ];
      const pages = [one, other, openShared([], [], 3)];
      await started();
      synchronize(...pages);
      const set = ({ view }: Client, marks: Marks) =>
        view.dispatch(view.state.tr.setNodeAttribute(0, 'marks', encoded(marks)));
      set(one, first);
      set(other, second);
      // Here nothing goes through `exchange`: the third page and the first client each take whole
      // states once, and must reach the same result without hearing further from each other.
      if (hasLeft) {
        // The host hands over what the first did when the page has what the second did.
        applyUpdate(pages[2].doc, encodeStateAsUpdate(other.doc), 'REMOTE');
        applyKeptUpdate(pages[2].doc, encodeStateAsUpdate(one.doc), {}, () => false);
        applyOthersUpdate(one.doc, encodeStateAsUpdate(other.doc), 'REMOTE', () => false);
        // The second client never receives what the first did, so it cannot be expected to show
        // both and is left out of the check.
        pages.splice(1, 1);
      } else exchange(...pages);
      for (const { view } of pages)
        expect(JSON.parse(decodeURIComponent(view.state.doc.firstChild!.attrs.marks))).toEqual(both);
      // Four passes run within one test, and `afterEach` would close their clients only after the
      // last.
      closeAll();
    }
  },
);

const headOf = (text: string) => ({ text, style: {}, cellStyle: {}, countType: 'count' });

/** Three connections never bring the same changes in one order. */
function exchangeInAnyOrder(pages: readonly Client[], order: readonly number[]): void {
  // There is one queue for each sender and receiver, six for three pages. What one page sends
  // another arrives in the order it was written, while the queues may overtake each other freely.
  const ways = pages.flatMap(from =>
    pages.filter(to => to !== from).map(to => ({ from, to, queue: [] as Uint8Array[] })),
  );
  for (let turn = 0; ; turn++) {
    // Outboxes are emptied on every turn, since the delivery just before may have made its
    // receiver write something.
    for (const page of pages)
      for (const update of page.outbox.splice(0))
        for (const { from, queue } of ways) if (from === page) queue.push(update);
    const waiting = ways.filter(({ queue }) => queue.length);
    if (!waiting.length) return;
    // The numbers in `order` are used over and over and wrapped to the queues that still hold
    // something: with 4 and three such queues, 4 % 3 picks the second.
    const { to, queue } = waiting[(order[turn % order.length] ?? 0) % waiting.length];
    applyUpdate(to.doc, queue.shift()!, 'REMOTE');
  }
}

test('two titles and a new column that three make at once all stay', async () => {
  // A subarray of at least three out of three is a permutation, so every client number is used and
  // only their order varies.
  const numbers = fc.shuffledSubarray([1, 2, 3], { minLength: 3 });
  const order = fc.array(fc.nat(5), { minLength: 1, maxLength: 12, size: 'max' });
  await fc.assert(
    fc.asyncProperty(numbers, order, async ([a, b, c], order) => {
      const cells = ['a', 'b'].map(text => block('td', block('p', text)));
      const heads = (...texts: string[]) => ({ headInfos: texts.map(headOf) });
      const pages = [openShared([block('smarttable', heads('A', 'B'), block('tr', ...cells))], [], a)];
      pages.push(openShared([], [], b), openShared([], [], c));
      await started();
      synchronize(...pages);
      const change = ({ view }: Client, ...texts: string[]) => {
        const { tr, schema } = view.state;
        // Only the call with three titles adds a cell, again as the first column.
        if (texts.length > 2) tr.insert(2, schema.nodes.td.create(null, schema.nodes.p.create()));
        view.dispatch(tr.setNodeMarkup(0, null, heads(...texts)));
      };
      change(pages[0], 'Item', 'B');
      change(pages[1], 'A', 'Price');
      change(pages[2], 'New', 'A', 'B');
      exchangeInAnyOrder(pages, order);
      for (const { view } of pages)
        expect(view.state.doc.firstChild!.attrs).toMatchObject(heads('New', 'Item', 'Price'));
      closeAll();
    }),
  );
}, 120_000);

type ColumnStep = ['add' | 'delete' | 'name', number];
/**
 * The number is any up to 20 and is wrapped to a real column when the step runs, because the row's
 * width depends on the steps before.
 */
const steps = fc.array(
  fc.tuple(fc.constantFrom('add' as const, 'delete' as const, 'name' as const), fc.nat(20)),
  { maxLength: 3 },
);

/**
 * Makes one step on the cells and the title list together, in one transaction. A new cell contains
 * its own title as text, and a renamed title only gains a "!", so titles can later be matched with
 * cells.
 */
function changeColumn({ view }: Client, [what, where]: ColumnStep, name: string): void {
  const { tr, schema, doc } = view.state;
  const table = doc.firstChild!;
  const row = table.firstChild!;
  const heads = [...table.attrs.headInfos];
  // With three columns, 7 becomes column 1. Its cell starts at 2 plus the size of the cell before,
  // which is 5 for a paragraph of one letter: position 7.
  const column = where % row.childCount;
  let at = 2;
  for (let i = 0; i < column; i++) at += row.child(i).nodeSize;
  if (what === 'add') {
    tr.insert(at, schema.nodes.td.create(null, schema.nodes.p.create(null, schema.text(name))));
    heads.splice(column, 0, headOf(name));
  } else if (what === 'name') heads[column] = headOf(`${heads[column].text}!`);
  else if (row.childCount > 1) {
    // The last column left is never deleted; the step then only writes the same titles again.
    tr.delete(at, at + row.child(column).nodeSize);
    heads.splice(column, 1);
  }
  view.dispatch(tr.setNodeAttribute(0, 'headInfos', heads));
}

const titlesOf = ({ view }: Client): string[] =>
  view.state.doc.firstChild!.attrs.headInfos.map(({ text }: { text: string }) => text);

async function openTable(numbers: readonly number[]): Promise<Client[]> {
  const names = ['A', 'B', 'C'];
  const cells = names.map(name => block('td', block('p', name)));
  const table = block('smarttable', { headInfos: names.map(headOf) }, block('tr', ...cells));
  const pages = numbers.map((number, i) => openShared(i ? [] : [table], [], number));
  await started();
  synchronize(...pages);
  return pages;
}

test('each column keeps its title when two or three add, delete and name columns at once', async () => {
  // Two or three clients take part, with their numbers in any order. Three lists of steps are
  // generated regardless, and two clients use the first two.
  const numbers = fc.shuffledSubarray([1, 2, 3], { minLength: 2 });
  const order = fc.array(fc.nat(5), { minLength: 1, maxLength: 12, size: 'max' });
  await fc.assert(
    fc.asyncProperty(numbers, fc.tuple(steps, steps, steps), order, async (numbers, all, order) => {
      const pages = await openTable(numbers);
      // Names such as "N0" and "M1" tell the client and its step, so no two added columns are
      // alike and a title at the wrong column shows.
      for (const [i, page] of pages.entries())
        for (const [at, step] of all[i].entries()) changeColumn(page, step, `${'NML'[i]}${at}`);
      exchangeInAnyOrder(pages, order);
      for (const page of pages) {
        const { firstChild } = page.view.state.doc.firstChild!;
        const titles = titlesOf(page).map(text => text.replaceAll('!', ''));
        // Without the "!" of renames, the titles must read like the cells, in the same order. The
        // next check compares them with the "!", so that the pages agree on the renames too.
        expect(titles).toEqual(firstChild!.content.content.map(({ textContent }) => textContent));
        expect(titlesOf(page)).toEqual(titlesOf(pages[0]));
        // Who only knows the list reads the same.
        const table = noteFragment(page.doc).get(0) as XmlElement;
        expect(table.getAttribute('headInfos')).toEqual(page.view.state.doc.firstChild!.attrs.headInfos);
      }
      closeAll();
    }),
  );
}, 120_000);

test('an undo takes back what its user has made of one title, and leaves those of others', async () => {
  const pages = await openTable([1, 2]);
  const history = pluginKeys.yUndo.getState(pages[0].view.state)!.undoManager;
  changeColumn(pages[0], ['name', 0], '');
  changeColumn(pages[1], ['name', 1], '');
  exchange(...pages);
  // The other client renames once more after hearing of the first user's title, so the undo has to
  // reach past both an edit made at once and a later one.
  changeColumn(pages[1], ['name', 2], '');
  exchange(...pages);
  expect(pages.map(titlesOf)).toEqual(Array(2).fill(['A!', 'B!', 'C!']));
  history.undo();
  exchange(...pages);
  expect(pages.map(titlesOf)).toEqual(Array(2).fill(['A', 'B!', 'C!']));
  history.redo();
  exchange(...pages);
  expect(pages.map(titlesOf)).toEqual(Array(2).fill(['A!', 'B!', 'C!']));
});

test('the titles of a client that only knows the list of all count, and others go on from there', async () => {
  const pages = await openTable([1, 2]);
  changeColumn(pages[0], ['name', 0], '');
  exchange(...pages);
  // A bare Yjs document stands for such a client: it has no editor and replaces the whole list.
  // Its titles win over the "A!" it had received.
  const older = new Doc();
  applyUpdate(older, encodeStateAsUpdate(pages[0].doc));
  (noteFragment(older).get(0) as XmlElement).setAttribute('headInfos', ['X', 'Y', 'Z'].map(headOf) as never);
  for (const { doc } of pages) applyUpdate(doc, encodeStateAsUpdate(older), 'REMOTE');
  expect(pages.map(titlesOf)).toEqual(Array(2).fill(['X', 'Y', 'Z']));
  changeColumn(pages[0], ['name', 1], '');
  changeColumn(pages[1], ['add', 1], 'N');
  exchange(...pages);
  expect(pages.map(titlesOf)).toEqual(Array(2).fill(['X', 'N', 'Y!', 'Z']));
});

test('who undoes an attribute that another has set at once leaves that of the other', async () => {
  const pages = [openShared([block('p', { textAlign: 'left' }, 'x')], [], 1), openShared([], [], 2)];
  await started();
  synchronize(...pages);
  for (const [i, { view }] of pages.entries())
    view.dispatch(view.state.tr.setNodeAttribute(0, 'textAlign', ['center', 'right'][i]));
  synchronize(...pages);
  const alignments = () => pages.map(({ view }) => view.state.doc.firstChild!.attrs.textAlign);
  expect(alignments()).toEqual(['right', 'right']);
  // The undo does not go back to "left", where both began, but to "center", which the other client
  // had set meanwhile.
  pluginKeys.yUndo.getState(pages[1].view.state)!.undoManager.undo();
  synchronize(...pages);
  expect(alignments()).toEqual(['center', 'center']);
});

test('who takes back a memo, or the recording that it is on, leaves those that another has written since', async () => {
  const [a, b] = [openShared([block('p', 'x')], [], 1), openShared([], [], 2)];
  await started();
  synchronize(a, b);
  const history = pluginKeys.yUndo.getState(a.view.state)!.undoManager;
  const write = ({ view }: Client, ...memos: { time: number; text: string }[]) =>
    view.dispatch(view.state.tr.setNodeAttribute(0, 'marks', encoded(memos)));
  // A block without marks falls back to text that still parses, so the comparison fails instead of
  // `JSON.parse`.
  const memos = () =>
    [a, b].map(({ view }) => JSON.parse(decodeURIComponent(view.state.doc.firstChild!.attrs.marks ?? '""')));
  a.view.dispatch(a.view.state.tr.insert(0, block('audio', { hash: 'h' })));
  // The undo manager would join edits that follow closely into one step. Stopping the capture
  // makes three: the recording, its empty memo and the memo's text.
  history.stopCapturing();
  write(a, memo(1, ''));
  history.stopCapturing();
  write(a, memo(1, 'mine'));
  synchronize(a, b);
  write(b, memo(1, 'mine'), memo(2, 'theirs'));
  synchronize(a, b);
  history.undo();
  synchronize(a, b);
  expect(memos()).toEqual(Array(2).fill([memo(1, ''), memo(2, 'theirs')]));
  history.undo();
  synchronize(a, b);
  expect(memos()).toEqual(Array(2).fill([memo(2, 'theirs')]));
  history.redo();
  history.redo();
  synchronize(a, b);
  expect(memos()).toEqual(Array(2).fill([memo(1, 'mine'), memo(2, 'theirs')]));
  // The third undo reaches the insertion of the recording itself. As the other client's memo is on
  // it, the block has to stay, with only that memo and its hash.
  for (const _ of ['its text', 'the memo', 'the recording']) history.undo();
  synchronize(a, b);
  expect(memos()).toEqual(Array(2).fill([memo(2, 'theirs')]));
  for (const { view } of [a, b]) expect(view.state.doc.firstChild!.attrs.hash).toBe('h');
});
