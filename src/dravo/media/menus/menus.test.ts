/*
 * Runs the menu commands in a real browser against an editor started from stored markup. The cases
 * cover the context menu record and the caret put at the pointer, search hits from files, and a
 * drawing's way through insertion, saving, loading and deletion. The editor variable is shared, so
 * each case starts its own and the hook cleans it up.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { store } from '../../base/store/pageStore';
import { savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

test('the host learns on what a menu was asked for, and puts the caret there', async () => {
  editor = await startEditor(
    '<vq-note><div>text</div><div><vq-media hash="a1" type="application/pdf"/></div></vq-note>',
  );
  editor.field.focus();
  const record = () => editor.queryCommandValue('contextmenudom');
  await userEvent.click(editor.field.querySelector('.vq-media')!, { button: 'right' });
  expect(record()).toMatchObject({ type: 'application/pdf', hash: 'a1', 'crypt-id': '' });
  const line = editor.field.querySelector('div')!;
  await userEvent.click(line, { button: 'right', position: { x: 1, y: 8 } });
  expect(record()).toMatchObject({ type: '', hash: '' });
  // Selecting everything first moves the selection away from the click, so the typed mark can land
  // before the text only if the command has put the caret there.
  document.getSelection()!.selectAllChildren(editor.field);
  expect(editor.execCommand('setRangeInCurrMouse')).toBe(true);
  await userEvent.keyboard('!');
  expect(line.textContent).toBe('!text');
});

test('files with search hits join the marks of the search', async () => {
  editor = await startEditor('<vq-note><div>a</div></vq-note>');
  const before = store.getState().highlightBar.positions;
  expect(editor.execCommand('locateresources', [{ y: 120 }, { y: 480, top: 500 }])).toBe(true);
  // The store may already hold positions, so only those beyond the earlier length are looked at.
  const added = store.getState().highlightBar.positions.slice(before.length);
  // A hit without a top takes its y, 120; the second brings its own top, 500, which wins over its
  // y of 480.
  expect(added.map(([{ top }]) => top)).toEqual([120, 500]);
});

test('a drawing comes into a line of its own', async () => {
  editor = await startEditor('<vq-note><div>a</div></vq-note>');
  editor.selection.placeCursorAtEnd();
  expect(editor.execCommand('insertdrawing')).toBe(true);
  const [first, second, third] = editor.field.children;
  expect([first.textContent, second.localName, third.localName]).toEqual(['a', 'magic-drawing', 'div']);
  expect(second.clientHeight).toBeGreaterThan(0);
  // Loading the saved content again takes the drawing through its stored form and back.
  editor.execCommand('content', `<vq-note>${savedContent(editor)}</vq-note>`);
  expect(Array.from(editor.field.children, ({ localName }) => localName)).toEqual([
    'div',
    'magic-drawing',
    'div',
  ]);
  editor.selection.placeCursorAtEnd();
  editor.execCommand('delete');
  expect(editor.field.querySelector('magic-drawing')).toBeNull();
});
