/*
 * Checks undo and redo in notes that one or two clients edit. Tests open clients with openShared
 * or inEitherOrder, dispatch ProseMirror transactions to their views, and call synchronize where
 * one client is to hear the other. Undo and redo go through the undo manager that historyOf
 * fetches from a client's plugin state, so each client takes back its own steps. Results are
 * compared as whole contents, or as text with a slash between lines where only wording or marks
 * matter. Positions in the cases are counted by hand from the starting note, so changing a
 * starting text means recounting them.
 */
import fc from 'fast-check';
import type { Node, Slice } from 'prosemirror-model';
import { TextSelection, type Transaction } from 'prosemirror-state';
import { afterEach, expect, test } from 'vitest';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { asAnswer, asPaste } from '../../../base/editor/sharedMetas';
import { block, p, schema } from '../../../base/testing/noteView';
import {
  type Client,
  closeAll,
  contentOf,
  inEitherOrder,
  openShared,
  overwrite,
  started,
  synchronize,
} from '../../testing/testClients';

afterEach(closeAll);

const bold = schema.marks.bold.create();
const boldText = (text: string) => schema.text(text, [bold]);

const note = () => [
  p('one two three'),
  p('four five six'),
  block('ul', block('li', p('seven')), block('li', p('eight nine'))),
  p('ten'),
];

/**
 * The names are also parsed below: a name starting with "type" inserts text, and one with
 * "delete", "cut", "drag" or "over" in it works on a range instead of a caret. A new kind has to
 * fit both checks.
 */
const kinds = ['type', 'type over', 'delete', 'cut', 'paste', 'drag', 'Enter', 'heading'] as const;
/**
 * The numbers are raw shares that become positions once the note of that moment is known, since
 * its length changes from step to step. The goal is used by a drag alone.
 */
const step = fc.record({
  kind: fc.constantFrom(...kinds),
  from: fc.nat(99),
  to: fc.nat(99),
  goal: fc.nat(99),
});

/** Places in texts, by which one selects. */
function placesIn({ doc }: Transaction): number[] {
  const places: number[] = [];
  doc.descendants((node, pos) => {
    // The end of the text counts as a place too, hence <=, so an empty line still offers one. A
    // line "ten" at position 0 gives 1, 2, 3 and 4.
    if (node.isTextblock) for (let at = 0; at <= node.content.size; at++) places.push(pos + 1 + at);
  });
  return places;
}

/**
 * The assertion holds for clients whose view runs the undo plugin; without its state this throws.
 */
const historyOf = ({ view }: Client) => pluginKeys.yUndo.getState(view.state)!.undoManager;

/** Takes each step back, and does it again: each time the note is what had been seen then. */
function undoAndRedo(client: Client, seen: readonly unknown[]): void {
  // The last entry is what the note shows now, so it is left out. With three entries s0, s1, s2,
  // the undos must show s1, then s0, and the redos s1, then s2. A single entry leads to no undo at
  // all.
  for (const expected of seen.slice(0, -1).reverse()) {
    historyOf(client).undo();
    expect(contentOf(client)).toEqual(expected);
  }
  // Ends at the newest state again, so callers can run this twice or go on comparing with the last
  // entry.
  for (const expected of seen.slice(1)) {
    historyOf(client).redo();
    expect(contentOf(client)).toEqual(expected);
  }
}

