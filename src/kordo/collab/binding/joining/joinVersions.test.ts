/*
 * Opens several versions of a note as pages that share it, joins them on some of the pages and
 * checks what each page shows in the end. `shareVersions` opens the pages one after another and
 * synchronizes them, which leaves the versions side by side; `join` then makes one of them, and a
 * further `synchronize` carries the outcome to the other pages. The order of sharing and the
 * choice of who joins are varied in loops, since neither may change the result. Pages stay open
 * until `closeAll`, so loops call it after each round. Notes are mostly written as short strings,
 * in which "/" parts lines or rows and "*" is a lock.
 */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { afterEach, expect, test, vi } from 'vitest';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { schema } from '../../../base/testing/noteView';
import {
  type Client,
  closeAll,
  contentOf,
  openShared,
  started,
  synchronize,
} from '../../testing/testClients';
import { formOf } from './plainBlocks';

// The loops and the random tests open fresh pages for each combination, up to a hundred runs in
// one test, so a test may take two minutes.
vi.setConfig({ testTimeout: 120_000 });

// Also closes what a failed expectation has left open, because the test's own `closeAll` isn't
// reached then.
afterEach(closeAll);

const { nodes } = schema;
/**
 * ProseMirror allows no empty text node, so an empty line gets no content at all.
 */
const line = (text: string) => nodes.p.create(null, text ? schema.text(text) : null);

/**
 * What one page brings along. With `blocks` alone a version has been saved and nothing tells what
 * came before it; `loaded` or `saved` gives the join an older state to compare with.
 */
interface Version {
  /**
   * What the page shows when it is opened; it is also what was saved, unless `saved` says
   * otherwise.
   */
  blocks: Node[];
  /** What its page had read before that was saved. */
  loaded?: Node[];
  /** What was saved, if its user has written on. */
  saved?: Node[];
}

/**
 * For versions of which nothing older is known: each note becomes a version with `blocks` alone.
 */
const share = (...notes: Node[][]) => shareVersions(...notes.map(blocks => ({ blocks })));
/**
 * Opens one page for each version, in the order given, and lets them exchange their notes only
 * after all have started. Nothing is joined yet, so each page then holds the blocks of all
 * versions.
 */
const shareVersions = async (...versions: Version[]) => {
  const pages = versions.map(({ blocks, loaded, saved = blocks }, i) => {
    // The pages are numbered from 1. Tests that open a page by hand beside these use 8 or 9, which
    // keeps the numbers apart.
    const page = openShared(blocks, [], i + 1, saved, loaded);
    // What was shared first stands first: no two in the same moment.
    for (const now = Date.now(); Date.now() === now; );
    return page;
  });
  await started();
  synchronize(...pages);
  return pages;
};
/**
 * A page without a binding throws here instead of quietly joining nothing. The result is true as
 * well where the versions have been joined already, which the first test checks with its second
 * round.
 */
const join = ({ view }: Client) => pluginKeys.ySync.getState(view.state)!.binding!.joinVersions();
/**
 * Reads top-level blocks only: a list or table comes out as one string, and a line that holds
 * nothing but a lock as an empty one.
 */
const linesIn = ({ view }: Client) => view.state.doc.children.map(({ textContent }) => textContent);

// Lines are paired by likeness, and each may be used once: of "a1", "b1", "a1" the second "a1"
// stays though the other note has just one. "10" and "100" stay apart although they share two
// letters, as a number isn't written on like a word, and "bus" is found in "buy sweets" only in
// pieces.
test.each([
  { one: ['a1', 'b1', 'c1'], other: ['a1', 'new', 'c1'], all: ['a1', 'new', 'b1', 'c1'] },
  { one: ['milk'], other: ['first', 'milk and bread'], all: ['first', 'milk and bread'] },
  { one: ['milk and bread', 'x'], other: ['milk', 'x', ''], all: ['milk and bread', 'x', ''] },
  { one: ['10'], other: ['100'], all: ['100', '10'] },
  { one: ['bus'], other: ['buy sweets'], all: ['buy sweets', 'bus'] },
  { one: ['an egg'], other: ['an old egg'], all: ['an old egg'] },
  { one: ['b1', 'a1'], other: ['a1', 'b1', 'a1'], all: ['a1', 'b1', 'a1'] },
  { one: ['a1', '', 'buy milk', ''], other: ['a1', 'buy milk now', ''], all: ['a1', '', 'buy milk now', ''] },
])('$one and $other become $all', async ({ one, other, all }) => {
  const pages = await share(one.map(line), other.map(line));
  // Makes sure that there is something to join: before it, the blocks of both versions stand in
  // the note, so their numbers add up.
  expect(linesIn(pages[0])).toHaveLength(one.length + other.length);
  const { view } = pages[1];
  // The text may stand in the first version too, so the last match is taken, which lies in the
  // version of the page that joins.
  const at = view.state.doc.children.findLastIndex(({ textContent }) => textContent === other[0]);
  const start = view.state.doc.children.slice(0, at).reduce((size, { nodeSize }) => size + nodeSize, 0);
  // One step enters the block and another passes its first letter. With "milk" before "first", the
  // block starts at 6, as four letters and two borders come before it, and the caret is put at 8,
  // behind the "f".
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, start + 2)));
  expect(join(pages[1])).toBe(true);
  expect(linesIn(pages[1])).toEqual(all);
  const { $head } = view.state.selection;
  // The line may have grown behind the caret, as when "milk" becomes "milk and bread", so only as
  // many letters are compared as it had before. The caret itself must still be behind the first
  // one.
  expect([$head.parent.textContent.slice(0, other[0].length), $head.parentOffset]).toEqual([other[0], 1]);
  synchronize(...pages);
  // Joining once more, on either page, must succeed and change nothing; otherwise pages that join
  // one after another would never settle.
  for (const page of pages) expect(join(page)).toBe(true);
  for (const page of pages) expect(linesIn(page)).toEqual(all);
});

test('what was read from older markup on one page stands once, and so does a task that was written on', async () => {
  // The two tables differ in nothing but an attribute of the paragraph in their cell, "0px"
  // against null, and that mustn't make them two tables.
  const oldTable = (marginTop: string | null) => {
    const cell = nodes.td.create(null, nodes.p.create({ marginTop }, schema.text('cell')));
    return nodes.table.create(null, nodes.tr.create(null, cell));
  };
  // The box is a node among the letters and has no text, so the lines expected below show the
  // words alone.
  const task = (text: string) => nodes.p.create(null, [nodes.todo.create(), schema.text(text)]);
  const pages = await share([oldTable('0px'), task('milk')], [oldTable(null), task('milk and bread')]);
  expect(join(pages[1])).toBe(true);
  synchronize(...pages);
  for (const page of pages) expect(linesIn(page)).toEqual(['cell', 'milk and bread']);
});

