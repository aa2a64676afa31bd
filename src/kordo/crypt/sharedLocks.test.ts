/*
 * Lets several clients edit one shared note while some of them lock or unlock a text in it, and
 * compares what each shows once they have met. Clients act before synchronize wherever neither is
 * to know what the other did. change, lock and unlock go through a client's own view and find the
 * word anew by its text; history then takes steps back or forth. Notes are compared as short
 * strings with '*' for a lock, so 'p(one * three)' shows both where the lock stands and that its
 * text isn't beside it.
 */
import { type Node, Slice } from 'prosemirror-model';
import { NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { asUndoStep } from '../base/commands/undoSteps';
import { pluginKeys } from '../base/editor/pluginKeys';
import { asPaste } from '../base/editor/sharedMetas';
import { block, p, schema } from '../base/testing/noteView';
import {
  type Client,
  closeAll,
  inEitherOrder,
  openShared,
  started,
  synchronize,
} from '../collab/testing/testClients';
import { lockSelection, restoreText, unlockSelection } from './lockedText';

// Readable, and ready at once.
vi.mock('./cipher/textCipher', () => ({
  // Neither function looks at the pass phrase, so a wrong one can't be tried with them, and equal
  // markup gives equal ciphertext. btoa throws on characters above code 255, which keeps the texts
  // of these tests to Latin-1.
  encryptText: async (_: string, markup: string) => btoa(markup),
  decryptText: async (_: string, text: string) => atob(text),
}));

// A failed expectation skips the closeAll at the end of a loop round; this one still runs.
afterEach(closeAll);

/**
 * Gets the transaction with its caret before the word, and the word's position as from. What it
 * returns is ignored, so a row can be a single chained call.
 */
type Change = (tr: Transaction, from: number) => unknown;

/**
 * Text stands for itself, a lock has no text and becomes '*', and other nodes are written as their
 * name around their children. Attributes and marks are left out, so a wrong hint, ciphertext or
 * comment goes unnoticed here.
 */
const write = (node: Node): string => {
  if (node.isText || node.type.name === 'crypt') return node.text ?? '*';
  return `${node.type.name}(${node.children.map(write).join('')})`;
};
const read = ({ view }: Client): string => view.state.doc.children.map(write).join(' ');

function find({ view }: Client, text: string): number {
  let found = -1;
  view.state.doc.descendants((node, pos) => {
    const at = node.isTextblock ? node.textBetween(0, node.content.size, '', '*').indexOf(text) : -1;
    if (at >= 0 && found < 0) found = pos + 1 + at;
  });
  return found;
}

/** With the caret right before the word that is locked. */
function change(client: Client, make: Change): void {
  // The word must still be in the clear for this client: a locked one gives -1, and creating the
  // selection throws.
  const from = find(client, 'two');
  const { view } = client;
  // The caret is set in a transaction of its own, so that the one handed to make already has its
  // selection in the word's line, where line looks for it.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from)));
  const { tr } = view.state;
  make(tr, from);
  view.dispatch(asUndoStep(tr));
}

/**
 * The text must lie within one textblock with no lock before its end inside the match, as its
 * length is taken for its number of positions. The result is checked at once, because
 * lockSelection gives false when the selection has changed meanwhile, and the test would go on
 * with the word in the clear.
 */
async function lock(client: Client, text = 'two'): Promise<void> {
  const { view } = client;
  const from = find(client, text);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, from + text.length)));
  expect(await lockSelection(view, 'pass', '')).toBe(true);
}

/**
 * Takes the first lock in the note, also when two stand side by side. restoreText puts the text
 * back into the note for good, where showText would be the other choice.
 */
async function unlock(client: Client): Promise<void> {
  const { view } = client;
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, find(client, '*'))));
  expect(await unlockSelection(view, 'pass', restoreText)).toBe(true);
}

const history = ({ view }: Client) => pluginKeys.yUndo.getState(view.state)!.undoManager;
/**
 * Many positions below rest on these lengths: the first line spans 0 to 6, the second 6 to 21 and
 * the third 21 to 26. Once 'two' is locked, the second ends at 19, since a lock takes one position
 * instead of three.
 */
const note = () => [p('zero'), p('one two three'), p('end')];
/**
 * The range of the outermost block around the selection, [6, 21] for the second line of note. It
 * reads the selection of the transaction as it is then, so it still fits after earlier steps as
 * long as the selection is mapped into the same line.
 */
const line = (tr: Transaction) => [tr.selection.$from.before(1), tr.selection.$from.after(1)] as const;

/**
 * The text is read before the line is replaced. It mustn't be empty, as schema.text throws on an
 * empty string.
 */
