/*
 * Opens one shared note on several pages, lets them change it before they hear of each other,
 * synchronizes them, and compares which words carry which threads and formats on each page. The
 * pages write into their own documents, and nothing passes between them until a test calls for it,
 * so the place of each synchronization decides who knew of what. Client numbers settle which of
 * two simultaneous writes wins, which is why many tests run the same steps under several orders.
 * The set of deleted threads is shared by the pages and emptied after each test. Tests that loop
 * over cases close their pages themselves at the end of each pass.
 */
import type { Node } from 'prosemirror-model';
import { Plugin, Selection, TextSelection } from 'prosemirror-state';
import { afterEach, expect, test } from 'vitest';
import { applyUpdate } from 'yjs';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { asAnswer, asCut, asLock, asPaste } from '../../../base/editor/sharedMetas';
import { p, schema } from '../../../base/testing/noteView';
import { addCommentMark } from '../../comments/commentAnchors';
import {
  type Client,
  closeAll,
  openShared,
  overwrite,
  started,
  synchronize,
} from '../../testing/testClients';

/**
 * Ids put in here count as deleted on each page that has the plugin below. It has to be emptied
 * after each test, since the same short ids such as 'a' are used again in the next one.
 */
const deleted = new Set<string>();
afterEach(() => {
  deleted.clear();
  closeAll();
});

/**
 * The keeper of threads asks the view for `threadState`, and gives back only what isn't 'deleted'.
 * Pages opened without this plugin get no answer for a thread, which is enough for the tests that
 * look at bold alone.
 */
const comments = () => new Plugin({ props: { threadState: id => (deleted.has(id) ? 'deleted' : 'there') } });

/**
 * The range is in document positions, with the end left out: in a first line 'words', 1 to 5 is
 * 'word'. Keeping the mark out of the history means that a later undo takes back text, not the
 * comment.
 */
const comment = ({ view }: Client, id: string, from: number, to: number) =>
  view.dispatch(addCommentMark(view.state.tr, from, to, { id, status: 0 }).setMeta('addToHistory', false));

/** Cuts a part out, and pastes it back elsewhere. */
function move({ view }: Client, from: number, to: number, place: number): void {
  // The part has to be read before it is deleted. `place` counts in the document as it is after
  // the cut: with 'one two three four', moving 5 to 14 to place 1 takes 'two three' out and puts
  // it before 'one'.
  const part = view.state.doc.slice(from, to);
  view.dispatch(asCut(view.state.tr.delete(from, to)));
  view.dispatch(asPaste(view.state.tr.replace(place, place, part)));
}

/** One note on several pages. Their numbers decide the order of what is written at one place at once. */
async function openPages(lines: Node[], numbers: readonly number[] = [1, 2, 3]): Promise<Client[]> {
  // The first page alone is given the lines. The others open empty and get them by synchronizing;
  // if each brought its own, the lines would be separate letters and not the same ones on each
  // page.
  const clients = numbers.map((number, i) => openShared(i ? [] : lines, [comments()], number));
  await started();
  synchronize(...clients);
  return clients;
}

/**
 * Writes the first line as pieces of text with the sorted ids of their marks, so that the order of
 * marks doesn't matter. A bold mark has no id and shows as an empty entry at the end: 'wo:a,' is
 * commented by a and bold, while bold alone looks like no mark at all.
 */
const commented = ({ view }: Client) =>
  view.state.doc
    .firstChild!.children.map(({ text, marks }) => `${text}:${marks.map(({ attrs }) => attrs.id).sort()}`)
    .join(' ');

// With 1 to 4 and 3 to 6 on 'words', one comments on 'wor' and the other on 'rds'. They share the
// 'r', so the line falls into three pieces: 'wo' with a, 'r' with both, 'ds' with b.
test.each([
  ['the same word', [1, 5], [1, 5], 'word:a,b s:'],
  ['words that overlap', [1, 4], [3, 6], 'wo:a r:a,b ds:b'],
  ['a word and one of its letters', [1, 5], [2, 3], 'w:a o:a,b rd:a s:'],
])('two who comment on %s at once both keep their thread', async (_what, first, second, expected) => {
  const [a, b, c] = await openPages([p('words')]);
  comment(a, 'a', first[0], first[1]);
  comment(b, 'b', second[0], second[1]);
  for (let round = 0; round < 4; round++) synchronize(a, b, c);
  expect([a, b, c].map(commented)).toEqual([expected, expected, expected]);
  // Once the pages agree, another round must bring no updates. If pages kept answering each
  // other's repairs, the texts could look right here and the outboxes would still fill.
  for (const client of [a, b, c]) client.outbox.length = 0;
  synchronize(a, b, c);
  expect([a, b, c].flatMap(({ outbox }) => outbox)).toEqual([]);

  // The thread has to count as deleted before its mark goes. Otherwise the removal could be taken
  // for a loss, and the thread be given back to its words.
  deleted.add('a');
  const { schema, tr } = a.view.state;
  // Removing a given mark takes away just those with equal attributes, and the status is one of
  // them. So the mark is removed once for each status that it may have here.
  for (const status of [0, 2]) tr.removeMark(1, 6, schema.marks.comment.create({ id: 'a', status }));
  a.view.dispatch(tr);
  synchronize(a, b, c);
  // The word 'words' has no letter a, so a match could come only from the thread's id.
  expect(commented(b)).not.toMatch(/a/);
});