// Random steps on one client, with a second that listens only before the steps, after them, and
// after all has been undone and redone.
test('who writes alone in a shared note undoes each step, and redoes it', () =>
  fc.assert(
    fc.asyncProperty(fc.array(step, { minLength: 1, maxLength: 7 }), async steps => {
      const [a, b] = [openShared(note()), openShared()];
      await started();
      synchronize(a, b);
      const seen = [contentOf(a)];
      // Lives across steps, so a paste can bring in what a much earlier cut took.
      let clipboard: Slice | undefined;
      for (const [index, { kind, from, to, goal }] of steps.entries()) {
        const { tr } = a.view.state;
        // Reads the transaction's doc at each call, not once: for a drag, the goal is thus looked
        // up after the dragged text has gone, and fits the shorter note.
        const at = (share: number) => {
          const places = placesIn(tr);
          // The remainder keeps each share within the list. The untouched note has 49 places, so a
          // share of 60 picks index 11, which is position 12.
          return places[share % places.length];
        };
        // The comparison by number matters, as sort would otherwise compare as strings and put 10
        // before 9.
        const [start, end] = [at(from), at(to)].sort((one, other) => one - other);
        tr.setSelection(TextSelection.create(tr.doc, start, /delete|cut|drag|over/.test(kind) ? end : start));
        // Taken before anything is deleted, because both the clipboard and the drag need the
        // content afterwards.
        const selected = tr.selection.content();
        if (kind === 'cut') clipboard = selected;
        // The step's index is the text, so that typing at different steps leaves different traces.
        // It replaces the selection, which is a bare caret for "type". A paste before any cut ends
        // up in the last branch, with a caret as its selection.
        if (kind.startsWith('type')) tr.insertText(`${index}`);
        else if (kind === 'Enter') tr.split(start);
        else if (kind === 'heading') tr.setBlockType(start, start, schema.nodes.h);
        else if (kind === 'paste' && clipboard) asPaste(tr.replaceSelection(clipboard));
        else tr.deleteSelection();
        // The second half of a drag: the last branch above has already deleted the selection.
        if (kind === 'drag')
          tr.setSelection(TextSelection.create(tr.doc, at(goal))).replaceSelection(selected);
        const { length } = historyOf(a).undoStack;
        a.view.dispatch(asUndoStep(tr));
        // A step need not change anything, and then adds nothing to the stack. Recording only on
        // growth keeps one entry per undo item, plus the start, which is what undoAndRedo relies
        // on.
        if (historyOf(a).undoStack.length > length) seen.push(contentOf(a));
      }
      synchronize(a, b);
      // Also catches a change that reached the note without an undo item, since the last entry
      // would then be out of date.
      expect(contentOf(b)).toEqual(seen.at(-1));
      undoAndRedo(a, seen);
      synchronize(a, b);
      expect(contentOf(b)).toEqual(seen.at(-1));
      // The hook after each test comes too late here, as every run of the property opens two more
      // clients within the same test.
      closeAll();
    }),
    { numRuns: 60 },
  ));

// Positions follow from the line below, where "two" is 5 to 8 and the bold "four" 15 to 19. Later
// changes count in the note that earlier ones left: after a split at 18 the "r" stands two further
// on, at 20 to 21, as the line break takes two positions.
test.each<[string, ((tr: Transaction) => Transaction)[]]>([
  ['typed at the end of a word made bold', [tr => tr.addMark(5, 8, bold), tr => tr.insertText('x', 8)]],
  ['typed in a word made bold', [tr => tr.addMark(5, 8, bold), tr => tr.insertText('x', 6)]],
  [
    'written a bold word anew',
    [tr => tr.addMark(5, 8, bold), tr => tr.replaceWith(3, 8, [schema.text('E '), boldText('TWO')])],
  ],
  ['put the end of a bold word into a plain line', [tr => tr.split(18).removeMark(20, 21, bold)]],
  [
    'deleted from a line’s bold end to the bold start of the next',
    [tr => tr.addMark(3, 6, bold).split(4), tr => tr.delete(2, 7)],
  ],
  [
    'dragged a bold letter between plain ones, after Enter',
    [tr => tr.split(8), tr => tr.delete(19, 20).insert(12, boldText('r'))],
  ],
  ['put a plain letter before the same bold one', [tr => tr.insertText('f', 15).removeMark(15, 16)]],
])('who has %s finds each letter formatted as it was by undo and redo', async (_, changes) => {
  const a = openShared([p('one two three ', boldText('four'))]);
  await started();
  const seen = [contentOf(a)];
  for (const change of changes) {
    a.view.dispatch(asUndoStep(change(a.view.state.tr)));
    seen.push(contentOf(a));
  }
  // The second round undoes what redo has put back, which has to work as well as undoing the first
  // writing.
  for (let round = 0; round < 2; round++) undoAndRedo(a, seen);
});

/** None takes back the last one. */
type Change = ((tr: Transaction) => Transaction) | undefined;