const toCode: Change = tr => {
  const { textContent } = tr.selection.$from.parent;
  tr.replaceWith(...line(tr), schema.nodes.codeblock.create(null, schema.text(textContent)));
};

describe('what A locks is not in the clear again when B, not knowing of it,', () => {
  // Each row has what B does, and what both must show after it has met A's lock. Dragging within
  // the line deletes 11 to 14 and inserts at 7, so B has 'twoone  three' by then; the moved copy
  // has to go and the lock stands where the word was, 'one * three'.
  test.each<[string, Change, string]>([
    ['deletes the line', tr => tr.delete(...line(tr)), 'p(zero) p(*) p(end)'],
    ['deletes the word', (tr, from) => tr.delete(from, from + 3), 'p(zero) p(one * three) p(end)'],
    [
      'writes over it',
      (tr, from) => tr.insertText('new', from, from + 3),
      'p(zero) p(one new* three) p(end)',
    ],
    [
      'makes the line a heading',
      tr => tr.setNodeMarkup(line(tr)[0], schema.nodes.h),
      'p(zero) h(one * three) p(end)',
    ],
    [
      'makes it a list',
      tr => tr.replaceWith(...line(tr), block('ul', block('li', tr.selection.$from.parent))),
      'p(zero) ul(li(p(one * three))) p(end)',
    ],
    // Code can hold nothing locked, and would lose it.
    ['makes it code', toCode, 'p(zero) codeblock(one  three) p(*) p(end)'],
    ['parts it before the word', (tr, from) => tr.split(from), 'p(zero) p(one ) p(* three) p(end)'],
    ['joins it to the one above', tr => tr.join(line(tr)[0]), 'p(zeroone * three) p(end)'],
    [
      'drags the word within the line',
      (tr, from) => tr.delete(from, from + 3).insert(from - 4, schema.text('two')),
      'p(zero) p(one * three) p(end)',
    ],
    [
      'drags it',
      tr => tr.insert(tr.doc.content.size, tr.selection.$from.parent).delete(...line(tr)),
      'p(zero) p(end) p(one * three)',
    ],
  ])('%s', async (_, edit, met) => {
    const locked = 'p(zero) p(one * three) p(end)';
    for await (const [a, b] of inEitherOrder(...note())) {
      // B edits and A locks before they synchronize, so each acts on the untouched note.
      change(b, edit);
      await lock(a);
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual([met, met]);
      // For the heading, B's undo gives 'p(one * three)', its redo 'h(one * three)': what B takes
      // back brings its line again, but not the word as B once knew it. B ends on an undo, so that
      // A's undo then meets a note without B's edit and gives the first text.
      for (const [client, step, expected] of [
        [b, 'undo', locked],
        [b, 'redo', met],
        [b, 'undo', locked],
        // Only who has locked it takes that back.
        [a, 'undo', 'p(zero) p(one two three) p(end)'],
        [a, 'redo', locked],
      ] as const) {
        history(client)[step]();
        synchronize(a, b);
        // The step is put into both arrays only so that a failure tells which one it was.
        expect([step, read(a), read(b)]).toEqual([step, expected, expected]);
      }
    }
    // Here B has undone its edit before it hears of the lock, and so has put the word back in the
    // clear by itself. A and B don't synchronize with each other: C gets the lock from A, then
    // meets B, and both must end with the locked line.
    for await (const [a, b] of inEitherOrder(...note())) {
      change(b, edit);
      history(b).undo();
      await lock(a);
      // A has left by the time that the others hear of it.
      const c = openShared([], [], 3);
      await started();
      synchronize(a, c);
      synchronize(b, c);
      expect([read(b), read(c)]).toEqual([locked, locked]);
    }
  });

  // The number picks an end of the line's range: 0 joins at 6, to 'zero', and 1 joins at 21, to
  // 'end'. As the whole line is locked, just '*' is left of it in the joined one, and B's undo
  // parts it again into a line that holds nothing but the lock.
  test.each([
    ['above', 0, 'p(zero*) p(end)'],
    ['below', 1, 'p(zero) p(*end)'],
  ])('joins the line, locked whole, to the one %s', async (_, end, met) => {
    for await (const [a, b] of inEitherOrder(...note())) {
      change(b, tr => tr.join(line(tr)[end]));
      await lock(a, 'one two three');
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual([met, met]);
      history(b).undo();
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual(Array(2).fill('p(zero) p(*) p(end)'));
    }
  });

  // B pastes the full text in either case, once before and once after it has heard that a word of
  // it is locked. The lock must move to the pasted line at the top, and the old line mustn't be
  // left behind.
  test.each(['before', 'after'])('cuts the line, and pastes it %s that is known', async when => {
    for await (const [a, b] of inEitherOrder(...note())) {
      change(b, tr => tr.delete(...line(tr)));
      const paste = () => b.view.dispatch(asPaste(b.view.state.tr.insert(0, p('one two three'))));
      if (when === 'before') paste();
      await lock(a);
      synchronize(a, b);
      if (when === 'after') paste();
      synchronize(a, b);
      const expected = 'p(one * three) p(zero) p(end)';
      expect([read(a), read(b)]).toEqual([expected, expected]);
    }
  });

  test.each(['before', 'after'])(
    'cuts the word, deletes something else, and pastes the word %s that is known',
    async when => {
      for await (const [a, b] of inEitherOrder(...note())) {
        change(b, (tr, from) => tr.delete(from, from + 3));
        const paste = () => {
          // Takes 'er' out of 'zero', which leaves 'zo', so that the word isn't the last thing
          // deleted when it is pasted at 1. The pasted 'two' must still be known as part of the
          // locked 'one two', and goes.
          b.view.dispatch(asUndoStep(b.view.state.tr.delete(2, 4)));
          b.view.dispatch(asUndoStep(asPaste(b.view.state.tr.insertText('two', 1))));
        };
        if (when === 'before') paste();
        await lock(a, 'one two');
        synchronize(a, b);
        if (when === 'after') paste();
        synchronize(a, b);
        expect([read(a), read(b)]).toEqual(Array(2).fill('p(zo) p(* three) p(end)'));
      }
    },
  );
});