test('two who comment on a very long line at once both keep their thread', async () => {
  // The line has 150,000 letters, so work that grows faster than its length would show as a test
  // that doesn't end in time. The comments cover the first two letters, and six characters of the
  // answer, 'lo:a,b', hold all that matters.
  const [a, b] = [openShared([p('long '.repeat(30_000))], [comments()]), openShared([], [comments()])];
  await started();
  synchronize(a, b);
  comment(a, 'a', 1, 3);
  comment(b, 'b', 1, 3);
  for (let round = 0; round < 2; round++) synchronize(a, b);
  expect([a, b].map(page => commented(page).slice(0, 6))).toEqual(['lo:a,b', 'lo:a,b']);
});

test('a page that one locks while another comments on it, and unlocks, doesn’t stand still, and the lock has the comment', async () => {
  const [a, b] = [openShared([p('long '.repeat(2000))], [comments()]), openShared([], [comments()])];
  await started();
  synchronize(a, b);
  // The lock takes the place of positions 3 to 9990 and leaves 'lo' before it, which makes it the
  // second child of the line. The comment from 10 to 1000 lies wholly inside, on letters that the
  // first page no longer shows.
  const lock = schema.nodes.crypt.create({ ciphertext: 'x1' });
  a.view.dispatch(asLock(a.view.state.tr.replaceWith(3, 9990, lock)));
  comment(b, 'b', 10, 1000);
  const start = performance.now();
  for (let round = 0; round < 2; round++) synchronize(a, b);
  for (const { view } of [a, b])
    expect(view.state.doc.firstChild!.child(1).marks).toMatchObject([{ attrs: { id: 'b' } }]);
  // Position 3 is behind two letters, so the locked text is the slice from 2 to 9989. The lock
  // itself fills one position, which is why 3 to 4 is replaced to unlock it.
  const text = schema.text('long '.repeat(2000).slice(2, 9989));
  a.view.dispatch(asLock(a.view.state.tr.replaceWith(3, 4, text)));
  for (let round = 0; round < 2; round++) synchronize(a, b);
  // It was minutes, and is a second.
  expect(performance.now() - start).toBeLessThan(10_000);
});

test('two who comment and format at once keep both, though nobody may write any more when they hear of each other', async () => {
  const [a, b] = [openShared([p('words')], [comments()]), openShared([], [comments()])];
  await started();
  synchronize(a, b);
  comment(a, 'a', 1, 4);
  comment(b, 'b', 3, 6);
  const bold = schema.marks.bold.create();
  a.view.dispatch(a.view.state.tr.addMark(1, 4, bold));
  b.view.dispatch(b.view.state.tr.addMark(3, 6, bold));
  // Editing is turned off after both have written and before either hears of the other, so what
  // follows rests on pages that show the note without being editable.
  for (const { view } of [a, b]) view.setProps({ editable: () => false });
  for (let round = 0; round < 2; round++) synchronize(a, b);
  for (const { view } of [a, b])
    for (const { marks } of view.state.doc.firstChild!.children) expect(marks).toContainEqual(bold);
  // The comma at the end of each piece stands for the bold mark, which has no id: 'r:a,b,' is both
  // threads and bold.
  expect([a, b].map(commented)).toEqual(Array(2).fill('wo:a, r:a,b, ds:b,'));
});

test('a letter that an answer takes from commented words doesn’t bring the comment to others that gain one', async () => {
  const [a, b] = [openShared([p('meets, need')], [comments()]), openShared([], [comments()])];
  await started();
  synchronize(a, b);
  comment(a, 'a', 1, 6);
  synchronize(a, b);
  // The insertion at the end comes first, so it doesn't shift the letter at 5 that is deleted
  // next. The line turns from 'meets, need' into 'meet, needs': the same letter goes in one place
  // and appears in another, which looks like a move but must not carry the comment along.
  b.view.dispatch(asAnswer(b.view.state.tr.insertText('s', 12).delete(5, 6)));
  for (let round = 0; round < 2; round++) synchronize(a, b);
  expect([a, b].map(commented)).toEqual(Array(2).fill('meet:a , needs:'));
});

