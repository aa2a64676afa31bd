/** Keys, commands, cuts and pastes in any order: each does to the text what it says, and all can be undone and done again. */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../common/ui/tokens.css';
import type { EditorCore } from '../base/EditorDelegator';
import { noteLives } from '../base/noteLives';
import { describeTree } from '../base/testing/describeTree';
import { openCore } from '../base/testing/openCore';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { walkTree } from '../base/tree/walkTree';
import { Outline } from './Outline';
import { StandaloneOutline } from './standalone/StandaloneOutline';

/** As the outline itself writes a text: one that comes back is spelt so. */
const markup = (text: string) => `<p style='margin: 0;'>${text}</p>`;
/**
 * The id is also the name and the text, so a failing text shows at once which nodes its letters
 * came from.
 */
const node = (id: string, ...children: MindMapNode[]): MindMapNode => ({
  id,
  name: id,
  html: markup(id),
  children,
});
/** No letter occurs twice, and a few keys empty any text. */
const tree = () =>
  ({
    ...node('root', node('a', node('b', node('cd')), node('ef')), node('g', node('hj')), node('k')),
    id: '1',
    name: 'RS',
    html: markup('RS'),
  }) as MindMapRoot;

const passing = 'id parent name children _children size wrappedText isFolded display'.split(' ');

/**
 * Drops all but Latin letters and digits, so spaces, line breaks and invisible characters play no
 * part in the comparisons: "c d\n1" becomes "cd1". A null text counts as empty.
 */
const letters = (text: string | null = '') => (text ?? '').replace(/[^a-z0-9]/gi, '');

/** The letters of a part of the page, without what an empty text shows in their place. */
function lettersIn(range: Range): string {
  // cloneContents gives a copy, so taking the placeholder out of it leaves the page as it is.
  const part = range.cloneContents();
  part.querySelector('[data-slate-placeholder]')?.remove();
  return letters(part.textContent);
}

/**
 * The names are used twice: rowOf draws steps from them, and take looks up here what to type.
 */
const keys: Record<string, string> = {
  Enter: '{Enter}',
  'Shift Enter': '{Shift>}{Enter}{/Shift}',
  Backspace: '{Backspace}',
  Delete: '{Delete}',
  Tab: '{Tab}',
  'Shift Tab': '{Shift>}{Tab}{/Shift}',
};

/** Which node, where in its text, and how many letters are selected. */
const place = fc.tuple(
  // The central topic and those with children have rules of their own: the first ones come more often.
  fc.oneof(fc.nat(2), fc.nat(20)),
  fc.nat(2),
  fc.nat(2),
);
/**
 * constantFrom picks evenly among its entries, so a name that is listed twice comes twice as
 * often. Without extra names there are 12 entries, of which Enter, Backspace and letter have two
 * each. Names passed in raise the number of entries and make the others rarer.
 */
const rowOf = (...names: string[]) =>
  fc.array(
    fc.record({
      name: fc.constantFrom(
        ...Object.keys(keys),
        ...['Enter', 'Backspace', 'letter', 'letter', 'undo', 'redo'],
        ...names,
      ),
      /** Without one it goes on where the last step ended. */
      at: fc.option(place, { nil: undefined, freq: 3 }),
      times: fc.integer({ min: 1, max: 3 }),
    }),
    { minLength: 1, maxLength: 12, size: 'max' },
  );