test.each<[string, Change, string]>([
  ['heading', tr => tr.setNodeMarkup(line(tr)[0], schema.nodes.h), 'p(zero) h(one * three) p(end)'],
  [
    'list',
    tr => tr.replaceWith(...line(tr), block('ul', block('li', tr.selection.$from.parent))),
    'p(zero) ul(li(p(one * three))) p(end)',
  ],
])(
  'what one device has locked stays so though another has made its line a %s, and both share the note',
  async (_, edit, met) => {
    // Both orders of the numbers are tried, so the outcome can't hang on which device has the
    // lower one.
    for (const [first, second] of [
      [1, 2],
      [2, 1],
    ]) {
      const [locker, other] = [openShared(note()), openShared(note())];
      await started();
      await lock(locker);
      change(other, edit);
      // The two devices never synchronize. Just their finished content is handed on to new pages,
      // each along with the note as it was before either acted, so the lock and the heading or
      // list have to be brought together from these.
      const notes = [locker, other].map(({ view }) => view.state.doc.children);
      const pages = [openShared(notes[0], [], first, note()), openShared(notes[1], [], second, note())];
      await started();
      synchronize(...pages);
      expect(pages.map(read)).toEqual([met, met]);
      closeAll();
    }
  },
);

test.each([0, 1])(
  'what one device has locked and saved stays so though another shares the note as it was before',
  async first => {
    const locker = openShared(note());
    await started();
    await lock(locker);
    const saved = [locker.view.state.doc.children, note()];
    // Only Date is faked, so other timers go on as usual. The first page opens at 0 and the second
    // at 1 millisecond, which fixes the order of the two openings instead of leaving it to the
    // speed of the machine.
    vi.useFakeTimers({ toFake: ['Date'], now: 0 });
    // which is the version and i the place: with first at 1, the page opened first has the
    // untouched note and the second the locked one. The lock must win in both cases, whether it is
    // older or newer.
    const pages = [first, 1 - first].map((which, i) => {
      vi.setSystemTime(i);
      return openShared(saved[which], [], i + 1, saved[which]);
    });
    vi.useRealTimers();
    await started();
    synchronize(...pages);
    // Called on the page that was opened last; the second synchronize hands what it did to the
    // other page.
    pluginKeys.ySync.getState(pages[1].view.state)!.binding!.joinVersions();
    synchronize(...pages);
    const locked = 'p(zero) p(one * three) p(end)';
    expect(pages.map(read)).toEqual([locked, locked]);
  },
);

test('what one has cut, pasted and locked stays locked though another brings the line back that it came from', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    change(a, tr => tr.delete(...line(tr)));
    a.view.dispatch(asPaste(a.view.state.tr.insert(0, p('one two three'))));
    await lock(a);
    change(b, tr => tr.delete(...line(tr)));
    history(b).undo();
    synchronize(a, b);
    expect(read(a)).toBe(read(b));
    // What is left of the line that B brought back isn't laid down. The pattern asks for the
    // pasted line on top with the lock in it, and for no further lock; the next expectation rules
    // out the word in the clear.
    expect(read(a)).toMatch(/^p\(one \* three\) [^*]*$/);
    expect(read(a)).not.toContain('two');
  }
});