test('a comment goes with words that another, who does not know of it, cuts and pastes', async () => {
  for (const [from, to, fromEnd, word] of [
    [5, 14, 0, 'two'],
    [0, 15, 0, 'two'],
    // The rest of the line goes on behind them.
    [5, 20, 2, 'four'],
  ] as const)
    for (const hearsBeforePasting of [false, true])
      for (const isFirst of [false, true]) {
        // Each pass needs pages of its own, because the comment and the cut of an earlier pass
        // would still be known to the old ones.
        const [a, b] = [
          openShared([p('one two three'), p('four five'), p('below')], [comments()]),
          openShared([], [comments()]),
        ];
        await started();
        synchronize(a, b);
        const order = isFirst ? [b, a] : [a, b];
        // The comment lies on 'two' at 5, or on 'four' at 16, where the text of the second line
        // begins: the first line has 13 letters and fills 15 positions.
        const start = word === 'two' ? 5 : 16;
        comment(a, 'a', start, start + word.length);
        const { doc, tr } = b.view.state;
        const words = doc.slice(from, to);
        const [$from, $to] = [doc.resolve(from), doc.resolve(to)];
        // A range such as 0 to 15 begins outside any text, and `between` then looks for the
        // nearest places where a text selection can stand. The deletion carries no mark of a cut,
        // so the words have to be recognized without one.
        b.view.dispatch(tr.setSelection(TextSelection.between($from, $to)));
        b.view.dispatch(b.view.state.tr.delete(from, to));
        if (hearsBeforePasting) synchronize(...order);
        const { tr: paste } = b.view.state;
        // Counted in the document as it is now, since a synchronization may have come in between.
        // With 2 from the end, the words go between 'bel' and 'ow', and the rest of that line ends
        // up behind 'four'.
        const place = Selection.atEnd(paste.doc).from - fromEnd;
        b.view.dispatch(asPaste(paste.replace(place, place, words)));
        for (let round = 0; round < 2; round++) synchronize(...order);
        for (const { view } of [a, b]) {
          const marked: string[] = [];
          view.state.doc.descendants(({ text, marks }) => {
            if (text && marks.length) marked.push(text);
          });
          // One piece with exactly the commented word: neither its neighbours in the pasted part
          // nor a second copy may carry a mark.
          expect(marked, `${from} ${to} ${hearsBeforePasting} ${isFirst}`).toEqual([word]);
        }
        closeAll();
      }
});

test.each([
  ['the same words', 5, 14],
  ['the first of them', 1, 8],
  ['the last of them', 9, 19],
])(
  'a comment goes with words that another cuts and pastes, though an older one is on %s',
  async (_what, from, to) => {
    const [a, b] = [openShared([p('one two three four')], [comments()]), openShared([], [comments()])];
    await started();
    synchronize(a, b);
    // The older comment is known to both pages before the cut, and the new one isn't. On 1 to 8,
    // 'one two', or 9 to 19, 'three four', the older one covers just a part of what moves, so the
    // pasted words come in pieces with different threads.
    comment(b, 'older', from, to);
    synchronize(a, b);
    comment(a, 'new', 5, 14);
    move(b, 5, 14, 1);
    for (let round = 0; round < 2; round++) synchronize(a, b);
    for (const { view } of [a, b]) {
      const texts = view.state.doc.firstChild!.children;
      const isNew = ({ marks }: (typeof texts)[number]) => marks.some(({ attrs }) => attrs.id === 'new');
      // The pieces are joined because the older comment may split the words. What counts is that
      // together they read 'two three', whatever other ids they have.
      expect(
        texts
          .filter(isNew)
          .map(({ text }) => text)
          .join(''),
      ).toBe('two three');
    }
  },
);

test('a comment goes with a line that another cuts and pastes along with one that it holds', async () => {
  const [a, b] = [
    openShared([p('Milk'), p('Milk and eggs'), p('below')], [comments()]),
    openShared([], [comments()]),
  ];
  await started();
  synchronize(a, b);
  // The comment is on the second line, from 7 to 20, and both lines begin with 'Milk'. The move
  // takes both to the end, so a comment that was placed by its text alone could land on the
  // shorter line.
  comment(a, 'a', 7, 20);
  move(b, 0, 21, b.view.state.doc.content.size - 21);
  for (let round = 0; round < 2; round++) synchronize(a, b);
  for (const { view } of [a, b]) {
    const { text, marks } = view.state.doc.lastChild!.firstChild!;
    expect([text, ...marks.map(({ attrs }) => attrs.id)]).toEqual(['Milk and eggs', 'a']);
  }
});

