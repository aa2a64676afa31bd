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

const node = (id: string, ...children: MindMapNode[]): MindMapNode => ({
  id,
  name: id,
  html: `<p>${id}</p>`,
  children,
});
/** No letter occurs twice. */
const tree = () =>
  ({
    ...node('root', node('abc', node('def'), node('ghi')), node('jkl'), node('mnp', node('qsu'))),
    id: '1',
    name: 'RST',
    html: '<p>RST</p>',
  }) as MindMapRoot;

const passing = 'id parent name children _children size wrappedText isFolded display'.split(' ');

const letters = (text = '') => text.replace(/[^a-z0-9]/gi, '');
const sorted = (text: string) => [...text].sort().join('');

const keys: Record<string, string> = {
  Enter: '{Enter}',
  'Shift Enter': '{Shift>}{Enter}{/Shift}',
  Backspace: '{Backspace}',
  Delete: '{Delete}',
  Tab: '{Tab}',
  'Shift Tab': '{Shift>}{Tab}{/Shift}',
};
const step = fc.tuple(
  fc.constantFrom(
    ...Object.keys(keys),
    'letter',
    'letter',
    'bold',
    'cut',
    'cut',
    'paste',
    'paste',
    'undo',
    'redo',
    'stay',
  ),
  fc.nat(20),
  fc.nat(3),
  fc.nat(2),
);

test(
  'any row of steps leaves all text that it doesn’t delete, and is undone and done again',
  { timeout: 300_000 },
  () =>
    fc.assert(
      fc.asyncProperty(fc.array(step, { minLength: 1, maxLength: 8, size: 'max' }), async steps => {
        const outline = (await openCore(Outline as unknown as EditorCore, tree())) as unknown as Outline;
        const data = () => outline.getData() as MindMapRoot;
        const now = () => describeTree(data(), passing);
        const text = () => [...walkTree(data())].map(({ name }) => letters(name)).join('');
        const states = [now()];
        const done: string[] = [];
        let count = 0;
        let taken = { html: '', plain: '' };
        /** Clicks a text, and selects some of it. Answers what stands before, in and behind the selection. */
        const place = async (which: number, from: number, length: number) => {
          const nodes = [...walkTree(data())];
          const { id } = nodes[which % nodes.length];
          const shown = document.getElementById(id)!.querySelector('.outline__node-content')!;
          for (const type of ['mousedown', 'mouseup', 'click'])
            shown.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
          await vi.waitFor(() =>
            expect(
              document.getElementById(id)!.querySelector('#outline__textarea [contenteditable=true]'),
            ).toBe(document.activeElement),
          );
          await userEvent.keyboard(
            `{Home}${'{ArrowRight}'.repeat(from)}${length ? `{Shift>}${'{ArrowRight}'.repeat(length)}{/Shift}` : ''}`,
          );
        };
        const parts = () => {
          const field = document.querySelector('#outline__textarea')!;
          const id = field.closest('.outline__node')!.id;
          const nodes = [...walkTree(data())];
          const at = nodes.findIndex(each => each.id === id);
          const range = document.getSelection()!.getRangeAt(0);
          const before = document.createRange();
          before.setStart(field, 0);
          before.setEnd(range.startContainer, range.startOffset);
          const head =
            nodes
              .slice(0, at)
              .map(({ name }) => letters(name))
              .join('') + letters(String(before));
          const middle = letters(String(range));
          return [head, middle, text().slice(head.length + middle.length)];
        };
        try {
          for (const [name, which, from, length] of steps) {
            if (name !== 'stay' || !document.querySelector('#outline__textarea'))
              await place(which, from, length);
            const [head, middle, tail] = parts();
            const before = text();
            expect(head + middle + tail).toBe(before);
            done.push(`${name} at ${head}|${middle}|${tail}`);
            if (name in keys) await userEvent.keyboard(keys[name]);
            else if (name === 'letter') await userEvent.keyboard(`${++count % 10}`);
            else if (name === 'bold') outline.execCommand('editnodemark', '{"format":"bold"}');
            else if (name === 'cut' && middle) {
              taken = JSON.parse(outline.queryCommandValue('copy') as string);
              outline.execCommand('cut');
            } else if (name === 'paste' && taken.plain)
              outline.execCommand('paste', { ...taken, plaintext: taken.plain } as never);
            else if (name === 'undo' || name === 'redo') outline[name]();
            await new Promise(resolve => setTimeout(resolve));
            const after = text();
            const told = done.join('\n');
            if (name === 'letter') expect(after, told).toBe(`${head}${count % 10}${tail}`);
            else if (name === 'cut') expect(after, told).toBe(head + tail);
            else if (name === 'paste')
              expect(after, told).toBe(taken.plain ? head + letters(taken.plain) + tail : before);
            else if (name === 'Backspace' || name === 'Delete') {
              if (middle) expect(after, told).toBe(head + tail);
              else expect(before.length - after.length, told).toBeLessThan(2);
            }
            // With a whole text or its start selected, Enter adds a node and leaves that.
            else if (name.includes('Enter'))
              expect([sorted(head + tail), sorted(before)], told).toContain(sorted(after));
            else if (name !== 'undo' && name !== 'redo') expect(sorted(after), told).toBe(sorted(before));
            else expect(states, `${told}\n${now()}`).toContain(now());
            states.push(now());
          }
          const go = (way: 'undo' | 'redo', each = () => {}) => {
            for (let i = 0; outline[way === 'undo' ? 'canUndo' : 'canRedo'](); i++) {
              if (i > 60) throw new Error(`${way} has no end: ${done.join('\n')}`);
              outline[way]();
              each();
            }
          };
          go('redo');
          const end = now();
          go('undo', () => expect(states, `undone: ${done.join('\n')}`).toContain(now()));
          expect(now(), `undone: ${done.join('\n')}`).toBe(states[0]);
          go('redo');
          expect(now(), `done again: ${done.join('\n')}`).toBe(end);
        } finally {
          noteLives.end();
          outline.cleanup();
        }
      }),
      { numRuns: 25, interruptAfterTimeLimit: 120_000 },
    ),
);