test('a text that two unlock for good stands once, and so it does when one of them takes it back', async () => {
  const clear = 'p(zero) p(one two three) p(end)';
  for await (const [a, b] of inEitherOrder(...note())) {
    await lock(a);
    synchronize(a, b);
    await unlock(a);
    await unlock(b);
    synchronize(a, b);
    expect([read(a), read(b)]).toEqual([clear, clear]);
    history(b).undo();
    synchronize(a, b);
    expect(read(a)).toBe(read(b));
    // After B's undo the note may be locked or clear, as either is a fair end when both had
    // unlocked it. What counts is that both show the same, with the word or its lock there once.
    expect([clear, clear.replace('two', '*')]).toContain(read(a));
  }
  // A takes the lock back while B unlocks it.
  for await (const [a, b] of inEitherOrder(...note())) {
    await lock(a);
    synchronize(a, b);
    history(a).undo();
    await unlock(b);
    synchronize(a, b);
    expect([read(a), read(b)]).toEqual([clear, clear]);
  }
});

test.each<[string, Change, string]>([
  ['makes its line a heading', tr => tr.setNodeMarkup(line(tr)[0], schema.nodes.h), 'h(one two three)'],
  [
    'makes its line a list',
    tr => tr.replaceWith(...line(tr), block('ul', block('li', tr.selection.$from.parent))),
    'ul(li(p(one two three)))',
  ],
  ['deletes its line', tr => tr.delete(...line(tr)), 'p(one)'],
])('a text that A locks and unlocks for good stays when B, not knowing of it, %s', async (_, edit, met) => {
  for await (const [a, b] of inEitherOrder(...note())) {
    await lock(a, 'one');
    await unlock(a);
    change(b, edit);
    // A second round passes on what a client has changed on hearing of the other's edit in the
    // first. For the deleted line just 'p(one)' is left: A had put that word back anew, while 'two
    // three' was B's to delete.
    for (let round = 0; round < 2; round++) synchronize(a, b);
    expect([read(a), read(b)]).toEqual(Array(2).fill(`p(zero) ${met} p(end)`));
  }
});

test('a text that two have locked is there again when both have taken that back', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    await lock(a);
    await lock(b);
    synchronize(a, b);
    const seen = [read(a)];
    for (const [client, step] of [
      [a, 'undo'],
      [b, 'undo'],
      [b, 'redo'],
      [b, 'undo'],
    ] as const) {
      history(client)[step]();
      synchronize(a, b);
      expect(read(b)).toBe(read(a));
      seen.push(read(a));
    }
    // Two locks on one word stand side by side at first. A's undo takes one away but no text comes
    // while B's is there; B's undo then gives 'two', its redo '*', and its last undo 'two' again.
    const words = ['**', '*', 'two', '*', 'two'];
    expect(seen).toEqual(words.map(word => `p(zero) p(one ${word} three) p(end)`));
  }
});

test('a text that A unlocks for good while B, not knowing of it, locks it is in that lock alone, until B takes it back', async () => {
  for (const numbers of [
    [1, 2, 3],
    [3, 2, 1],
    [2, 3, 1],
  ]) {
    const pages = numbers.map((number, i) => openShared(i ? [] : note(), [], number));
    const [a, b, c] = pages;
    await started();
    synchronize(...pages);
    await lock(c);
    // B is left out, so it still has the word in the clear when it locks it, after A has already
    // unlocked C's lock.
    synchronize(a, c);
    await unlock(a);
    await lock(b);
    for (const step of ['undo', 'redo', 'undo'] as const) {
      for (let round = 0; round < 2; round++) synchronize(...pages);
      // This is what stands before the step is taken: locked ahead of an undo, clear ahead of the
      // redo. The effect of the last undo isn't looked at.
      const word = step === 'undo' ? '*' : 'two';
      expect(pages.map(read)).toEqual(Array(3).fill(`p(zero) p(one ${word} three) p(end)`));
      history(b)[step]();
    }
    closeAll();
  }
});

test('of a text that two have locked, one lock stays when the other is unlocked for good', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    await lock(a);
    await lock(b);
    synchronize(a, b);
    await unlock(b);
    for (let round = 0; round < 2; round++) synchronize(a, b);
    expect(read(a)).toBe(read(b));
    // Sorted, '*' comes before 'two', so either order of the remaining lock and the unlocked word
    // in the note will do.
    expect(
      read(a)
        .match(/two|\*/g)
        ?.sort(),
    ).toEqual(['*', 'two']);
  }
});

test('a text that two have locked is there again when both take that back at once', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    await lock(a, 'one two');
    await lock(b);
    synchronize(a, b);
    // The locks overlap, 'one two' and 'two', and each client undoes its own before it hears of
    // the other's undo. Both could bring 'two' back, and one copy must remain.
    history(a).undo();
    history(b).undo();
    synchronize(a, b);
    synchronize(a, b);
    expect(read(a)).toBe(read(b));
    expect(read(a).match(/two|\*/g)).toEqual(['two']);
  }
});