test.each(['x', 'word'])(
  'a comment goes with "%s" when another, who does not know of it, cuts and pastes that, and not when they write it again',
  async word => {
    for (const isTyped of [false, true])
      for (const isHeard of [false, true]) {
        const [a, b] = [openShared([p(`plan ${word} y`)], [comments()]), openShared([], [comments()])];
        await started();
        synchronize(a, b);
        comment(a, 'a', 6, 6 + word.length);
        // After the cut, 'y' stands at 7 and is deleted on its own. That deletion has no cut mark
        // and must not take the place of the word as what was cut last.
        b.view.dispatch(asCut(b.view.state.tr.delete(6, 6 + word.length)));
        // Other keys are no second cut.
        b.view.dispatch(b.view.state.tr.delete(7, 8));
        if (isHeard) synchronize(a, b);
        // A phone's keyboard writes a word in one piece, too.
        const written = b.view.state.tr.insertText(word, 1);
        // Typed and pasted words put the same text at the same place. They differ only in the
        // paste mark, and that alone decides whether the comment comes along.
        b.view.dispatch(isTyped ? written : asPaste(written));
        for (let round = 0; round < 2; round++) synchronize(a, b);
        const expected = isTyped ? `${word}plan  :` : `${word}:a plan  :`;
        expect([a, b].map(commented), `${isTyped} ${isHeard}`).toEqual([expected, expected]);
        closeAll();
      }
  },
);

test('what comes back by undo beside a comment that was made meanwhile is not commented', async () => {
  for (const isHeard of [false, true])
    for (const change of ['delete', 'Enter']) {
      const [a, b] = [openShared([p('one two')], [comments()]), openShared([], [comments()])];
      await started();
      synchronize(a, b);
      const { tr } = a.view.state;
      // Both changes take ' two' away from the first line, one by deleting it and one by moving it
      // to a line of its own. Undo puts it right behind 'one', at the edge of the comment, where
      // the end of the comment could easily slip past it.
      a.view.dispatch(change === 'delete' ? tr.delete(4, 8) : tr.split(4));
      if (isHeard) synchronize(a, b);
      comment(isHeard ? b : a, 'a', 1, 4);
      synchronize(a, b);
      pluginKeys.yUndo.getState(a.view.state)!.undoManager.undo();
      for (let round = 0; round < 2; round++) synchronize(a, b);
      expect([a, b].map(commented), `${isHeard} ${change}`).toEqual(['one:a  two:', 'one:a  two:']);
      closeAll();
    }
});

test('undo and redo of what was written over commented words leave the words beside them as they are', async () => {
  // Looks for a piece that holds the whole word. If a stray comment split the word, nothing is
  // found and the comparison fails, as undefined isn't an empty list.
  const threadsOn = ({ view }: Client, word: string) =>
    view.state.doc
      .firstChild!.children.find(({ text }) => text?.includes(word))
      ?.marks.map(({ attrs }) => attrs.id);
  for (const numbers of [
    [1, 2],
    [2, 1],
  ])
    for (const [from, to, alpha, gamma] of [
      [7, 11, [], []],
      [1, 11, ['a'], []],
      [7, 17, [], ['a']],
    ] as const) {
      const a = openShared([p('alpha beta gamma')], [comments()], numbers[0]);
      const b = openShared([], [comments()], numbers[1]);
      await started();
      synchronize(a, b);
      a.view.dispatch(a.view.state.tr.insertText('new', 7, 11));
      comment(b, 'a', from, to);
      synchronize(a, b);
      const { undoManager } = pluginKeys.yUndo.getState(a.view.state)!;
      // Checked after each of the four steps, since the deleted and the written words trade places
      // each time and the neighbours must come through every change.
      for (const direction of ['undo', 'redo', 'undo', 'redo'] as const) {
        undoManager[direction]();
        for (let round = 0; round < 3; round++) synchronize(a, b);
        for (const page of [a, b])
          expect([threadsOn(page, 'alpha'), threadsOn(page, 'gamma')]).toEqual([alpha, gamma]);
      }
    }
});

test('two who comment on words keep their threads, though another parts those meanwhile', async () => {
  // The numbers of the pages decide whose value wins.
  for (const numbers of [
    [1, 2, 3],
    [3, 2, 1],
    [2, 3, 1],
  ]) {
    const [a, b, c] = await openPages([p('one two')], numbers);
    comment(a, 'a', 1, 8);
    // The second page is left out on purpose: it comments without knowing of the first comment,
    // while the third knows that one when it parts the line.
    synchronize(a, c);
    comment(b, 'b', 1, 8);
    b.view.dispatch(b.view.state.tr.insertText('X', 2));
    c.view.dispatch(c.view.state.tr.split(6));
    for (let round = 0; round < 4; round++) synchronize(c, a, b);
    const lines = ({ view }: Client) =>
      view.state.doc.children.map(({ children }) =>
        children.map(({ text, marks }) => `${text}:${marks.map(({ attrs }) => attrs.id).sort()}`).join(' '),
      );
    // The split at 6 falls between 't' and 'wo'. The 'X' was written inside the second page's
    // comment and ends up with both threads, like the letters around it.
    const expected = ['oXne t:a,b', 'wo:a,b'];
    expect([a, b, c].map(lines), numbers.join()).toEqual([expected, expected, expected]);
    closeAll();
  }
});