/**
 * With so few texts, random notes often share lines and repeat them, which is where a wrong
 * pairing would lose or double one. The empty text gives empty lines; these can't be counted by
 * their text and are left out below.
 */
const words = ['one line', 'another', 'the third one', 'more', 'end', ''];
const paragraph = fc.constantFrom(...words).map(line);
/**
 * A list is one top-level block with one to four lines in it, so the join also has to look for
 * equal lines inside of blocks.
 */
const list = fc.array(paragraph, { minLength: 1, maxLength: 4 }).map(items =>
  nodes.ul.create(
    null,
    items.map(item => nodes.li.create(null, item)),
  ),
);

/** One writes a letter that the other doesn't know of yet. */
const typeAt = ({ view }: Client, at: number) => {
  // Both ends of each line are places, so their number is even and `at` keeps its parity when it
  // wraps around. A line "first" at the start of the note gives 1 and 6; an empty line gives the
  // same place twice.
  const places: number[] = [];
  view.state.doc.descendants((node, pos) => {
    if (node.isTextblock) places.push(pos + 1, pos + 1 + node.content.size);
  });
  view.dispatch(view.state.tr.insertText('!', places[at % places.length]));
};

/**
 * Counts text nodes, and a line in one format is one of them: two lines "more" give 2, whether
 * they stand in a list or not. A line in several formats would be counted in pieces.
 */
const countsOf = (blocks: readonly Node[]) => {
  const counts = new Map<string, number>();
  for (const top of blocks)
    nodes.doc.create(null, top).descendants(({ text }) => {
      if (text) counts.set(text, (counts.get(text) ?? 0) + 1);
    });
  return counts;
};

/**
 * Wraps lines into a single list with one item for each, so that a case can be run a second time
 * with its lines inside of a block.
 */
const inList = (lines: Node[]) => [
  nodes.ul.create(
    null,
    lines.map(item => nodes.li.create(null, item)),
  ),
];

test('no line is lost when two join the versions at once and one of them has just written in it', async () => {
  const lines = ['first', 'another', 'more'];
  const [old, now] = [lines, [...lines, 'last']].map(texts => texts.map(line));
  // Each case starts with the lines that must be there in the end; the versions follow in the
  // order in which they are shared. In the last two cases the first page has added "last" to what
  // it had loaded, once in a bare note and once in a list.
  const cases: [all: string[], ...Version[]][] = [
    [lines, { blocks: [line('another')] }, { blocks: old }],
    [[...lines, 'last'], { blocks: now, loaded: old }, { blocks: old }],
    [[...lines, 'last'], { blocks: inList(now), loaded: inList(old) }, { blocks: inList(old) }],
  ];
  for (const [all, ...versions] of cases)
    for (let at = 0; at < 16; at++) {
      const pages = await shareVersions(...versions);
      // The parity of `at` chooses both the page and the side: the first page writes at the start
      // of a line, the second at the end. In the second case 4 and 3 lines give 14 places, so 16
      // steps reach all of them.
      typeAt(pages[at % 2], at);
      // Both join before either hears of the other's letter or outcome, so the two results have to
      // fit together when they are exchanged.
      for (const page of pages) join(page);
      synchronize(...pages);
      for (const { view } of pages) {
        const written = view.state.doc.textBetween(0, view.state.doc.content.size, '|');
        // Without the letter the text must be the lines expected, and splitting at the letter must
        // give two pieces, so that it is there exactly once. `at` stands on both sides merely to
        // show in a failure which step it was.
        expect([at, written.replace('!', ''), written.split('!').length]).toEqual([at, all.join('|'), 2]);
      }
      // Otherwise the pages of all 48 steps would stay open until the test ends.
      closeAll();
    }
});

// Among single paragraphs each text must stand exactly as often as expected. With lists a line may
// be there more often, as two lists can stay side by side, but never less often.
test.each([
  ['once', paragraph],
  ['whole', fc.oneof(paragraph, list)],
])('two who join the versions of a note at once see the same, and each line is there %s', (how, block) => {
  const note = fc.array(block, { minLength: 1 });
  return fc.assert(
    fc.asyncProperty(note, note, fc.nat(99), async (one, other, at) => {
      const pages = await share(one, other);
      // Two of three runs write a letter. As it changes a text, "more" into "more!" for instance,
      // those runs check only that both pages agree and that the letter stands once; the counts
      // are left to the others.
      if (at % 3) typeAt(pages[at % 2], at);
      for (const page of pages) join(page);
      synchronize(...pages);
      expect(contentOf(pages[0])).toEqual(contentOf(pages[1]));
      const written = pages[0].view.state.doc.textContent;
      expect(written.split('!')).toHaveLength(at % 3 ? 2 : 1);
      if (at % 3) return closeAll();
      const now = countsOf(pages[0].view.state.doc.children);
      const before = [one, other].map(countsOf);
      for (const text of words.filter(Boolean)) {
        // A line of one note pairs with an equal one of the other, so the larger count decides:
        // "more" twice in one and once in the other gives 2, not 3.
        const least = Math.max(...before.map(counts => counts.get(text) ?? 0));
        if (how === 'once') expect([text, now.get(text) ?? 0]).toEqual([text, least]);
        else expect(now.get(text) ?? 0).toBeGreaterThanOrEqual(least);
      }
      closeAll();
    }),
    { numRuns: 100 },
  );
});

const table = (...rows: string[]) =>
  nodes.table.create(
    null,
    rows.map(text => nodes.tr.create(null, nodes.td.create(null, line(text)))),
  );
const heading = (text: string) => nodes.h.create(null, schema.text(text));
/**
 * The ciphertext is the same in each call. Two such locks count as the same one, as `hasLocked`
 * compares nothing else; `lineOf` below makes a different one each time.
 */
const lock = () => nodes.p.create(null, nodes.crypt.create({ ciphertext: 'c2VjcmV0' }));
/** Each page gives its links a name. */
const linked = (text: string) =>
  nodes.p.create(null, schema.text(text, [schema.marks.link.create({ href: 'https://a/', guid: 'own' })]));

