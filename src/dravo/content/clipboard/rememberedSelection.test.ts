/*
 * Browser tests for where text lands when the selection at the time of a copy or paste request has
 * since changed. Each starts with "two" selected in the first of two lines, presses the real
 * shortcut, lets something happen, and compares the field's text. The host never replies by itself
 * here: the tests play its answer by running the paste command.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, startEditor } from '../../shell/testing/startEditor';
import { selectMarked } from '../testing/selectMarked';

let editor: Editor;
afterEach(() => editor?.cleanup());
// The stub takes the editor's messages and answers none, so a paste stays awaited until a test
// calls `paste`.
vi.stubGlobal('VQ', { notifyAsync() {} });

const settle = () => new Promise(resolve => setTimeout(resolve, 20));
const collapse = () => document.getSelection()!.collapseToEnd();
const press = (keys: string) => userEvent.keyboard(keys);
/**
 * Puts the caret behind "two" before the step runs, as when the selection is lost during the wait.
 */
const afterwards = (run: () => unknown) => {
  collapse();
  return run();
};
const paste = (more = {}) => editor.execCommand('paste', { type: 'plain', value: 'P', ...more }, null, true);

function drop(): void {
  editor.field.dispatchEvent(new DragEvent('drop', { bubbles: true }));
  placeCaret(editor, 'four');
  paste({ fromDrag: true });
}

async function start(): Promise<void> {
  const vqml = '<vq-note><div>one ‹two› three</div><div>four</div></vq-note>';
  editor = await startEditor(vqml, { clipboard: { intercept: true } });
  editor.field.focus();
  selectMarked(editor);
  await settle();
}

// `textContent` joins both lines without a break, hence "threefour". Only the bare collapse still
// lets X replace "two"; a caret moved on purpose is respected.
test.each<[string, () => unknown, string]>([
  ['a copy that collapses it', collapse, 'one X threefour'],
  ['an arrow key', () => press('{ArrowRight}'), 'one twoX threefour'],
  ['a click', () => userEvent.click(editor.field.lastElementChild!), 'fourX'],
  ['a caret that the host places', () => editor.execCommand('focus', { force: true }), 'Xone two threefour'],
])('a copied word after %s', async (_, go, expected) => {
  await start();
  await press('{Control>}c{/Control}');
  await go();
  await settle();
  await press('X');
  expect(editor.field.textContent).toContain(expected);
});

test.each<[string, () => unknown]>([
  ['a Tab', () => press('{Tab}')],
  ['a drop from another window', () => paste({ fromDrag: true })],
])('%s comes where one is, while a paste is still awaited elsewhere', async (_, write) => {
  await start();
  // The paste is asked for behind "two", so a wrong use of that place would alter the first line.
  collapse();
  await press('{Control>}v{/Control}');
  placeCaret(editor, 'four');
  await write();
  const [first, last] = [...editor.field.children].map(line => line.textContent);
  expect(first).toBe('one two three');
  expect(last).not.toBe('four');
});

// The awaited place follows edits made meanwhile. With the selection collapsed, X gives "twoX" and
// P lands behind it; typed over "two", X stays and P comes before it.
test.each<[string, () => unknown, string]>([
  ['the answer', () => paste(), 'one P threefour'],
  ['the answer, the selection having gone', () => afterwards(paste), 'one P threefour'],
  [
    'the answer, and another paste elsewhere',
    () => {
      // The first answer uses up the remembered place, so the second goes to the caret at "four".
      afterwards(paste);
      placeCaret(editor, 'four');
      paste();
    },
    'one P threefourP',
  ],
  ['a drop instead', drop, 'one two threefourP'],
  ['other text', () => afterwards(() => editor.execCommand('inserttext', 'P')), 'one twoP threefour'],
  [
    'a letter, then the answer',
    () => afterwards(() => press('X').then(() => paste())),
    'one twoXP threefour',
  ],
  ['a letter over it, then the answer', () => press('X').then(() => paste()), 'one PX threefour'],
  ['two lines over it, then the answer', () => press('X{Enter}Y').then(() => paste()), 'one PXY threefour'],
])('a paste that was asked for, and %s', async (_, go, expected) => {
  await start();
  await press('{Control>}v{/Control}');
  await go();
  // Blanks beside an edit may have become non-breaking ones, which would fail the comparison.
  expect(editor.field.textContent!.replaceAll('\u00a0', ' ')).toBe(expected);
});