test('pages agree on a word that one writes within a comment while another pastes commented lines there', async () => {
  const [a, b, c] = await openPages([p('ab'), p('cd ef'), p('gh')], [1, 3, 2]);
  comment(c, 'c', 6, 10);
  comment(b, 'b', 1, 3);
  synchronize(a, b, c);
  c.view.dispatch(c.view.state.tr.insertText('xy', 2));
  synchronize(a, c);
  // The range from 7 to 12 holds ' ef' and the step into the third line. Pasted at 2, it parts
  // 'ab' just where 'xy' was written without this page knowing. 'xy' belongs with 'a' and its
  // comment b, while ' ef' keeps c alone.
  move(b, 7, 12, 2);
  for (let round = 0; round < 4; round++) synchronize(a, b, c);
  expect([a, b, c].map(commented)).toEqual(Array(3).fill('axy:b  ef:c'));
  for (const client of [a, b, c]) client.outbox.length = 0;
  synchronize(a, b, c);
  expect([a, b, c].flatMap(({ outbox }) => outbox)).toEqual([]);
});

test('a letter that one writes beside a comment stays without it, though others part the line and comment there', async () => {
  const [a, b, c] = await openPages([p('ab'), p('cd')], [2, 3, 1]);
  comment(a, 'a', 1, 2);
  synchronize(a, b);
  a.view.dispatch(a.view.state.tr.split(2));
  comment(b, 'b', 2, 3);
  c.view.dispatch(c.view.state.tr.insertText('x', 2));
  synchronize(b, c);
  // The letter 'a' is cut and pasted at the same place, so it becomes a new letter beside the 'x'.
  // Neither comment was made on 'x', and it must have none although both its neighbours do.
  move(c, 1, 2, 1);
  for (let round = 0; round < 5; round++) synchronize(a, b, c);
  for (const { view } of [a, b, c]) {
    const line = view.state.doc.child(1).children;
    expect(line.map(({ text, marks }) => `${text}:${marks.map(({ attrs }) => attrs.id)}`)).toEqual([
      'a:a',
      'x:',
      'b:b',
    ]);
  }
});

test('who formats words keeps that, and has it nowhere else, though both press Enter in their line at once', async () => {
  // Each row gives where the two pages part the line, and then the range that is formatted. They
  // cover letters behind both splits, before both, and behind the later one.
  for (const [first, second, from, to] of [
    [5, 5, 8, 9],
    [5, 7, 1, 5],
    [7, 5, 7, 9],
  ])
    for (const numbers of [
      [1, 2],
      [2, 1],
    ]) {
      const [a, b] = await openPages([p('abcdefgh')], numbers);
      const format = () => {
        const letters = 'abcdefgh'.slice(from - 1, to - 1);
        // Pressing Enter puts the end of one line and the start of another before the letters
        // behind it, two positions. With a split at 5, the 'h' at 8 is found at 10.
        const start = from + (from < first ? 0 : 2);
        comment(a, 'a', start, start + letters.length);
        const { tr } = a.view.state;
        a.view.dispatch(tr.addMark(start, start + letters.length, schema.marks.bold.create()));
        return letters;
      };
      a.view.dispatch(a.view.state.tr.split(first));
      const letters = format();
      b.view.dispatch(b.view.state.tr.split(second));
      for (let round = 0; round < 2; round++) synchronize(a, b);
      for (const { view } of [a, b]) {
        const marked: string[] = [];
        view.state.doc.descendants(({ text, marks }) => {
          if (text && marks.length) marked.push(text, ...marks.map(({ type }) => type.name));
        });
        expect(marked, `${first} ${second} ${numbers}`).toEqual([letters, 'comment', 'bold']);
      }
      closeAll();
    }
});

test('words that two make bold at once are all bold, and who takes that away afterwards is heard', async () => {
  const bold = schema.marks.bold.create();
  const boldIn = ({ view }: Client) =>
    view.state.doc.firstChild!.children.flatMap(({ text, marks }) => (marks.length ? text : [])).join(' ');
  for (const numbers of [
    [1, 2],
    [2, 1],
  ])
    for (const [first, second, expected] of [
      [[1, 4], [4, 6], 'abcde'],
      [[1, 2], [1, 5], 'abcd'],
      [[2, 7], [3, 4], 'bcdef'],
      [[2, 5], [4, 7], 'bcdef'],
    ] as const) {
      const [a, b] = numbers.map((number, i) => openShared(i ? [] : [p('abcdefgh')], [], number));
      await started();
      synchronize(a, b);
      a.view.dispatch(a.view.state.tr.addMark(first[0], first[1], bold));
      b.view.dispatch(b.view.state.tr.addMark(second[0], second[1], bold));
      for (let round = 0; round < 3; round++) synchronize(a, b);
      expect([a, b].map(boldIn), numbers.join()).toEqual([expected, expected]);
      // This page has heard of both formats by now, so taking bold from 'c' is meant and must not
      // be undone as a loss.
      b.view.dispatch(b.view.state.tr.removeMark(3, 4, bold));
      synchronize(a, b);
      // The bold pieces are joined by a space, so 'abcde' without its 'c' reads 'ab de'.
      const left = expected.replace('c', ' ');
      expect([a, b].map(boldIn), numbers.join()).toEqual([left, left]);
      closeAll();
    }
});