// Each row has the note as it was loaded and as it was saved after the change. Several changes
// take something away, so keeping whatever either version has would be wrong here.
test.each<[string, Node[], Node[]]>([
  ['locked a line', [line('one'), line('pin'), line('end')], [line('one'), lock(), line('end')]],
  ['deleted a line', [line('one'), line('two')], [line('one')]],
  ['deleted a link', [line('one'), linked('two')], [line('one')]],
  ['deleted words', [line('hamburger'), line('two')], [line('ham'), line('two')]],
  ['changed words', [line('hamburger'), line('two')], [line('burger'), line('two')]],
  ['made a heading', [line('one'), line('two')], [heading('one'), line('two')]],
  ['added a row', [line('one'), table('a')], [line('one'), table('a', 'b')]],
])(
  'who has %s and saved that sees it so though another shares the note as it was before',
  async (_, old, now) => {
    // The other version is exactly what this one has loaded. Nothing in it is new, so the newer
    // note must win as a whole, whichever comes first and whoever joins.
    const newer = { blocks: now, loaded: old };
    for (const versions of [
      [newer, { blocks: old }],
      [{ blocks: old }, newer],
    ])
      for (const who of [[0], [1], [0, 1]]) {
        const pages = await shareVersions(...versions);
        for (const at of who) join(pages[at]);
        synchronize(...pages);
        // The note expected goes through a page of its own, so that whatever opening a page does
        // to the blocks, such as naming links, has been done on both sides of the comparison.
        const [expected] = await share(now);
        for (const page of pages) expect(contentOf(page)).toEqual(contentOf(expected));
        closeAll();
      }
  },
);

test('what one has written in an older version stays beside the newer one', async () => {
  const old = [line('one'), line('two'), line('three')];
  const newer = { blocks: [line('one'), lock(), line('three')], loaded: old };
  for (const isFirst of [true, false]) {
    // This page has saved the old note, then written "new" above it and changed "three" to
    // "three!". Its "two" is as it was, so it gives way to the other's lock, which has no text and
    // is the empty string expected below.
    const edited = openShared([line('new'), ...old.slice(0, 2), line('three!')], [], 9, old);
    const [page] = await shareVersions(newer);
    synchronize(edited, page);
    expect(join(isFirst ? page : edited)).toBe(true);
    synchronize(edited, page);
    for (const client of [edited, page]) expect(linesIn(client)).toEqual(['new', 'one', '', 'three!']);
    closeAll();
  }
});

test('a line that two of three devices have added stands once', async () => {
  // Each word is a line of its own, so the versions have one, two and three lines. "one" stands in
  // all three and "new" in two; a join that compared only neighbours, or only with the first,
  // could leave one of them twice.
  const pages = await share(...['one', 'one new', 'one new last'].map(lines => lines.split(' ').map(line)));
  expect(join(pages[1])).toBe(true);
  synchronize(...pages);
  for (const page of pages) expect(linesIn(page)).toEqual(['one', 'new', 'last']);
});

test.each([
  ['one two new', 'one two new'],
  ['one new last', 'one new last'],
])('who shares "%s" when two others have joined their versions sees "%s"', async (own, all) => {
  const [old, newer, mine] = ['one two', 'one two new', own].map(lines => lines.split(' ').map(line));
  const pages = await shareVersions({ blocks: old }, { blocks: newer, loaded: old });
  expect(join(pages[1])).toBe(true);
  // In the first case the late page brings the very lines that the others have joined, with
  // nothing loaded. In the second it has loaded the newer note, deleted "two" and added "last",
  // and both changes must hold against what was joined before it came.
  const late = openShared(mine, [], 9, mine, own === 'one two new' ? undefined : newer);
  await started();
  synchronize(...pages, late);
  expect(join(late)).toBe(true);
  synchronize(...pages, late);
  for (const page of [...pages, late]) expect(linesIn(page)).toEqual(all.split(' '));
});

test.each(['one two three and more', 'See one two three', 'one two and a half three'])(
  'words that one has locked stay so, though another has written in that line: "%s"',
  async text => {
    const old = [line('one two three')];
    const secret = nodes.crypt.create({ ciphertext: 'c2VjcmV0' });
    const locked = [nodes.p.create(null, [schema.text('one '), secret, schema.text(' three')])];
    for (const isFirst of [true, false]) {
      // A function, since the moment of opening decides which version comes first. It is called
      // either before `edited` is opened or after it.
      const newer = () => openShared(locked, [], 8, locked, old);
      const first = isFirst && newer();
      for (const now = Date.now(); Date.now() === now; );
      const edited = openShared([line(text)], [], 9, old);
      for (const now = Date.now(); Date.now() === now; );
      const pages = [first || newer(), edited];
      await started();
      synchronize(...pages);
      expect(join(edited)).toBe(true);
      synchronize(...pages);
      // The lock adds no text, but the blanks on both sides of it stay: "See one two three" is
      // expected as "See one  three", with two blanks.
      for (const page of pages) expect(linesIn(page)).toEqual([text.replace('two', '')]);
      closeAll();
    }
  },
);