// The first change is the one page 0 takes back at the end; the others are made by page 1 in
// between. In the second case page 0 splits "one two six" before "six" and page 1 before "two".
// Taking back the first split rejoins "two " and "six" but leaves the other break: "one /two six".
test.each<[string, Node, Change[], string]>([
  [
    'deleted across the end of a line, though another has parted that line and joined it again',
    p('one two'),
    [tr => tr.delete(5, 15), tr => tr.split(5), undefined],
    'one two/three four',
  ],
  [
    'put into a new line, though another has put the words before it there',
    p('one two six'),
    [tr => tr.split(9), tr => tr.split(5)],
    'one /two six/three four',
  ],
  [
    'put into a new line, though another has made a heading of the old one',
    p('one two six'),
    [tr => tr.split(9), tr => tr.setBlockType(1, 1, schema.nodes.h)],
    'one two six/three four',
  ],
  [
    'deleted, part of it bold, though another has put the letter before it into a new line',
    p(boldText('one'), ' two'),
    [tr => tr.delete(3, 8), tr => tr.split(2)],
    'o/ne two/three four',
  ],
])('who takes that back has in its place what was %s', async (_, first, [own, ...others], expected) => {
  const pages = [openShared([first, p('three four')]), openShared()];
  // Synchronizes after every change, so that the positions of the next one count in a note both
  // pages have.
  const change = (client: Client, make?: Change) => {
    const { view } = client;
    if (make) view.dispatch(asUndoStep(make(view.state.tr)));
    else historyOf(client).undo();
    synchronize(...pages);
  };
  await started();
  synchronize(...pages);
  change(pages[0], own);
  for (const make of others) change(pages[1], make);
  change(pages[0]);
  for (const { view } of pages)
    expect(view.state.doc.textBetween(0, view.state.doc.content.size, '/')).toBe(expected);
});

type Make = NonNullable<Change>;
/**
 * The doc's content ends with the closing token of the last line, so its last letter lies between
 * size - 2 and size - 1. For "onexyz" the size is 8 and the "z" is 6 to 7. The last block must be
 * a line of text that isn't empty.
 */
const deleteLastLetter: Make = tr => tr.delete(tr.doc.content.size - 2, tr.doc.content.size - 1);
const makeHeading: Make = tr =>
  tr.setBlockType(tr.doc.content.size - 1, tr.doc.content.size - 1, schema.nodes.h);

// In the first case A writes "onexyz", B splits it into "onex" and "yz", and A deletes the "z".
// Undo must remove "x" and "y" without bringing back "z", and leave B's break: "one/". In the last
// case the whole block is taken out again, so undo and redo both show "one".
test.each<[string, write: Make, change: Make, takeOut: Make, string]>([
  ['parts its line', tr => tr.insertText('xyz', 4), tr => tr.split(5), deleteLastLetter, 'one/'],
  ['makes a heading of its line', tr => tr.insertText('xyz', 4), makeHeading, deleteLastLetter, 'one'],
  [
    'makes a heading of it',
    tr => tr.insert(5, p('xyz')),
    makeHeading,
    tr => tr.delete(5, tr.doc.content.size),
    'one',
  ],
])(
  'what a step has written and taken out again stays out when that is undone, though another %s between',
  async (_, write, change, takeOut, expected) => {
    for await (const pages of inEitherOrder(p('one'))) {
      const [a, b] = pages;
      const read = () => a.view.state.doc.textBetween(0, a.view.state.doc.content.size, '/');
      a.view.dispatch(asUndoStep(write(a.view.state.tr)));
      // Fetched right after the write, while that is the newest step, and handed back below as
      // metadata so that the later deletion joins it. As a step of its own, the deletion would
      // take an undo for itself, and that would bring the letters back.
      const step = historyOf(a).longStep();
      synchronize(...pages);
      b.view.dispatch(change(b.view.state.tr));
      synchronize(...pages);
      a.view.dispatch(takeOut(a.view.state.tr).setMeta(pluginKeys.yUndo, { step }));
      const written = read();
      for (let round = 0; round < 2; round++) {
        historyOf(a).undo();
        expect(read()).toBe(expected);
        historyOf(a).redo();
        expect(read()).toBe(written);
      }
    }
  },
);