test('words stay bold when another makes the bold words before them longer at once', async () => {
  const bold = schema.marks.bold.create();
  for (const numbers of [
    [1, 2],
    [2, 1],
  ]) {
    const [a, b] = numbers.map((number, i) => openShared(i ? [] : [p('abcdefgh')], [], number));
    await started();
    a.view.dispatch(a.view.state.tr.addMark(3, 4, bold));
    synchronize(a, b);
    // Lengthening moves the end of the bold from behind 'c' to behind 'd', which is just where the
    // other page begins its own bold on 'e'. That end must not switch the 'e' off.
    a.view.dispatch(a.view.state.tr.addMark(4, 5, bold));
    b.view.dispatch(b.view.state.tr.addMark(5, 6, bold));
    for (let round = 0; round < 3; round++) synchronize(a, b);
    for (const { view } of [a, b])
      expect(view.state.doc.firstChild!.children.map(({ text }) => text)).toEqual(['ab', 'cde', 'fgh']);
    closeAll();
  }
});

test('two who comment on one piece of code at once both keep their thread', async () => {
  const code = schema.nodes.codeblock.create(null, schema.text('words'));
  const [a, b] = [openShared([code], [comments()]), openShared([], [comments()])];
  await started();
  synchronize(a, b);
  comment(a, 'a', 1, 5);
  comment(b, 'b', 1, 5);
  for (let round = 0; round < 2; round++) synchronize(a, b);
  expect([a, b].map(commented)).toEqual(['word:a,b s:', 'word:a,b s:']);
});

test('a commented line that becomes code keeps no comment', async () => {
  const [a, b] = [openShared([p('words')], [comments()]), openShared([], [comments()])];
  await started();
  synchronize(a, b);
  comment(a, 'a', 1, 5);
  synchronize(a, b);
  const { tr } = b.view.state;
  // The line of five letters fills positions 0 to 7 and is replaced whole, with the same text as
  // code. The comment stays behind, although the words read the same.
  b.view.dispatch(tr.replaceWith(0, 7, schema.nodes.codeblock.create(null, schema.text('words'))));
  synchronize(a, b);
  expect([a, b].map(commented)).toEqual(['words:', 'words:']);
});

test('words that were deleted meanwhile come back with their comments and their format', async () => {
  for (const numbers of [
    [1, 2],
    [2, 1],
  ]) {
    const [a, b] = await openPages([p('one two')], numbers);
    comment(a, 'a', 2, 6);
    synchronize(a, b);
    comment(b, 'b', 5, 8);
    b.view.dispatch(b.view.state.tr.addMark(6, 7, schema.marks.bold.create()));
    // Taken from the page that has everything, before the deletion arrives. The other page deletes
    // the line without having seen b or the bold 'w', and its undo must bring those back too.
    const expected = commented(b);
    expect(expected).toBe('o: ne :a t:a,b w:b, o:b');
    a.view.dispatch(a.view.state.tr.delete(1, 8));
    synchronize(a, b);
    expect(commented(b)).toBe('');
    pluginKeys.yUndo.getState(a.view.state)!.undoManager.undo();
    synchronize(a, b);
    expect([a, b].map(commented)).toEqual([expected, expected]);
    closeAll();
  }
});

/**
 * Lets three pages do what a row says, whichever of them decides where two write at one place. Each change is a page, what
 * it does, and the letters. Answers what is commented in the end, on each page.
 */