test.each([
  ['one/*/end', 'one/my pin 1234/end'],
  ['*', 'my pin 1234'],
])('a line that one has locked, "%s", can be read in no other version, "%s"', async (one, other) => {
  for (const place of [(lines: Node[]) => lines, inList])
    for (const isReversed of [false, true]) {
      // Neither version has a `loaded` or `saved` note here, so the line in the clear has to be
      // recognised by its place beside the lock or by the lines around it.
      const notes = [one, other].map(text => place(text.split('/').map(lineOf)));
      const pages = await share(...(isReversed ? notes.reverse() : notes));
      expect(join(pages[1])).toBe(true);
      synchronize(...pages);
      for (const { view } of pages) expect(view.state.doc.textContent).toBe(one.replace(/[/*]/g, ''));
      closeAll();
    }
});

/** Cells stand apart by "|", rows by "/" and a cell's lines by ",". A "*" is a lock. */
let locks = 0;
/**
 * The group in the pattern keeps the stars: "pin * new" is split into "pin ", "*" and " new".
 * Empty pieces, such as those around a lone "*", are dropped, as they can't become text nodes.
 */
const lineOf = (text: string) =>
  nodes.p.create(
    null,
    text.split(/(\*)/).flatMap(piece => {
      // Each lock gets a number of its own, so no two are the same secret. A version has to be
      // built once and used again, as building it twice from the same string would give different
      // locks.
      if (piece === '*') return nodes.crypt.create({ ciphertext: `secret${++locks}` });
      return piece ? schema.text(piece) : [];
    }),
  );
/**
 * `first` holds attributes for the top left cell alone, the one for which both indices are 0.
 * "bank|one,two/note|x" gives two rows of two cells, the second of which has two lines.
 */
const rowsOf = (text: string, first: object | null = null) =>
  text.split('/').map((row, i) =>
    nodes.tr.create(
      null,
      row.split('|').map((cell, at) => nodes.td.create(i || at ? null : first, cell.split(',').map(lineOf))),
    ),
  );
/**
 * Builds the same text as different kinds of table, so that a case needn't be written once for
 * each of them.
 */
const tableKinds: Record<string, (text: string, titles?: string) => Node> = {
  plain: text => nodes.table.create(null, rowsOf(text)),
  // Each letter of `titles` is the title of one column, so their number has to fit the text; the
  // default fits two columns.
  smart: (text, titles = 'ab') =>
    nodes.smarttable.create(
      { headInfos: titles.split('').map(text => ({ text, style: {}, cellStyle: {}, countType: 'count' })) },
      rowsOf(text),
    ),
  // Puts a row with one cell on top that spans the whole table: for "bank|pin 1234/note|x" the
  // first row has two cells, so `colspan` is 2. `tablesIn` takes the word for it out again.
  merged: text =>
    nodes.table.create(null, rowsOf(`wide/${text}`, { colspan: text.split('/')[0].split('|').length })),
};
/**
 * Turns tables back into the strings that `rowsOf` reads, so a case can be compared with what it
 * expects. Whatever has no text reads "*", and tables are looked for at the top level only.
 */
const tablesIn = ({ view }: Client) => {
  const cellText = (cell: Node) =>
    cell.children.map(({ children }) => children.map(({ text }) => text ?? '*').join('')).join();
  const tables = view.state.doc.children.filter(({ type }) => type.spec.tableRole);
  return tables.map(({ children }) =>
    children
      .map(row => row.children.map(cellText).join('|'))
      .join('/')
      .replace('wide/', ''),
  );
};

// A row has the table as both knew it, as one has saved it, as the other has written on, and as
// both must see it. Where one has locked a cell and the other has written in it, only what is new
// stays beside the lock: "*" and "pin 1234 new" give "* new". A row that one has deleted stays
// away though the other still has it.
test.each([
  ['bank|pin 1234/note|x', 'bank|*/note|x', 'bank|pin 1234/note|xyz', 'bank|*/note|xyz'],
  ['bank|pin 1234/note|x', 'bank|pin 1234/note|x', 'bank|pin 1234/note|1 new', 'bank|pin 1234/note|1 new'],
  ['bank|pin 1234/note|x', 'bank|pin */note|x', 'bank|pin 1234 new/note|x', 'bank|pin * new/note|x'],
  ['bank|pin 1234/note|x', 'bank|*/note|x', 'bank|pin 1234 new/note|x', 'bank|* new/note|x'],
  ['bank|pin 1234/note|x', 'bank|pin 1234/note|y', 'bank|*/note|x', 'bank|*/note|y'],
  ['bank|pin 1234/note|x', 'bank|*/note|x', '|pin 1234/note|y', '|*/note|y'],
  ['bank|one,pin 1234/note|x', 'bank|one,*/note|x', 'bank|one,pin 1234/note|x,y', 'bank|one,*/note|x,y'],
  ['|pin', '|*', 'a|pin', 'a|*'],
  ['a1|b1/c1|d1', 'a1|b1/new|row/c1|d1', 'a1|b1 x/c1|d1/last|one', 'a1|b1 x/new|row/c1|d1/last|one'],
  ['a1|b1/c1|d1/e1|f1', 'a1|b1/e1|f1 x', 'a1|*/c1|d1/e1|f1', 'a1|*/e1|f1 x'],
])(
  'a table "%s" that one device has saved as "%s", and another has as "%s", is "%s" for both',
  async (was, now, edited, all) => {
    for (const [kind, make] of Object.entries(tableKinds)) {
      const old = [line('one'), make(was)];
      // One page has loaded the old table and saved its own; the other has saved the old one and
      // written on since. So both sides have a known starting point, though they got it in
      // different ways.
      const versions = [
        { blocks: [line('one'), make(now)], loaded: old },
        { blocks: [line('one'), make(edited)], saved: old },
      ];
      for (const isNewerFirst of [true, false])
        for (const who of [[0], [1], [0, 1]]) {
          const pages = await shareVersions(...(isNewerFirst ? versions : [...versions].reverse()));
          for (const at of who) expect(join(pages[at])).toBe(true);
          synchronize(...pages);
          // The list expected has one string, so a second table left beside the joined one fails
          // as well. Kind, order and pages are in both lists to tell in a failure which round it
          // was.
          for (const page of pages)
            expect([kind, isNewerFirst, who, tablesIn(page)]).toEqual([kind, isNewerFirst, who, [all]]);
          closeAll();
        }
    }
  },
);

// Tables with other columns, or with too little in common, both stay. A lock still holds in each
// of them: in the fourth row the second table has no third column, but its "pin 1234" becomes "*".
test.each([
  // Both were saved: nobody knows what the table was before.
  ['bank|*/note|x', 'bank|pin 1234/note|xyz', ['bank|*/note|xyz']],
  ['bank|code */note|x', 'bank|code 1234/note|x y', ['bank|code */note|x y']],
  ['bank|*/note|x/new|row', 'bank|pin 1234/note|xyz', ['bank|*/note|xyz/new|row']],
  ['bank|a|*/note||x', 'bank|pin 1234/note|xyz', ['bank|a|*/note||x', 'bank|*/note|xyz']],
  ['a|b/c|d', 'a|1/2|3', ['a|b/c|d', 'a|1/2|3']],
])('what one has locked in "%s" is so in another version of that table, "%s"', async (one, other, all) => {
  for (const isReversed of [false, true])
    for (const make of [tableKinds.plain, tableKinds.merged]) {
      const versions = [one, other].map(text => [make(text)]);
      const pages = await share(...(isReversed ? versions.reverse() : versions));
      expect(join(pages[1])).toBe(true);
      synchronize(...pages);
      // Which of two tables stands first depends on the order of sharing, so both lists are sorted
      // before they are compared.
      for (const page of pages) expect(tablesIn(page).sort()).toEqual(all.sort());
      closeAll();
    }
});

test('a new title of a column stays when another writes in an older version of the table', async () => {
  const old = [tableKinds.smart('one|two')];
  // One version changes the title "b" to "c", the other only the text of a cell. The titles in
  // that second version are the old ones and mustn't overwrite the new one.
  const versions = [
    { blocks: [tableKinds.smart('one|two', 'ac')], loaded: old },
    { blocks: [tableKinds.smart('one|two and more')], saved: old },
  ];
  for (const order of [versions, [...versions].reverse()]) {
    const pages = await shareVersions(...order);
    expect(join(pages[1])).toBe(true);
    synchronize(...pages);
    for (const page of pages) {
      expect(tablesIn(page)).toEqual(['one|two and more']);
      // Titles are an attribute of the table and not text in its cells, so `tablesIn` doesn't show
      // them.
      const [{ attrs }] = page.view.state.doc.children;
      expect(attrs.headInfos.map(({ text }: { text: string }) => text)).toEqual(['a', 'c']);
    }
    closeAll();
  }
});

// Each row has the old lines, those that one has loaded and changed, those that the other has
// written since it saved the old ones, and what both must see. Changes to different words of a
// line end up in one line; a lock takes the old words with it and leaves the new ones: "see my pin
// 1234 now" and "*" give "see * now".
test.each([
  ['one/pin 1234/end', 'one/*/end', 'one/pin 1234 new/end', 'one/*/ new/end'],
  ['one/pin 1234/end', 'one/pin 1234/end new', 'one/*/end', 'one/*/end new'],
  ['one/my pin 1234/end', 'one/my new pin 1234/end', 'one/my pin */end', 'one/my new pin */end'],
  ['one/my pin 1234/end', 'one/my pin 1234 and some more/end', 'one/my */end', 'one/my * and some more/end'],
  ['one/buy milk now/end', 'one/buy milk now/end new', 'one/buy bread now/end', 'one/buy bread now/end new'],
  [
    'one/buy milk now/end',
    'one/buy bread now/end',
    'one/buy milk now or later/end',
    'one/buy bread now or later/end',
  ],
  [
    'one/buy milk now/end',
    'one/buy fresh milk now/end',
    'one/buy bread now/end',
    'one/buy fresh bread now/end',
  ],
  ['one/a/b/end', 'one/a/b/end new', 'one/a/b new/end', 'one/a/b new/end new'],
  ['one/costs 10/end', 'one/costs 10/end new', 'one/costs 30/end', 'one/costs 30/end new'],
  ['one/two/end', 'one/two/end new', 'one/two/end later', 'one/two/end later new'],
  ['one/buy milk/end', 'one/buy milk x/end', 'one/buy milk y/end', 'one/buy milk y x/end'],
  ['one/my pin 1234/end', 'one/see my pin 1234 now/end', 'one/*/end', 'one/see * now/end'],
  // An empty line reads like one that is locked.
  ['one//my pin 1234/end', 'one//see my pin 1234 now/end', 'one//*/end', 'one//see * now/end'],
  ['one/my pin 1234/end', 'one/my pin 1234 and more/end', 'one/my */end', 'one/my * and more/end'],
  ['one/my pin 1234 is/end', 'one/my pin 1234 new is/end', 'one/my pin * is/end', 'one/my pin * new is/end'],
  // A new line may be as long as what was locked.
  ['one/my pin/end', 'one/new 12/my pin/end', 'one/*/end', 'one/new 12/*/end'],
  ['one/my pin 1234 today/end', 'one/my pin 1234/end', 'one/my * today/end', 'one/my * today/end'],
  ['one/my pin 1234/end', 'one/my new pin 1234/end', 'one/*/end', 'one/new */end'],
  [
    'one/the pin 1234 is/end',
    'one/the pin of Bob 1234 is/end',
    'one/the * is/end',
    'one/the of Bob * is/end',
  ],
  ['one/call at noon/end', 'one/call after noon/end', 'one/call noon/end', 'one/call after noon/end'],
  // One locks a word beside the one that the other has changed.
  ['one/old pin code/end', 'one/new pin code/end', 'one/old * code/end', 'one/new * code/end'],
  ['one/the old pin/end', 'one/the old */end', 'one/the new pin/end', 'one/the new */end'],
  // Here no blanks part the words, and an accent doesn't either.
  [
    'one/たのしいです/end',
    'one/きょうたのしいです/end',
    'one/たのしいですね/end',
    'one/きょうたのしいですね/end',
  ],
  ['one/ฉันซื้อนม/end', 'one/วันนี้ฉันซื้อนม/end', 'one/ฉันซื้อนมด้วย/end', 'one/วันนี้ฉันซื้อนมด้วย/end'],
  ['one/दो रोटी/end', 'one/दो रोटीवाला/end', 'one/दो रोटीयाँ/end', 'one/दो रोटीवाला/दो रोटीयाँ/end'],
  // Both have changed the same word.
  ['one/costs 10/end', 'one/costs 20/end', 'one/costs 30/end', 'one/costs 20/costs 30/end'],
  ['one/costs 1/end', 'one/costs 25/end', 'one/costs 12/end', 'one/costs 25/costs 12/end'],
  ['one/buy milk/end', 'one/buy bread/end', 'one/buy butter/end', 'one/buy bread/buy butter/end'],
  ['one/costs 1000/end', 'one/costs 2000/end', 'one/costs 10000/end', 'one/costs 2000/costs 10000/end'],
  // What stands behind a new lock is written anew.
  [
    'one/plan meeting code 1234/end',
    'one/plan meeting code */end',
    'one/plan * code 1234/end',
    'one/plan * code */end',
  ],
])(
  'of the lines "%s" one device has made "%s", another "%s", and both see "%s"',
  async (was, now, edited, all) => {
    for (const place of [(lines: Node[]) => lines, inList]) {
      // The versions are built once for all rounds of a place, so the locks in them are the same
      // in each round.
      const [old, newer, written] = [was, now, edited].map(text => place(text.split('/').map(lineOf)));
      const versions = [
        { blocks: newer, loaded: old },
        { blocks: written, saved: old },
      ];
      for (const order of [versions, [...versions].reverse()])
        for (const who of [[1], [0, 1]]) {
          const pages = await shareVersions(...order);
          for (const at of who) expect(join(pages[at])).toBe(true);
          synchronize(...pages);
          for (const { view } of pages) {
            const lines: string[] = [];
            // Text blocks are looked for at any depth, so the items of a list are read just like
            // the lines of a bare note, and one expected string serves both.
            view.state.doc.descendants(({ isTextblock, children }) => {
              if (isTextblock) lines.push(children.map(({ text }) => text ?? '*').join(''));
            });
            // Sorting leaves the order of the lines open: these cases check which lines there are
            // and what they say, not where two that were kept apart stand.
            expect(lines.sort()).toEqual(all.split('/').sort());
          }
          closeAll();
        }
    }
  },
);

/** What each page has of two versions once they are joined, whichever comes first. */
async function joinedNotes(...versions: Version[]): Promise<Node[]> {
  // Two versions give four notes, one from each page in both orders. Only the page that shared
  // second joins, so the other shows whether the outcome arrives as it should.
  const notes: Node[] = [];
  for (const order of [versions, [...versions].reverse()]) {
    const pages = await shareVersions(...order);
    expect(join(pages[1])).toBe(true);
    synchronize(...pages);
    // ProseMirror's documents never change, so they can still be read after their pages are
    // closed.
    notes.push(...pages.map(({ view }) => view.state.doc));
    closeAll();
  }
  return notes;
}

// Here both have loaded the same note and saved their own version of it. A line that one has split
// stays split, and words that one has locked vanish from the other's line even where that stays
// apart: "other now 1234" beside "house now *" becomes "other now ", with its blank.
test.each([
  [
    'one/finish report/end',
    'one/finish letter/end',
    'one new/finish report/end',
    'one new/finish letter/end',
  ],
  [
    'one/call Eve at two/end',
    'one/call Eve soon at two/end',
    'one/call at two/end',
    'one/call soon at two/end',
  ],
  [
    'one/buy milk and bread/end',
    'one/buy milk/and bread/end',
    'one new/buy milk and bread/end',
    'one new/buy milk/and bread/end',
  ],
  [
    'one/buy milk and call Eve today/end',
    'one/buy milk/and call Eve today/end',
    'one/buy milk and call Eve/today/end',
    'one/buy milk/and call Eve today/today/end',
  ],
  [
    'one/buy milk and call Eve today/end',
    'one/buy milk//and call Eve today/end',
    'one/buy milk and call Eve/today/end',
    'one/buy milk//and call Eve today/today/end',
  ],
  ['one/buy milk/end', 'one/buy milk/end', 'one//buy milk/end', 'one//buy milk/end'],
  ['one/my pin 1234/end', 'one/*/end', 'one/a new line/my pin 1234/end', 'one/a new line/*/end'],
  ['one/my pin 1234/end', 'one/*/end', 'one/my pin 1234 new/end', 'one/ new/*/end'],
  [
    'one/finish old plan today/end',
    'one/finish new plan today/end',
    'one/* old plan today/end',
    'one/* new plan today/end',
  ],
  [
    'one/plan user code today/end',
    'one/plan * code today/end',
    'one/plan user * today/end',
    'one/plan * * today/end',
  ],
  [
    'one/bank at noon 1234/end',
    'one/card at noon 1234/end',
    'one/bank at noon */end',
    'one/card at noon */end',
  ],
  [
    'one/house now 1234/end',
    'one/other now 1234/end',
    'one/house now */end',
    'one/other now /house now */end',
  ],
  ['one/bank 1234/end', 'one/card 1234/end', 'one/bank */end', 'one/card /bank */end'],
  // One was saved in the middle of a word; both have corrected the same one.
  ['one/call Ev/end', 'one/call Eve/end', 'one/call Ev today/end', 'one/call Eve today/end'],
  [
    'one/call teh bank/end',
    'one/call the bank/end',
    'one/call the bank today/end',
    'one/call the bank today/end',
  ],
  [
    'one/my bank pin 1234/end',
    'one/my bank pin */end',
    'one/see my bank pin 1234/end',
    'one/see my bank pin */end',
  ],
  ['one/costs 1000/end', 'one/costs 2000/end', 'one/costs 10000/end', 'one/costs 2000/costs 10000/end'],
  // Several lines may begin with the same word.
  [
    'login bank 1234/login mail 5678',
    'login * 1234/login mail 5678 new',
    'login bank */login mail 5678',
    'login * */login mail 5678 new',
  ],
  // One has deleted a line in which the other has written.
  [
    'one/call Eve/call Bob/end',
    'one/call Bob x/end',
    'one/call Eve y/call Bob/end',
    'one/call Eve y/call Bob x/end',
  ],
])(
  'of the lines "%s" two devices have saved "%s" and "%s", and both see "%s"',
  async (was, now, edited, all) => {
    const [loaded, one, other] = [was, now, edited].map(text => text.split('/').map(lineOf));
    // Both versions name the very same loaded blocks, so what is missing from one of them was
    // deleted there and not added by the other.
    for (const { children } of await joinedNotes({ blocks: one, loaded }, { blocks: other, loaded })) {
      const lines = children.map(({ children }) => children.map(({ text }) => text ?? '*').join(''));
      expect(lines.sort()).toEqual(all.split('/').sort());
    }
  },
);

test('of two saves of which nobody knows the older one, both keep their links and words', async () => {
  const versions = [
    [linked('call Eve'), line('end')],
    [line('call Eve today'), line('new'), line('end')],
  ];
  for (const note of await joinedNotes(...versions.map(blocks => ({ blocks })))) {
    expect(note.children.map(({ textContent }) => textContent)).toEqual(['call Eve today', 'new', 'end']);
    // The link covers the words that it was made on and stops there: " today" comes from the other
    // version and must be a text node of its own without marks.
    expect(note.firstChild!.children.map(({ text, marks }) => [text, marks.length])).toEqual([
      ['call Eve', 1],
      [' today', 0],
    ]);
  }
});

test.each([
  ['milk/pin 1234/bread//end', 'milk/*/bread//end'],
  ['milk/bread/pin 1234//end', 'milk/bread/*//end'],
  ['milk/pin 1234 new//end', 'milk/*/ new//end'],
])(
  'a task that one has locked can be read by nobody, though another has made "%s" of the list',
  async (written, all) => {
    const tasks = (text: string) =>
      text.split('/').map(text => {
        const { children } = lineOf(text);
        // Empty lines and "end" get no box; each other line becomes a task, whose box stands
        // before the content that `lineOf` has made.
        return nodes.p.create(null, text && text !== 'end' ? [nodes.todo.create(), ...children] : children);
      });
    const [loaded, locked, other] = ['milk/pin 1234//end', 'milk/*//end', written].map(tasks);
    // The other page has either saved its version after loading the old list, or saved the old
    // list and written on since. The locked version has loaded the old list in both rounds.
    for (const older of [{ loaded }, { saved: loaded }])
      for (const { children } of await joinedNotes({ blocks: locked, loaded }, { blocks: other, ...older })) {
        // A box reads as nothing and any other node without text as "*", so a locked task is "*"
        // just like a locked line.
        const lines = children.map(({ children }) =>
          children.map(({ text, type }) => text ?? (type.name === 'todo' ? '' : '*')).join(''),
        );
        expect(lines.sort()).toEqual(all.split('/').sort());
      }
  },
);

test('a line that one has written a second time stays though another has added an empty line', async () => {
  // Both versions have three lines where there were two, but for different reasons: one has an
  // empty line in the middle, the other a second "buy milk" at the end. All four lines must be
  // there, so the repeated one mustn't be taken for the first.
  const [loaded, one, other] = ['meet/buy milk', 'meet//buy milk', 'meet/buy milk/buy milk'].map(text =>
    text.split('/').map(lineOf),
  );
  for (const note of await joinedNotes({ blocks: one, loaded }, { blocks: other, saved: loaded }))
    expect(note.children.map(({ textContent }) => textContent)).toEqual(['meet', '', 'buy milk', 'buy milk']);
});

test('what one writes in a line that was saved while it was empty stays beside what another has locked', async () => {
  // The other page has loaded the note, saved it with an empty line above "my pin", and then
  // written "new words" in that line. So the line itself was saved, while its words came later.
  const [loaded, locked, saved, blocks] = [
    'one/my pin/end',
    'one/*/end',
    'one//my pin/end',
    'one/new words/my pin/end',
  ].map(text => text.split('/').map(lineOf));
  // The only empty string expected is the locked line; the line that was empty when it was saved
  // now reads "new words".
  for (const note of await joinedNotes({ blocks: locked, loaded }, { blocks, saved, loaded }))
    expect(note.children.map(({ textContent }) => textContent).sort()).toEqual([
      '',
      'end',
      'new words',
      'one',
    ]);
});

test('what one has ticked is so when another writes there, and has one box', async () => {
  const box = (text: string, checked: boolean) =>
    nodes.p.create(null, [nodes.todo.create({ checked }), schema.text(text)]);
  const task = (text: string, checked: boolean) => nodes.li.create({ checked }, line(text));
  // The two kinds keep the tick in different places: in the box among the letters, or as an
  // attribute of the list item around the line. Without `ticked` nothing is ticked, as no text
  // here is empty.
  const kinds = [
    (texts: string[], ticked = '') => texts.map(text => box(text, text === ticked)),
    (texts: string[], ticked = '') => [
      nodes.todolist.create(
        null,
        texts.map(text => task(text, text === ticked)),
      ),
    ],
  ];
  for (const make of kinds) {
    const old = make(['milk', 'bread']);
    for (const written of [
      ['milk', 'bread now'],
      ['milk now', 'bread'],
    ])
      for (const older of [{ loaded: old }, { saved: old }, {}]) {
        // The ticked version names what it had loaded only in the round in which the other does so
        // too. In the other rounds the tick has to be kept without that.
        const ticked = {
          blocks: make(['milk', 'bread'], 'milk'),
          loaded: 'loaded' in older ? old : undefined,
        };
        // The tick belongs to the first line whatever it says now: if the other has made it "milk
        // now", that line is expected to be ticked, though it wasn't in the version that wrote it.
        const expected = make(written, written[0]).map(formOf);
        for (const note of await joinedNotes(ticked, { blocks: make(written), ...older }))
          expect(note.children.map(formOf)).toEqual(expected);
      }
  }
});

test('a long note stands there once though one has made all of it bold, and another has deleted its first lines', async () => {
  const words = 'alpha bravo gamma delta lemon tango river stone window garden paper music'.split(' ');
  const texts = Array.from({ length: 160 }, (_, i) =>
    [i, ...words.filter((_, at) => (i * (at + 5)) % 7 < 3)].join(' '),
  );
  const bold = (text: string) => nodes.p.create(null, schema.text(text, [schema.marks.bold.create()]));
  // One has deleted the first 40 of the 160 lines, the other has changed all of them by making
  // them bold. A line that somebody has changed isn't lost because another has deleted it, so all
  // 160 are expected, each of them once.
  const notes = await joinedNotes(
    { blocks: texts.slice(40).map(line), loaded: texts.map(line) },
    { blocks: texts.map(bold), loaded: texts.map(line) },
  );
  for (const note of notes)
    expect(note.children.map(({ textContent }) => textContent).sort()).toEqual([...texts].sort());
});

test('a link that one has made leads there still when another writes in an older version of its line', async () => {
  const old = [line('one'), line('two'), line('end')];
  const notes = await joinedNotes(
    { blocks: [line('one'), linked('two'), line('end')], loaded: old },
    { blocks: [line('one'), line('two new'), line('end')], saved: old },
  );
  for (const note of notes) {
    // The joined line has two text nodes, as the link ends behind "two"; the first of them must
    // carry the address that was set in the other version.
    const { textContent, firstChild } = note.child(1);
    expect([textContent, firstChild!.text, firstChild!.marks[0]?.attrs.href]).toEqual([
      'two new',
      'two',
      'https://a/',
    ]);
  }
});

test.each([schema.marks.bold.create(), schema.marks.link.create({ href: 'https://a/', guid: 'own' })])(
  'what one makes a $type.name in an older version of a line is so in the newer one, and no word beside it',
  async mark => {
    const old = [line('one'), line('two three')];
    const marked = nodes.p.create(null, [schema.text('two', [mark]), schema.text(' three')]);
    const [one, other] = [line('new two three'), marked].map(changed => [line('one'), changed]);
    // Both ways round: the mark is made once in the version that was still being written on, and
    // once in the one that was saved.
    const notes = [
      ...(await joinedNotes({ blocks: one, loaded: old }, { blocks: other, saved: old })),
      ...(await joinedNotes({ blocks: other, loaded: old }, { blocks: one, saved: old })),
    ];
    for (const note of notes) {
      const runs = note.child(1).children.map(({ text, marks }) => [text, marks[0]?.type.name]);
      // "new " has come right before the marked word and isn't part of it, so the mark must begin
      // behind it, and it must end before " three".
      expect(runs).toEqual([
        ['new ', undefined],
        ['two', mark.type.name],
        [' three', undefined],
      ]);
    }
  },
);

test.each([
  ['two', 'Two'],
  ['10', '20'],
])(
  'a link on "%s" that one makes in an older version stays on what another has corrected to "%s"',
  async (word, now) => {
    const old = [line('one'), line(`${word} three`)];
    const link = schema.marks.link.create({ href: 'https://a/', guid: 'own' });
    const linked = nodes.p.create(null, [schema.text(word, [link]), schema.text(' three')]);
    const notes = await joinedNotes(
      { blocks: [line('one'), line(`${now} three`)], loaded: old },
      { blocks: [line('one'), linked], saved: old },
    );
    // In contrast to a word put before the link, the new letters take the place of old ones here.
    // From "10" to "20" only the first letter changes, yet the link must cover both.
    for (const note of notes)
      expect(note.child(1).children.map(({ text, marks }) => [text, marks.length])).toEqual([
        [now, 1],
        [' three', 0],
      ]);
  },
);

test('nobody can read what one has locked in a table, and all that was written there since is in it', () => {
  // One name for each cell of a table with three rows and two columns. Each names its cell, so a
  // piece of text found later tells where it came from.
  const names = ['alpha', 'bravo', 'gamma', 'delta', 'lemon', 'tango'];
  const done = fc.constantFrom('nothing', 'written', 'locked', 'half locked');
  const changes = fc.array(done, { minLength: names.length, maxLength: names.length });
  // For "alpha" and the writer "y" this gives "alpha secret yalpha", "*" or "alpha *". "nothing"
  // has no entry and falls through to "alpha secret", the cell as it was.
  const cellAfter = (name: string, what: string, who: string) =>
    ({ written: `${name} secret ${who}${name}`, locked: '*', 'half locked': `${name} *` })[what] ??
    `${name} secret`;
  const textAfter = (whats: string[], who: string) =>
    [0, 2, 4].map(at => [at, at + 1].map(i => cellAfter(names[i], whats[i], who)).join('|')).join('/');
  return fc.assert(
    fc.asyncProperty(changes, changes, fc.boolean(), fc.boolean(), async (one, other, isKnown, isFirst) => {
      const nothing = names.map(() => 'nothing');
      // The letters tell apart who has written: "y" marks what the first version has added and "z"
      // what the second has. "x" would belong to the old table, in which nothing was added.
      const [was, now, edited] = [nothing, one, other].map((whats, i) => [
        line('one'),
        tableKinds.plain(textAfter(whats, 'xyz'[i])),
      ]);
      const versions = isKnown
        ? [
            { blocks: now, loaded: was },
            { blocks: edited, saved: was },
          ]
        : [{ blocks: now }, { blocks: edited }];
      const pages = await shareVersions(...(isFirst ? versions : versions.reverse()));
      expect(join(pages[1])).toBe(true);
      synchronize(...pages);
      for (const page of pages) {
        const tables = tablesIn(page);
        const text = tables.join();
        for (const [i, name] of names.entries()) {
          const isLocked = [one[i], other[i]].some(what => what.includes('locked'));
          // One lock is enough, by either and of the whole cell or half of it: the old text
          // mustn't be readable in any table that is left, also where two of them stay.
          if (isLocked) expect(text).not.toContain(`${name} secret`);
          // What one has added must be found unless the other has locked that cell; of such cells
          // this loop demands nothing.
          for (const [who, what, another] of [
            ['y', one[i], other[i]],
            ['z', other[i], one[i]],
          ])
            if (what === 'written' && !another.includes('locked')) expect(text).toContain(who + name);
        }
        // Only with a known starting point can the versions be told to be the same table, however
        // much has changed. Without it two may stay.
        if (isKnown) expect(tables).toHaveLength(1);
      }
      closeAll();
    }),
    { numRuns: 60 },
  );
});

// After the two tables come four strings: what one has made of the upper and of the lower table,
// then what the other has. An empty one means that this table was left as it was.
test.each([
  ['a row is gone above', 'a1|b1/c1|d1', 'e1|f1/g1|h1', 'a1|b1', '', '', 'e1|f1 x/g1|h1'],
  ['both have added a column', 'a1|b1/c1|d1', 'e1|f1', 'a1|b1|/c1|d1|', '', 'a1||b1/c1||d1', ''],
  ['both have added a row', 'a1|b1/c1|d1', 'e1|f1', 'a1|b1/|x/c1|d1', '', 'a1|b1/c1|d1/|', ''],
  [
    'a row is gone, and another changed',
    'a row|one/the next|b1/last|c1',
    'e1|f1',
    'a row|two/the next|b1/last|c1',
    '',
    'this next|b1/last|c1',
    '',
  ],
])(
  'a table keeps what nobody has deleted, when two devices have changed it or the one above: %s',
  async (_, above, below, ...changed) => {
    const noteOf = (tables: string[], between: string) => [
      tableKinds.plain(tables[0]),
      line(between),
      tableKinds.plain(tables[1]),
      line('end'),
    ];
    const loaded = noteOf([above, below], 'one');
    const now = noteOf([changed[0] || above, changed[1] || below], 'one new');
    const edited = noteOf([changed[2] || above, changed[3] || below], 'one');
    const wordsOf = (blocks: readonly Node[]) => [...countsOf(blocks).keys()].join(' ').split(' ');
    const [was, ...sides] = [loaded, now, edited].map(wordsOf);
    // A word is gone if it was in the old note and at least one side lacks it now. In the first
    // case "c1" and "d1" are so, as one has deleted their row, while the other's "x" is new and
    // must stay.
    const isGone = (word: string) => was.includes(word) && sides.some(words => !words.includes(word));
    const left = [...new Set(sides.flat())].filter(word => !isGone(word));
    for (const older of [{ loaded }, { saved: loaded }])
      for (const note of await joinedNotes({ blocks: now, loaded }, { blocks: edited, ...older }))
        expect(wordsOf(note.children)).toEqual(expect.arrayContaining(left));
  },
);

test('a table keeps its cells, and the column that one has added, when another has locked one of them', async () => {
  // One has added a column and the other has locked a cell. The result has two tables, one with
  // the column and one without it, and "pin 80" is locked in both.
  const [loaded, one, other] = ['room|250/food|pin 80', 'room|250|a/food|pin 80|b', 'room|250/food|*'].map(
    text => [line('one'), tableKinds.plain(text)],
  );
  for (const older of [{ loaded }, { saved: loaded }])
    for (const versions of [
      [
        { blocks: one, loaded },
        { blocks: other, ...older },
      ],
      [
        { blocks: other, loaded },
        { blocks: one, ...older },
      ],
    ])
      for (const isFirst of [true, false]) {
        const pages = await shareVersions(...(isFirst ? versions : [...versions].reverse()));
        expect(join(pages[1])).toBe(true);
        synchronize(...pages);
        for (const page of pages)
          expect(tablesIn(page).sort()).toEqual(['room|250/food|*', 'room|250|a/food|*|b']);
        closeAll();
      }
});

test('who writes on when another’s words come before his own does so where he was', async () => {
  const loaded = [line('buy milk')];
  const pages = await shareVersions(
    { blocks: [line('please buy milk')], loaded },
    { blocks: [line('buy milk today')], loaded },
  );
  const { view } = pages[1];
  const { doc, tr } = view.state;
  // The end of the note lies behind the last line's border, so one step back is behind "today", in
  // this page's own version, which stands last.
  view.dispatch(tr.setSelection(TextSelection.create(doc, doc.content.size - 1)));
  expect(join(pages[1])).toBe(true);
  // The state is read anew, since the join has changed the note and the transaction taken before
  // has been used. "please " now stands before the caret, which must have moved along with its
  // text.
  view.dispatch(view.state.tr.insertText('!'));
  expect(linesIn(pages[1])).toEqual(['please buy milk today!']);
});

test('the caret stays in the item that its user has parted from another', async () => {
  const [loaded, one, other] = [
    'buy milk and call Eve today',
    'buy milk/and call Eve today',
    'buy milk and call Eve/today',
  ].map(text => inList(text.split('/').map(line)));
  for (const isFirst of [true, false]) {
    // The versions are swapped together with the index used below, so `view` is in both rounds the
    // page that has parted "today" from its line.
    const versions = [one, other].map(blocks => ({ blocks, loaded }));
    const pages = await shareVersions(...(isFirst ? versions.reverse() : versions));
    const { view } = pages[isFirst ? 0 : 1];
    let start = 0;
    // Before the join just one line reads "today" alone, as the other version has it behind "and
    // call Eve". One step behind the border is the start of its text.
    view.state.doc.descendants(({ isTextblock, textContent }, pos) => {
      if (isTextblock && textContent === 'today') start = pos + 1;
    });
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, start + 2)));
    expect(join(pages[isFirst ? 0 : 1])).toBe(true);
    const { $head } = view.state.selection;
    // The caret was put behind "to" and must still be there, in the short item and not in the
    // longer line that ends with the same word.
    expect([isFirst, $head.parent.textContent, $head.parentOffset]).toEqual([isFirst, 'today', 2]);
    closeAll();
  }
});