// Undo order here is not the order of the last changes: the answer grows after "me" was typed, yet
// "me" must go first and alone.
test('a word typed right behind an answer that grows is undone alone', async () => {
  const a = openShared([p('one'), p('!')]);
  await started();
  const { view } = a;
  const read = () => view.state.doc.firstChild!.textContent;
  view.dispatch(asUndoStep(view.state.tr.insertText('gh', 1, 4)));
  const step = historyOf(a).longStep();
  // Adds a change to the answer's step, although another step has begun since.
  const grow = (tr: Transaction) => view.dispatch(tr.setMeta(pluginKeys.yUndo, { step }));
  view.dispatch(asUndoStep(view.state.tr.insertText('me', 3)));
  grow(view.state.tr.insertText(' *', 3));
  // Puts the caret into the second line, away from where the answer grows next.
  view.dispatch(view.state.tr.setSelection(TextSelection.atEnd(view.state.doc)));
  // Replaces the star, which stands at 4 to 5 in "gh *me", with a bold and a plain piece.
  grow(view.state.tr.replaceWith(4, 5, [boldText('ij'), schema.text(' kl')]));
  expect(read()).toBe('gh ij klme');
  historyOf(a).undo();
  expect(read()).toBe('gh ij kl');
  historyOf(a).undo();
  expect(read()).toBe('one');
});