async function commentedAfter(row: string): Promise<string[]> {
  const all: string[] = [];
  for (const numbers of [
    [1, 2, 3],
    [3, 2, 1],
    [2, 3, 1],
  ]) {
    const pages = await openPages([p('abcdefgh')], numbers);
    for (const change of row.split(', ')) {
      // A row such as '1 cut c e' is the page's index, the deed, and the first and last letter.
      // With one letter given, the range is that letter; for a comment, the first letter is also
      // the thread's id.
      const [page, does, first, last = first] = change.split(' ');
      if (page === 'all') {
        for (let round = 0; round < 2; round++) synchronize(...pages);
        continue;
      }
      const { view } = pages[Number(page)];
      const { doc, tr } = view.state;
      // Letters are looked up anew for each change, because earlier ones shift the positions. One
      // that isn't on the page gives 0, so a row may only name letters that stand there at that
      // moment.
      const posOf = (letter: string) => {
        let found = 0;
        doc.descendants(({ text = '' }, pos) => {
          if (text.includes(letter)) found = pos + text.indexOf(letter);
        });
        return found;
      };
      if (does === 'enter') view.dispatch(tr.split(posOf(first)));
      if (does === 'join') view.dispatch(tr.join(doc.firstChild!.nodeSize));
      if (does === 'write') view.dispatch(tr.insertText('X', posOf(first)));
      if (does === 'cut') view.dispatch(tr.delete(posOf(first), posOf(last) + 1));
      if (does === 'overwrite') overwrite(pages[Number(page)], 'X', posOf(first), posOf(last) + 1);
      if (does === 'comment') comment(pages[Number(page)], first, posOf(first), posOf(last) + 1);
      // Undoes until nothing is left, so all that this page has changed is taken back, except its
      // comments, which aren't in the history.
      if (does === 'undo') while (pluginKeys.yUndo.getState(view.state)!.undoManager.undo());
    }
    for (let round = 0; round < 3; round++) synchronize(...pages);
    for (const { view } of pages) {
      // Gathers every letter with a mark, over all lines and without ids. Each row gives nine such
      // answers: three pages under three orders.
      let marked = '';
      view.state.doc.descendants(({ text, marks }) => {
        if (text && marks.length) marked += text;
      });
      all.push(marked);
    }
    closeAll();
  }
  return all;
}

test.each([
  ['pressed Enter in its line', '1 cut a, 0 enter c, 0 comment a, all, 1 undo', 'a'],
  ['commented on it while a third wrote beside it', '1 comment f, 0 cut f, 0 comment g, all, 0 undo', 'f g'],
  ['commented on it too', '1 comment d, 0 comment d, 0 cut c e, all, 0 undo', 'd'],
  ['deleted over the end of its line', '1 enter d, 1 comment a d, 1 cut c e, 1 undo', 'a b c d'],
  ['pressed Enter and took it back', '0 enter c, 0 comment b, 0 join, 0 undo', 'b'],
])(
  'a letter that comes back by undo has its comment again, though somebody %s',
  async (_what, row, expected) => {
    for (const marked of await commentedAfter(row))
      for (const letter of expected.split(' ')) expect(marked).toContain(letter);
  },
);

// 'write' puts an X before the letter named, so 'write f' puts it right behind a comment on 'cde',
// and the X must stay out of it.
test.each([
  ['writes behind commented words', '0 comment c e, 1 write f', 'cde'],
  ['writes before commented words', '0 comment c e, 1 write c', 'cde'],
  [
    'brings back what stood behind them',
    '0 comment b d, all, 1 cut f h, all, 1 comment c e, all, 1 undo',
    'bcde',
  ],
  ['brings back what stood between them', '1 cut d, 1 comment b f, 1 undo', 'bcdef'],
  ['presses Enter behind them', '1 comment b c, all, 0 comment a b, 1 enter d', 'abc'],
  ['deletes the last of them', '1 comment g, all, 1 comment e g, 0 cut g', 'ef'],
  ['takes back a cut over their end', '0 comment e f, 1 cut f h, 1 undo', 'ef'],
  ['presses Enter behind them and takes it back', '0 comment d f, 1 enter e, 1 join', 'def'],
  [
    'parts their line, and writes over its end and the next one’s start',
    '1 enter b, 1 overwrite a e, 0 comment g h',
    'gh',
  ],
  ['brings back the only one', '1 comment b, 0 cut b, 0 undo', 'b'],
])('a comment stays on its words when somebody %s', async (_what, row, expected) => {
  // Putting the answers in a set demands one and the same from each page under each order.
  expect(new Set(await commentedAfter(row))).toEqual(new Set([expected]));
});

test.each([
  ['the same word', [1, 5], [1, 5]],
  ['words that overlap', [1, 4], [3, 6]],
  ['words that overlap, the other way', [3, 6], [1, 4]],
  ['a word and one of its letters', [1, 5], [2, 3]],
  ['a letter and its word', [2, 3], [1, 5]],
  ['words beside each other', [1, 3], [3, 5]],
])('who comments on %s at once, and leaves, is heard', async (_what, first, second) => {
  // The numbers of the pages decide whose value wins.
  for (const numbers of [
    [1, 2, 3],
    [3, 2, 1],
    [2, 3, 1],
  ]) {
    const [a, b, c] = await openPages([p('words')], numbers);
    comment(c, 'old', 2, 5);
    synchronize(a, b, c);
    // Emptied so that the outbox of the second page holds nothing but its own new comment when it
    // is handed over below.
    for (const { outbox } of [a, b]) outbox.length = 0;
    comment(a, 'a', first[0], first[1]);
    comment(b, 'b', second[0], second[1]);
    // The updates go one way. The second page hears nothing of the first, so it can't put anything
    // right, and the first and third have to keep both threads by themselves.
    for (const update of b.outbox) applyUpdate(a.doc, update, 'REMOTE');
    synchronize(a, c);
    const letters = ({ view }: Client) =>
      [1, 2, 3, 4, 5].map(at => {
        const { marks } = view.state.doc.nodeAt(at)!;
        return marks
          .map(({ attrs }) => attrs.id)
          .sort()
          .join();
      });
    // Worked out letter by letter: for 1 to 4 and 3 to 6, the letter at 2 has 'a,old', the one at
    // 3 has 'a,b,old', and the one at 5 has just 'b'.
    const expected = [1, 2, 3, 4, 5].map(at => {
      const on = ([from, to]: number[]) => at >= from && at < to;
      return [on(first) && 'a', on(second) && 'b', on([2, 5]) && 'old'].filter(Boolean).join();
    });
    expect([a, c].map(letters), numbers.join()).toEqual([expected, expected]);
    closeAll();
  }
});