test('who has locked a text takes back that, and what they did before', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    change(a, tr => tr.setNodeMarkup(line(tr)[0], schema.nodes.h));
    await lock(a);
    synchronize(a, b);
    const seen = [read(a)];
    for (const step of ['undo', 'undo', 'redo', 'redo'] as const) {
      history(a)[step]();
      synchronize(a, b);
      expect(read(b)).toBe(read(a));
      seen.push(read(a));
    }
    // The change to a heading and the lock are separate steps: the first undo brings the word, the
    // second the paragraph, and the redos go the same way back.
    const kinds = ['h(one *', 'h(one two', 'p(one two', 'h(one two', 'h(one *'];
    expect(seen).toEqual(kinds.map(start => `p(zero) ${start} three) p(end)`));
  }
});

test('a word that was cut, pasted and locked comes back when all three are undone', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    change(a, (tr, from) => tr.delete(from, from + 4));
    a.view.dispatch(asUndoStep(asPaste(a.view.state.tr.insertText('two ', 1))));
    await lock(a);
    synchronize(a, b);
    const seen = (['undo', 'undo', 'undo', 'redo', 'redo', 'redo'] as const).map(direction => {
      history(a)[direction]();
      synchronize(a, b);
      return read(b);
    });
    const [cut, pasted] = ['p(zero) p(one three) p(end)', 'p(two zero) p(one three) p(end)'];
    // The undos lead from the lock to the pasted word, the cut and the first text, the redos
    // forward again. The last entry is what B shows, compared with A's note, whose value the next
    // line fixes.
    expect(seen).toEqual([pasted, cut, 'p(zero) p(one two three) p(end)', cut, pasted, read(a)]);
    expect(read(a)).toBe('p(* zero) p(one three) p(end)');
  }
});

describe('what one has cut and pasted, and another locked there, stays locked when the first undoes and redoes', () => {
  // The number is where the cut goes: 1 is inside 'zero', which takes the letters of a word, and 0
  // is between blocks, which takes a whole line.
  test.each<[string, number, (tr: Transaction, from: number) => readonly [from: number, to: number]]>([
    ['a word', 1, (_, from) => [from, from + 3]],
    ['a line', 0, line],
  ])('%s', async (_, place, rangeOf) => {
    for (const isHeard of [true, false])
      for (const steps of [1, 2, 3])
        for await (const [a, b] of inEitherOrder(...note())) {
          let cut = Slice.empty;
          change(a, (tr, from) => {
            const range = rangeOf(tr, from);
            // Sliced before the deletion, while the range still fits the document.
            cut = tr.doc.slice(...range);
            tr.delete(...range);
          });
          a.view.dispatch(asUndoStep(asPaste(a.view.state.tr.replace(place, place, cut))));
          synchronize(a, b);
          await lock(b);
          if (isHeard) synchronize(a, b);
          for (const step of ['undo', 'redo', 'undo'] as const) {
            for (let i = 0; i < steps; i++) history(a)[step]();
            synchronize(a, b);
            expect(read(a)).toBe(read(b));
            expect(read(a).match(/two|\*/g), `${isHeard} ${steps} ${step}`).toEqual(['*']);
          }
          history(b).undo();
          synchronize(a, b);
          expect(read(a).match(/two|\*/g)).toEqual(['two']);
        }
  });
});

test('who pastes a cut word once more has it, though another has locked it where it was pasted first', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    change(a, (tr, from) => tr.delete(from, from + 3));
    // In the first round B locks the pasted word. In the second A pastes it again, and this copy
    // stays in the clear before the lock: a cut word is matched with its lock once, not for every
    // later paste.
    for (const met of ['p(*zero)', 'p(two*zero)']) {
      a.view.dispatch(asUndoStep(asPaste(a.view.state.tr.insertText('two', 1))));
      synchronize(a, b);
      if (met === 'p(*zero)') await lock(b);
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual(Array(2).fill(`${met} p(one  three) p(end)`));
    }
  }
});

test('a text that two have locked while another deleted its line is there again when all three have taken that back', async () => {
  // Each client is once the first, once the second and once the last to undo.
  for (const order of [
    [0, 1, 2],
    [1, 2, 0],
    [2, 0, 1],
  ]) {
    const pages = [openShared(note(), [], 1), openShared([], [], 2), openShared([], [], 3)];
    await started();
    synchronize(...pages);
    change(pages[0], tr => tr.delete(...line(tr)));
    await lock(pages[1]);
    await lock(pages[2]);
    synchronize(...pages);
    for (const which of order) {
      history(pages[which]).undo();
      synchronize(...pages);
    }
    expect(pages.map(client => read(client).match(/two|\*/g))).toEqual(Array(3).fill(['two']));
    closeAll();
  }
});