// Each change names the page that makes it, and page 0 undoes once at the end. In the second case
// the joined line is "abcdefghijk"; page 1 makes "abcd" bold, then page 0 everything up to "i".
// The undo makes "e", "f" and "i" plain, but "abcd" stays bold because page 1 wants it so, and
// "gh" because it was bold from the start.
test.each<[string, [who: 0 | 1, change: Change][], string]>([
  [
    'made a letter bold, then its line',
    [
      [0, tr => tr.addMark(2, 3, bold)],
      [0, tr => tr.addMark(1, 7, bold)],
    ],
    'a*bcd*ef/*gh*ijk',
  ],
  [
    'made more letters bold than another had',
    [
      [1, tr => tr.join(8)],
      [1, tr => tr.addMark(1, 5, bold)],
      [0, tr => tr.addMark(1, 10, bold)],
    ],
    '*abcd*ef*gh*ijk',
  ],
  [
    'made words bold before another made a letter plain there',
    [
      [0, tr => tr.addMark(6, 14, bold)],
      [1, tr => tr.removeMark(9, 10, bold)],
    ],
    'ab*cd*ef/g*h*ijk',
  ],
  [
    'made letters bold before another joined their line to the one above',
    [
      [0, tr => tr.addMark(12, 14, bold)],
      [1, tr => tr.join(8)],
    ],
    'ab*cd*ef*gh*ijk',
  ],
  [
    'joined two lines before another made letters bold there',
    [
      [0, tr => tr.join(8)],
      [1, tr => tr.addMark(9, 12, bold)],
    ],
    'ab*cd*ef/*ghijk*',
  ],
  [
    'joined two lines before another made them plain',
    [
      [0, tr => tr.join(8)],
      [1, tr => tr.removeMark(1, 12, bold)],
    ],
    'abcdef/ghijk',
  ],
  [
    'parted a line before another made letters plain there',
    [
      [0, tr => tr.split(4)],
      [1, tr => tr.removeMark(3, 7, bold)],
    ],
    'abcdef/*gh*ijk',
  ],
  [
    'made letters bold before another made them plain, and typed there',
    [
      [0, tr => tr.addMark(1, 5, bold)],
      [1, tr => tr.removeMark(1, 5, bold)],
      [1, tr => tr.insertText('x', 4)],
    ],
    'abcxdef/*gh*ijk',
  ],
  [
    'made letters plain before another typed there, and made a heading of the line',
    [
      [0, tr => tr.removeMark(3, 5, bold)],
      [1, tr => tr.insertText('x', 4)],
      [1, tr => tr.setBlockType(1, 1, schema.nodes.h)],
    ],
    'ab*cxd*ef/*gh*ijk',
  ],
  [
    'typed over a letter before another made those beside it bold and took that back',
    [
      [0, tr => tr.insertText('I', 11, 12)],
      [1, tr => tr.addMark(11, 14, schema.marks.italic.create())],
      [1, undefined],
    ],
    'ab*cd*ef/*gh*ijk',
  ],
  [
    'deleted letters before another took back to have made those beside them plain',
    [
      [1, tr => tr.removeMark(3, 5, bold)],
      [0, tr => tr.setBlockType(1, 1, schema.nodes.h)],
      [0, tr => tr.delete(5, 7)],
      [1, undefined],
    ],
    'ab*cd*ef/*gh*ijk',
  ],
  [
    'deleted a letter before another made one italic, and that was extended and taken back',
    [
      [0, tr => tr.delete(13, 14)],
      [1, tr => tr.addMark(11, 12, schema.marks.italic.create())],
      [0, tr => tr.addMark(12, 13, schema.marks.italic.create())],
      [0, undefined],
    ],
    'ab*cd*ef/*gh**i*jk',
  ],
  [
    'deleted a letter before another made one italic, right behind a deleted one, and took that back',
    [
      [1, tr => tr.insertText('x', 2)],
      [1, tr => tr.delete(2, 3)],
      [0, tr => tr.delete(6, 7)],
      [1, tr => tr.addMark(2, 3, schema.marks.italic.create())],
      [1, undefined],
    ],
    'ab*cd*ef/*gh*ijk',
  ],
  [
    'made a word plain before another typed in front of it',
    [
      [0, tr => tr.removeMark(3, 5, bold)],
      [1, tr => tr.insertText('x', 3)],
    ],
    'abx*cd*ef/*gh*ijk',
  ],
  [
    'made a line’s first word plain before another typed in front of it',
    [
      [0, tr => tr.removeMark(9, 11, bold)],
      [1, tr => tr.insertText('x', 9)],
    ],
    'ab*cd*ef/x*gh*ijk',
  ],
  [
    'deleted a letter before another took back to have made its line italic',
    [
      [1, tr => tr.addMark(1, 7, schema.marks.italic.create())],
      [0, tr => tr.delete(2, 3)],
      [1, undefined],
    ],
    'ab*cd*ef/*gh*ijk',
  ],
  [
    'deleted the rest of a line before another took back to have deleted its end',
    [
      [1, tr => tr.delete(11, 14)],
      [0, tr => tr.delete(5, 11)],
      [1, undefined],
    ],
    'ab*cd*ef/*gh*ijk',
  ],
  [
    'deleted letters before another took back to have joined their line to the one above',
    [
      [1, tr => tr.delete(5, 11)],
      [0, tr => tr.delete(6, 8)],
      [1, undefined],
    ],
    'ab*cd*ef/*gh*ijk',
  ],
])(
  'who takes back to have %s finds each letter as it was, or as others want it',
  async (_, changes, expected) => {
    // The first line's letters stand at 1 to 7, the second's at 9 to 14, and the break between
    // them is at 8, where the cases join.
    for await (const pages of inEitherOrder(p('ab', boldText('cd'), 'ef'), p(boldText('gh'), 'ijk'))) {
      // Puts stars round each text that has marks, whichever they are. Neighbours with different
      // marks are separate texts, so a bold "gh" before an italic "i" reads "*gh**i*".
      const read = ({ view: { state } }: Client) =>
        state.doc.children
          .map(line => line.children.map(({ text, marks }) => (marks.length ? `*${text}*` : text)).join(''))
          .join('/');
      for (const [who, change] of changes) {
        const { view } = pages[who];
        if (change) view.dispatch(asUndoStep(change(view.state.tr)));
        else historyOf(pages[who]).undo();
        synchronize(...pages);
      }
      // Takes back the latest step of page 0 still in its history. Where the list has already
      // undone one, this reaches the step before it.
      historyOf(pages[0]).undo();
      // What one page puts right, the other must agree with.
      for (let round = 0; round < 3; round++) {
        synchronize(...pages);
        expect(pages.map(read)).toEqual([expected, expected]);
      }
    }
  },
);