test.each([
  ['where it was', 5],
  ['elsewhere in its line', 1],
  ['in another line', 13],
])(
  'a comment on a word that was cut and pasted %s stays when both are taken back, and done again',
  async (_what, place) => {
    for (const numbers of [
      [1, 2],
      [2, 1],
    ])
      for (const writer of [0, 1])
        for (const isHeard of [true, false]) {
          const pages = await openPages([p('one two three'), p('four five')], numbers);
          const [a] = pages;
          const { undoManager } = pluginKeys.yUndo.getState(a.view.state)!;
          const word = a.view.state.doc.slice(5, 8);
          // Cut and paste are made separate undo steps, so each direction below takes two. The
          // place counts after the cut: the first line is then 12 positions long, and 13 is the
          // start of the second line's text.
          a.view.dispatch(asUndoStep(a.view.state.tr.delete(5, 8)));
          a.view.dispatch(asUndoStep(asPaste(a.view.state.tr.replace(place, place, word))));
          synchronize(...pages);
          comment(pages[writer], 'a', place, place + 3);
          if (isHeard) synchronize(...pages);
          for (const [round, direction] of (['undo', 'redo', 'undo'] as const).entries()) {
            for (let step = 0; step < 2; step++) undoManager[direction]();
            for (let i = 0; i < 3; i++) synchronize(...pages);
            for (const { view } of pages) {
              const marked: string[] = [];
              view.state.doc.descendants(({ text, marks }, pos) => {
                if (text && marks.length) marked.push(`${text} ${pos}`);
              });
              // Undo brings back the word that was cut, at 5, and redo the pasted one. The comment
              // was made on the pasted one and has to change over between the two each time.
              const at = direction === 'undo' ? 5 : place;
              expect(marked, `${numbers} ${writer} ${isHeard} ${round}`).toEqual([`two ${at}`]);
            }
          }
          closeAll();
        }
  },
);

test('a commented word that is cut and pasted keeps its comments when the paste is taken back, and made elsewhere', async () => {
  const [a, b] = [
    openShared([p('one two three'), p('four five')], [comments()]),
    openShared([], [comments()]),
  ];
  await started();
  synchronize(a, b);
  comment(b, 'b', 5, 8);
  synchronize(a, b);
  // The text is made without marks, so any comment on it later comes from what the pages remember
  // of the word and not from the pasted content.
  const word = schema.text('two');
  a.view.dispatch(asUndoStep(a.view.state.tr.delete(5, 8)));
  a.view.dispatch(asUndoStep(asPaste(a.view.state.tr.insert(13, word))));
  synchronize(a, b);
  comment(b, 'c', 13, 16);
  synchronize(a, b);
  // One undo takes back the paste and leaves the cut. The next paste, at 1, stands for the same
  // word again and should have b, made before the cut, and c, made on the copy that is now gone.
  pluginKeys.yUndo.getState(a.view.state)!.undoManager.undo();
  a.view.dispatch(asUndoStep(asPaste(a.view.state.tr.insert(1, word))));
  for (let round = 0; round < 2; round++) synchronize(a, b);
  expect([a, b].map(commented)).toEqual(['two:b,c one  three:', 'two:b,c one  three:']);
  // A copy of what stands is another word.
  a.view.dispatch(asUndoStep(asPaste(a.view.state.tr.insert(16, word))));
  synchronize(a, b);
  expect(b.view.state.doc.lastChild!.firstChild!.marks).toEqual([]);
});

test('a text that happens to hold a commented word which one has deleted has no comment', async () => {
  const a = openShared([p('one two three')], [comments()]);
  await started();
  comment(a, 'a', 5, 8);
  // This deletes 'tw' out of the commented 'two'. The pasted 'network' holds the same two letters
  // in a row, and finding them there must not be enough to bring the comment over.
  a.view.dispatch(asUndoStep(a.view.state.tr.delete(5, 7)));
  a.view.dispatch(asUndoStep(asPaste(a.view.state.tr.insert(0, p('network')))));
  expect(commented(a)).toBe('network:');
});