test('who takes back a lock has the text again, though another had deleted its line and brought it back', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    await lock(b);
    synchronize(a, b);
    const from = find(a, 'one');
    // From before the line at 6 to the end of its text at 18: 'one * three' is 11 positions long,
    // as the lock takes one.
    a.view.dispatch(asUndoStep(a.view.state.tr.delete(from - 1, from + 11)));
    synchronize(a, b);
    history(a).undo();
    synchronize(a, b);
    history(b).undo();
    synchronize(a, b);
    expect([read(a), read(b)]).toEqual(Array(2).fill('p(zero) p(one two three) p(end)'));
  }
});

test.each<[string, (tr: Transaction, from: number) => readonly [from: number, to: number], number]>([
  ['it', (_, from) => [from, from + 1], 1],
  ['its line', line, 0],
])(
  'who takes back a lock has the text once, though another has cut and pasted %s',
  async (_, rangeOf, place) => {
    for await (const [a, b] of inEitherOrder(...note())) {
      await lock(a);
      synchronize(a, b);
      const { tr, doc } = b.view.state;
      const from = find(b, '*');
      const range = rangeOf(tr.setSelection(TextSelection.create(doc, from)), from);
      const cut = doc.slice(...range);
      b.view.dispatch(asUndoStep(tr.delete(...range)));
      // A hears of the deletion before there is any paste, so it can't take the two for a single
      // move.
      synchronize(a, b);
      b.view.dispatch(asUndoStep(asPaste(b.view.state.tr.replace(place, place, cut))));
      for (const step of ['undo', 'redo', 'undo'] as const) {
        synchronize(a, b);
        // Checked before each step, so an undo is preceded by the lock and the redo by the word.
        // The last undo is checked after the loop.
        expect(read(a).match(/two|\*/g)).toEqual([step === 'undo' ? '*' : 'two']);
        history(a)[step]();
      }
      synchronize(a, b);
      expect([a, b].map(client => read(client).match(/two|\*/g))).toEqual([['two'], ['two']]);
    }
  },
);

test('a text that was locked comes back in its sentence, though another has cut and pasted that line', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    await lock(a);
    synchronize(a, b);
    const { doc, tr } = b.view.state;
    const [from, to] = [6, 6 + doc.child(1).nodeSize];
    b.view.dispatch(asUndoStep(tr.delete(from, to)));
    b.view.dispatch(asUndoStep(asPaste(b.view.state.tr.insert(0, doc.child(1)))));
    // The word expected after a step also chooses the step. The whole line is compared, so the
    // word must return between 'one' and 'three' in the pasted line, and not where the line used
    // to be.
    for (const word of ['two', '*', 'two']) {
      synchronize(a, b);
      history(a)[word === '*' ? 'redo' : 'undo']();
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual(Array(2).fill(`p(one ${word} three) p(zero) p(end)`));
    }
  }
});

test('a lock that was taken back takes no text away that a second moved, and a third knew as locked', async () => {
  for (const numbers of [
    [1, 2, 3],
    [3, 2, 1],
  ]) {
    const pages = numbers.map((number, i) => openShared(i ? [] : note(), [], number));
    const [a, b, c] = pages;
    await started();
    synchronize(...pages);
    await lock(b);
    synchronize(b, c);
    // A moves the word without knowing of the lock, which C has already heard of. B then takes the
    // lock back, so the word could return in its old place, stay in the new one, or be removed by
    // C's knowledge of the lock; it must stand once.
    change(a, (tr, from) => tr.delete(from, from + 3).insert(1, schema.text('two')));
    history(b).undo();
    for (let i = 0; i < 2; i++) synchronize(...pages);
    expect(pages.map(client => read(client).match(/two|\*/g))).toEqual(Array(3).fill(['two']));
    closeAll();
  }
});