// Each range starts in "ab cd", whose letters stand at 1 to 6, and ends in the line below, whose
// text starts at 8. So 4 to 10 takes "cd", the line break and "ef", while 6 to 8 takes the break
// alone. What B writes over lies behind each of these ranges.
test.each<[string, number, number, string]>([
  ['deleted from within the line above', 4, 10, ''],
  ['typed over that', 4, 10, 'X'],
  ['deleted from the start of the line above', 1, 10, ''],
  ['deleted from its end', 6, 10, ''],
  ['typed over the line break', 6, 8, 'X'],
])(
  'what another writes in a line stays there, and what they wrote it over comes back there, when A takes back to have %s',
  async (_, from, to, typed) => {
    const [above, below] = ['ab cd', 'ef gh ij AB CD EF'];
    const undo = (client: Client) => historyOf(client).undo();
    const read = ({ view: { state } }: Client) => state.doc.textBetween(0, state.doc.content.size, '/');
    // When not heard, B writes in a note that still has both lines, and the two changes meet only
    // at the next synchronize.
    for (const isHeard of [true, false])
      for (const [before, old] of [
        ['AB ', 'CD'],
        ['AB ', 'CD EF'],
        ['CD ', ''],
        ['CD EF', ''],
        ['g', ''],
      ])
        for await (const [a, b] of inEitherOrder(p(above), p(below))) {
          // Both ways of changing the text below work on the selection, so it has to be in the
          // state before the transaction is made.
          a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(a.view.state.doc, from, to)));
          const { tr } = a.view.state;
          a.view.dispatch(asUndoStep(typed ? tr.insertText(typed) : tr.deleteSelection()));
          if (isHeard) synchronize(a, b);
          // Looked up in B's own note, since the position depends on whether A's deletion has
          // arrived there.
          let at = 0;
          b.view.state.doc.descendants(({ text }, pos) => {
            if (text?.includes(before)) at = pos + text.indexOf(before) + before.length;
          });
          overwrite(b, '0', at, at + old.length);
          // A takes back the deletion first: both lines return, with B's "0" in place of what it
          // was written over. Then B undoes that, and the note must be as at the start. With "AB "
          // and "CD", the line first ends in "AB 0 EF", then in "AB CD EF".
          for (const [client, line] of [
            [a, below.replace(before + old, `${before}0`)],
            [b, below],
          ] as const) {
            synchronize(a, b);
            undo(client);
            synchronize(a, b);
            expect([read(a), read(b)]).toEqual(Array(2).fill(`${above}/${line}`));
          }
        }
  },
);

/** Writes one text in place of another, wherever that stands. */
function exchange(tr: Transaction, old: string, text: string): Transaction {
  // The walk runs over the doc as it was at the call, while each insertion changes the
  // transaction. Positions therefore hold as long as the old text is found in one text node, and
  // it has to lie wholly within that node.
  tr.doc.descendants((node, pos) => {
    const at = node.text?.indexOf(old) ?? -1;
    if (at >= 0) tr.insertText(text, pos + at, pos + at + old.length);
  });
  return tr;
}

// The last value is text the answer puts on top, written with the slash that reading adds behind a
// line; the slash is cut off when the line is made.
test.each([
  ['lines', (...lines: Node[]) => lines, ''],
  ['items', (...lines: Node[]) => [block('ul', ...lines.map(line => block('li', line)))], ''],
  ['lines below one that it adds', (...lines: Node[]) => lines, 'Dear all,/'],
])(
  'what another writes in %s that an answer rewrites stays there, also when that is taken back',
  async (_, blocksOf, added) => {
    const read = ({ view: { state } }: Client) => state.doc.textBetween(0, state.doc.content.size, '/');
    for (const isHeard of [true, false])
      for await (const [a, b] of inEitherOrder(...blocksOf(p('we has met on monday'), p('it are new')))) {
        const { tr } = a.view.state;
        // The inner call shortens the first line from 20 letters to 17; the outer one walks the
        // doc that results, so its position is right.
        exchange(exchange(tr, 'we has met on monday', 'We met on Monday.'), 'it are new', 'It is new.');
        if (added) tr.insert(0, p(added.slice(0, -1)));
        a.view.dispatch(asAnswer(asUndoStep(tr)));
        if (isHeard) synchronize(a, b);
        b.view.dispatch(exchange(b.view.state.tr, 'met', 'met both'));
        // The first expectation holds after the answer, the second after its undo. B's "both" has
        // to be in either, though the words around it differ.
        for (const expected of [
          `${added}We met both on Monday./It is new.`,
          'we has met both on monday/it are new',
        ]) {
          // A second round carries over whatever a page changes on hearing the first.
          for (let round = 0; round < 2; round++) synchronize(a, b);
          expect([a, b].map(read)).toEqual([expected, expected]);
          historyOf(a).undo();
        }
      }
  },
);