// Both outlines go through the same property, but bold, cut and paste are drawn for the outline of
// a map alone.
test.each([
  { which: 'the outline of a map', Core: Outline, row: rowOf('bold', 'cut', 'cut', 'paste', 'paste') },
  { which: 'an outline by itself', Core: StandaloneOutline, row: rowOf() },
])(
  'any row of steps leaves all text that it doesn’t delete, and is undone and done again: $which',
  { timeout: 300_000 },
  ({ Core, row }) => {
    // A row that is interrupted would go on in the next test's outline.
    const end = Date.now() + 120_000;
    // The promise has to be returned, or the test would end before the rows have run.
    return fc.assert(
      fc.asyncProperty(row, async steps => {
        // Past the deadline the remaining runs return at once and count as passed. With 120 of the
        // 300 seconds used by then, a run that has already begun has time to finish.
        if (Date.now() > end) return;
        const outline = (await openCore(Core as unknown as EditorCore, tree())) as unknown as Outline;
        const data = () => outline.getData() as MindMapRoot;
        const now = () => describeTree(data(), passing);
        const nodes = () => [...walkTree(data())];
        const text = () =>
          nodes()
            .map(({ name }) => letters(name))
            .join('');
        // Holds the tree as it was at the start and after each step. Undoing may lead to no tree
        // that isn't in here, and has to end at the first one.
        const states = [now()];
        const done: string[] = [];
        let count = 0;
        let taken = { html: '', plain: '' };
        /** Clicks a text, and selects some of it. */
        const write = async ([which, from, length]: [number, number, number]) => {
          // The remainder keeps the number within the nodes there are now: with the 8 nodes of the
          // start, 10 means index 2.
          const { id } = nodes()[which % nodes().length];
          const shown = document.getElementById(id)!.querySelector('.outline__node-content')!;
          for (const type of ['mousedown', 'mouseup', 'click'])
            shown.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
          // Typing goes to whatever has the focus, so no key may be sent until this node's own
          // field has it. The node is looked up anew at each try, as its element may have been
          // replaced.
          await vi.waitFor(() =>
            expect(
              document.getElementById(id)!.querySelector('#outline__textarea [contenteditable=true]'),
            ).toBe(document.activeElement),
          );
          // With from 1 and length 2, this presses Home, the right arrow once, and then twice more
          // with Shift held, which selects the second and third letters.
          await userEvent.keyboard(
            `{Home}${'{ArrowRight}'.repeat(from)}${length ? `{Shift>}${'{ArrowRight}'.repeat(length)}{/Shift}` : ''}`,
          );
        };
        /** What stands before, in and behind the selection. */
        const parts = () => {
          // Needs the field on the page and a selection in it, which take sees to before it calls
          // this.
          const field = document.querySelector('#outline__textarea')!;
          const { id } = field.closest('.outline__node')!;
          const above = nodes().slice(
            0,
            nodes().findIndex(each => each.id === id),
          );
          const range = document.getSelection()!.getRangeAt(0);
          const before = document.createRange();
          before.setStart(field, 0);
          before.setEnd(range.startContainer, range.startOffset);
          const head = above.map(({ name }) => letters(name)).join('') + lettersIn(before);
          const middle = lettersIn(range);
          // Head and middle are read off the page, but the tail is cut from the data by their
          // length. That the three together equal the whole text therefore shows that the page and
          // the data agree up to the end of the selection.
          return [head, middle, text().slice(head.length + middle.length)];
        };
        const take = async (name: string, at?: [number, number, number]) => {
          // A step without a place goes on at the caret. If the focus has left the text, it starts
          // from the beginning of the first node instead.
          if (at || !document.activeElement?.closest('#outline__textarea')) await write(at ?? [0, 0, 0]);
          const [head, middle, tail] = parts();
          const before = text();
          const nodesBefore = nodes();
          expect(head + middle + tail).toBe(before);
          done.push(`${name} at ${head}|${middle}|${tail}`);
          if (name in keys) await userEvent.keyboard(keys[name]);
          else if (name === 'letter') await userEvent.keyboard(`${++count % 10}`);
          else if (name === 'bold') outline.execCommand('editnodemark', '{"format":"bold"}');
          else if (name === 'cut' && middle) {
            // The copy has to be asked for while the text is still selected. It is kept across
            // steps, so a later paste can put it in elsewhere. A cut with nothing selected, or a
            // paste with nothing taken, does nothing and must leave the text as it was.
            taken = JSON.parse(outline.queryCommandValue('copy') as string);
            outline.execCommand('cut');
          } else if (name === 'paste' && taken.plain)
            outline.execCommand('paste', { ...taken, plaintext: taken.plain } as never);
          else if (name === 'undo' || name === 'redo') outline[name]();
          // Lets one turn of the event loop pass, so that work queued by the step can run before
          // the result is read.
          await new Promise(resolve => setTimeout(resolve));
          const after = text();
          const told = done.join('\n');
          states.push(now());
          if (name === 'undo' || name === 'redo') {
            // The state just pushed is left out of the comparison, as it would match itself and
            // the check could not fail.
            expect(states.slice(0, -1), `${told}\n${now()}`).toContain(now());
            return;
          }
          const kept = new Set(nodes().map(({ id }) => id));
          const gone = nodesBefore.filter(({ id }) => !kept.has(id));
          // The letters can't show the loss of an empty node, so nodes are counted by their ids.
          // Backspace may take away one at most, and no other step may remove any.
          expect(gone.length, `nodes that went: ${told}`).toBeLessThanOrEqual(name === 'Backspace' ? 1 : 0);
          // The digit replaces what was selected: the third letter typed is 3, and the tenth is 0.
          // In the cases below that accept two results, the unchanged text stands for a key that
          // had no letter to delete, such as Backspace at the start of a node.
          if (name === 'letter') expect(after, told).toBe(`${head}${count % 10}${tail}`);
          else if (name === 'paste' && taken.plain)
            expect(after, told).toBe(head + letters(taken.plain) + tail);
          else if (middle && ['cut', 'Backspace', 'Delete'].includes(name))
            expect(after, told).toBe(head + tail);
          else if (name === 'Backspace') expect([before, head.slice(0, -1) + tail], told).toContain(after);
          else if (name === 'Delete') expect([before, head + tail.slice(1)], told).toContain(after);
          // With a whole text or its start selected, Enter adds a node and leaves that.
          else if (name.includes('Enter')) expect([head + tail, before], told).toContain(after);
          else expect(after, told).toBe(before);
        };
        // Goes as far as the history reaches and calls each after every step. A row has at most 12
        // × 3 = 36 steps, so passing the limit of 60 is taken for a history that doesn't end.
        const go = (way: 'undo' | 'redo', each = () => {}) => {
          for (let i = 0; outline[way === 'undo' ? 'canUndo' : 'canRedo'](); i++) {
            if (i > 60) throw new Error(`${way} has no end: ${done.join('\n')}`);
            outline[way]();
            each();
          }
        };
        try {
          for (const { name, at, times } of steps) {
            await take(name, at);
            // Repeats are given no place, so they act where the one before left the caret.
            for (let i = 1; i < times; i++) await take(name);
          }
          // The row may have ended on an undo. Going forward first makes the way back start from
          // the newest state that can be reached.
          go('redo');
          // A description of the tree, not the deadline of the same name further out.
          const end = now();
          go('undo', () => expect(states, `undone: ${done.join('\n')}`).toContain(now()));
          expect(now(), `undone: ${done.join('\n')}`).toBe(states[0]);
          go('redo');
          expect(now(), `done again: ${done.join('\n')}`).toBe(end);
        } finally {
          // Runs after a failure too, since fast-check then tries shorter rows, and each of them
          // opens an outline of its own.
          noteLives.end();
          outline.cleanup();
        }
      }),
      { numRuns: 25 },
    );
  },
);