// The tails differ in length and in whether a space parts them from the word, down to a single '.'
// right behind it.
describe.each([' three', ' ab', '.'])('behind a word that A locks, "%s"', tail => {
  const parted = () => [p(`one two${tail}`)];
  const undo = (client: Client, pages: Client[]) => {
    history(client).undo();
    synchronize(...pages);
    return pages.map(read);
  };

  test('stays in its place when B has unlocked that, and both take it back', async () => {
    for await (const [a, b] of inEitherOrder(...parted())) {
      await lock(a);
      synchronize(a, b);
      await unlock(b);
      synchronize(a, b);
      // A's undo of its lock changes nothing that is seen, as B has already put the text back. B's
      // undo then takes back the unlocking, and the lock returns in front of the tail.
      expect(undo(a, [a, b])).toEqual(Array(2).fill(`p(one two${tail})`));
      expect(undo(b, [a, b])).toEqual(Array(2).fill(`p(one *${tail})`));
    }
  });

  test('keeps what B types in it in its place when A takes that back', async () => {
    for await (const [a, b] of inEitherOrder(...parted())) {
      await lock(a);
      synchronize(a, b);
      // One position into the tail: ' three' becomes ' newthree' and '.' becomes '.new'. What was
      // typed has to keep that place when the word comes back before it.
      const at = find(b, tail) + 1;
      b.view.dispatch(b.view.state.tr.insertText('new', at));
      synchronize(a, b);
      const typed = `${tail[0]}new${tail.slice(1)}`;
      expect(undo(a, [a, b])).toEqual(Array(2).fill(`p(one two${typed})`));
    }
  });
});

test.each<[string, string, (b: Client) => unknown]>([
  ['locks a word', 'p(one * three)', b => lock(b)],
  ['presses Enter', 'p(one two) p( three)', b => change(b, (tr, from) => tr.split(from + 3))],
  [
    'drags a word away',
    'p(twozero) p(one  three)',
    b => change(b, (tr, from) => tr.delete(from, from + 3).insert(1, schema.text('two'))),
  ],
])('letters that A brings back stand in their word though B %s before it', async (_, met, edit) => {
  for (const letters of ['h', 'ee'])
    for await (const [a, b] of inEitherOrder(...note())) {
      const from = find(a, letters);
      a.view.dispatch(asUndoStep(a.view.state.tr.delete(from, from + letters.length)));
      synchronize(a, b);
      // B acts while the letters are gone, on 'one two tree' or 'one two thr', so A's undo must
      // find their place in a line that has since been altered or parted.
      await edit(b);
      synchronize(a, b);
      for (const step of ['undo', 'redo', 'undo'] as const) history(a)[step]();
      synchronize(a, b);
      // The row with the dragged word already has the first line in its result, since that is
      // where the word went; the others get 'p(zero)' put before theirs.
      const whole = met.startsWith('p(two') ? `${met} p(end)` : `p(zero) ${met} p(end)`;
      expect([read(a), read(b)]).toEqual([whole, whole]);
    }
});

describe('a word that A cuts and pastes stands once when B', () => {
  const cut = (client: Client) => change(client, (tr, from) => tr.delete(from, from + 3));
  const paste = (client: Client) =>
    client.view.dispatch(asUndoStep(asPaste(client.view.state.tr.insert(0, p('two')))));
  const undo = (client: Client) => history(client).undo();

  // Each row is handed meet, and so decides itself which steps are taken before the clients hear
  // of each other. What is left over is passed on after the row has run, and 'two' must be there
  // once, with no lock.
  test.each<[string, (a: Client, b: Client, meet: () => void) => unknown]>([
    [
      'has deleted it too, and takes that back',
      (a, b, meet) => {
        cut(b);
        cut(a);
        paste(a);
        meet();
        undo(b);
      },
    ],
    [
      'has locked it where it was, and taken that back',
      async (a, b) => {
        await lock(b);
        undo(b);
        cut(a);
        paste(a);
      },
    ],
    [
      'deletes it there, and both take back all',
      (a, b, meet) => {
        cut(a);
        paste(a);
        meet();
        cut(b);
        meet();
        undo(a);
        undo(a);
        meet();
        undo(b);
      },
    ],
    [
      'locks it there, and both take back all',
      async (a, b, meet) => {
        cut(a);
        paste(a);
        meet();
        await lock(b);
        // A takes back its paste, B its lock and A its cut, each after hearing of the step before.
        // The place of the paste and that of the cut could both get the word back.
        for (const client of [a, b, a]) {
          meet();
          undo(client);
        }
      },
    ],
    [
      'deletes it there along with the line that it came from, and they take that back in turns',
      (a, b, meet) => {
        cut(a);
        paste(a);
        meet();
        // The range runs from the start of the pasted word at 1 to the end of the text it was cut
        // from, 24 - 2 = 22, so one step deletes both places where the word could return.
        b.view.dispatch(asUndoStep(b.view.state.tr.delete(1, find(b, 'end') - 2)));
        for (const client of [a, b, a]) {
          meet();
          undo(client);
        }
      },
    ],
  ])('%s', async (_, run) => {
    for await (const [a, b] of inEitherOrder(...note())) {
      await run(a, b, () => synchronize(a, b));
      synchronize(a, b);
      expect([a, b].map(client => read(client).match(/two|\*/g))).toEqual([['two'], ['two']]);
    }
  });
});