test.each([
  ['lines less', [p('we has met')], ['Who', 'What']],
  ['a column more', [], ['Who', 'What', 'When']],
])(
  'a table with a head, that an answer with %s has made of another, comes back as it was',
  async (_, above, head) => {
    // The given cell type is for the first row alone; later rows have plain cells. The old table
    // thus has no head, and the answer's has one.
    const table = (name: string, ...rows: string[][]) =>
      block(
        'table',
        ...rows.map((row, i) => block('tr', ...row.map(text => block(i ? 'td' : name, p(text))))),
      );
    const old = table('td', ['who', 'what'], ['Ann', 'sends the offer']);
    // The row is cut to the width of the head, so "now" is there only when the answer has a third
    // column.
    const answer = table('th', head, ['Ann', 'Sends the offer', 'now'].slice(0, head.length));
    for await (const [a, b] of inEitherOrder(...above, old, p('end'))) {
      const seen = [contentOf(a)];
      const { tr } = a.view.state;
      a.view.dispatch(asAnswer(asUndoStep(tr.replaceWith(0, tr.doc.content.size, [answer, p('end')]))));
      // The content after the answer is read before the call starts undoing. The redo at the end
      // leaves the answer in place, and that is what B gets to compare.
      undoAndRedo(a, [...seen, contentOf(a)]);
      synchronize(a, b);
      expect(contentOf(b)).toEqual(contentOf(a));
    }
  },
);

// A rewrites the whole line in another case, undoes and redoes, while B types at a caret within or
// right behind a word. Comparing in lower case leaves just what must not change: B's letters,
// their places and B's caret.
test('who writes in a word goes on there, however another changes the case of its line, and takes that back', () =>
  fc.assert(
    fc.asyncProperty(
      fc.constantFrom(3, 6, 12, 18),
      fc.array(fc.constantFrom('write', 'toUpperCase', 'toLowerCase', 'undo', 'redo', 'hear'), {
        minLength: 3,
        maxLength: 6,
      }),
      async (caret, steps) => {
        for await (const [a, b] of inEitherOrder(p('hello world of tea'))) {
          const read = ({ view: { state } }: Client) => state.doc.textContent.toLowerCase();
          // A model of what B must show. The caret counts from 1, as the line's opening token
          // takes position 0, so it stands at string index at - 1. Writing "0x" at 6 gives
          // "hello0x world of tea" and moves the caret to 8.
          let [written, at] = [read(a), caret];
          b.view.dispatch(b.view.state.tr.setSelection(TextSelection.create(b.view.state.doc, at)));
          for (const [index, step] of steps.entries()) {
            if (step === 'write') {
              b.view.dispatch(asUndoStep(b.view.state.tr.insertText(`${index}x`)));
              written = `${written.slice(0, at - 1)}${index}x${written.slice(at - 1)}`;
              at += `${index}x`.length;
            } else if (step === 'undo') historyOf(a).undo();
            else if (step === 'hear') synchronize(a, b);
            else if (step === 'redo') {
              // What is undone is seen before it is done again.
              synchronize(a, b);
              historyOf(a).redo();
            } else {
              const { tr, doc } = a.view.state;
              const end = doc.content.size - 1;
              // The step's name is the string method to call. The letters keep their number, so
              // the end still fits the new doc when the selection is set.
              tr.replaceWith(1, end, schema.text(doc.textContent[step]()));
              a.view.dispatch(asUndoStep(tr.setSelection(TextSelection.create(tr.doc, 1, end))));
            }
            // Checked after every step, heard or not: A's changes must move neither B's text nor
            // B's caret. An undo or redo with nothing to act on has to pass as well.
            expect([read(b), b.view.state.selection.from]).toEqual([written, at]);
          }
          synchronize(a, b);
          expect([read(a), read(b), b.view.state.selection.from]).toEqual([written, written, at]);
        }
      },
    ),
  ));