describe('a text that happens to hold what A has deleted is no paste of that:', () => {
  // Takes just 'tw', which leaves 'one o three'. The pasted 'network' has the same two letters in
  // its middle, and mustn't be taken for their new place.
  const cut = (client: Client) => change(client, (tr, from) => tr.delete(from, from + 2));
  const paste = ({ view }: Client) =>
    view.dispatch(asUndoStep(asPaste(view.state.tr.insert(0, p('network')))));

  test('it stays whole when B has locked that in the same moment', async () => {
    for await (const [a, b] of inEitherOrder(p('one two three'))) {
      cut(a);
      await lock(b);
      synchronize(a, b);
      paste(a);
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual(Array(2).fill('p(network) p(one * three)'));
    }
  });

  test('A can take back the deletion though B has locked the text', async () => {
    for await (const [a, b] of inEitherOrder(p('one two three'))) {
      cut(a);
      paste(a);
      synchronize(a, b);
      await lock(b, 'network');
      synchronize(a, b);
      // The two undos are for the paste and the deletion. The pasted line stays, as B has locked
      // it, but 'tw' must return to its own line.
      for (let i = 0; i < 2; i++) history(a).undo();
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual(Array(2).fill('p(*) p(one two three)'));
    }
  });

  test('it comes back whole when B has deleted it, and both take back all', async () => {
    for await (const [a, b] of inEitherOrder(p('one two three'))) {
      cut(a);
      paste(a);
      synchronize(a, b);
      // The pasted line has 7 letters and 2 for its ends, so 0 to 9 is exactly that line. A then
      // undoes just once: its paste is gone already, so that undo has to reach the deletion of
      // 'tw'.
      b.view.dispatch(asUndoStep(b.view.state.tr.delete(0, 9)));
      for (const client of [a, b]) {
        synchronize(a, b);
        history(client).undo();
      }
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual(Array(2).fill('p(network) p(one two three)'));
    }
  });
});

test('a word that one deletes comes back, though a line with the same word was made a heading since', async () => {
  const lines = [p('one two three'), p('four two six')];
  for await (const [a] of inEitherOrder(...lines)) {
    change(a, (tr, from) => tr.delete(from, from + 3));
    // The word is gone from the first line by now, so this finds the one in the second and makes
    // that line the heading. Undoing the deletion afterwards must fill the first line and leave
    // the second with its own word.
    change(a, tr => tr.setNodeMarkup(line(tr)[0], schema.nodes.h));
    for (let i = 0; i < 2; i++) history(a).undo();
    expect(read(a)).toBe('p(one two three) p(four two six)');
  }
});

describe('the short rest of a line into which B deletes from the start of the one above', () => {
  const lines = () => [p('one two'), p('four six')];
  const cut = (client: Client, from: number, to: number) => {
    const { view } = client;
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
    view.dispatch(asUndoStep(view.state.tr.deleteSelection()));
  };

  test('is not in the clear beside the lock when A has locked the line', async () => {
    for await (const [a, b] of inEitherOrder(...lines())) {
      // From 1 to 15, which takes 'one two' and 'four ' and pulls 'six' up into the first line. A
      // locks 'four six' as a whole, so that rest belongs to the lock and has to vanish.
      cut(b, 1, find(b, 'six'));
      await lock(a, 'four six');
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual(['p(*)', 'p(*)']);
    }
  });

  test('stands once when A deletes it, and both take that back', async () => {
    for await (const [a, b] of inEitherOrder(...lines())) {
      cut(b, 1, find(b, 'six'));
      synchronize(a, b);
      // Deletes 'six', all that was left. B's undo brings back both lines and A's undo the word,
      // which must end up in the second line and not in the first as well.
      cut(a, 1, 4);
      for (const client of [b, a]) {
        synchronize(a, b);
        history(client).undo();
      }
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual(Array(2).fill('p(one two) p(four six)'));
    }
  });
});

test('a word that A locks is not in the clear beside the lock when B has it change places with the one before it', async () => {
  for await (const [a, b] of inEitherOrder(...note())) {
    // Deletes 11 to 15 and inserts at 7, which gives 'two one three'. The editor may as well see
    // this as 'one' having moved, so the order of the words isn't compared below, just that each
    // is there once and 'two' is not.
    change(b, (tr, from) => tr.delete(from, from + 4).insert(from - 4, schema.text('two ')));
    await lock(a);
    for (const step of ['undo', 'redo', 'undo'] as const) {
      synchronize(a, b);
      expect(
        [a, b].map(client =>
          read(client)
            .match(/one|two|three|\*/g)
            ?.sort(),
        ),
      ).toEqual(Array(2).fill(['*', 'one', 'three']));
      history(b)[step]();
    }
  }
});
