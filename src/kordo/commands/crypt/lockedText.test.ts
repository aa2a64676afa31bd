/*
 * Locks a selection in a real ProseMirror view, unlocks it with a password and puts the text back.
 * `open` replaces the shared view in each test, and `afterEach` destroys it.
 */
import { EditorState, NodeSelection, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterEach, expect, it } from 'vitest';
import { createSchema } from '../../base/schema/createSchema';
import { lockedBefore, lockSelection, restoreText, showText, unlock } from './lockedText';

const schema = createSchema();
const p = (text: string) => schema.nodes.p.create(null, text ? schema.text(text) : null);
let view: EditorView;
afterEach(() => view.destroy());

function open(...lines: string[]) {
  view = new EditorView(null, {
    state: EditorState.create({ doc: schema.topNodeType.create(null, lines.map(p)) }),
  });
}
const select = (from: number, to: number) =>
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
const lines = () => view.state.doc.children.map(({ textContent }) => textContent);

it('keeps the lines of what it locks', async () => {
  open('a <b>one', 'two & three', 'end');
  // Position 3 follows 'a ' and 13 follows 'tw' in the second paragraph, so '<b>one', a line break
  // and 'tw' are locked.
  select(3, 13);
  const locked = view.state.doc.textBetween(3, 13, '\n');
  expect(await lockSelection(view, 'pass', 'hint')).toBe(true);
  // The locked node takes one position, from 3 to 4, whatever the length of its text.
  const end = 4;
  const node = lockedBefore(view, end)!;
  expect(node.attrs.ciphertext).not.toContain('two');
  expect(await unlock(node, 'wrong')).toBeNull();
  const text = await unlock(node, 'pass');
  expect(text).toBe(locked);

  showText(view, end, text);
  expect(lockedBefore(view, end)?.attrs).toMatchObject({ revealed: true, plaintext: locked });
  // Null hides the text again and also empties `plaintext`, so it doesn't stay in the document.
  showText(view, end, null);
  expect(lockedBefore(view, end)?.attrs).toMatchObject({ revealed: false, plaintext: '' });

  restoreText(view, end, text!);
  expect(lines()).toEqual(['a <b>one', 'two & three', 'end']);
  // Throws if the restored paragraphs break the schema.
  view.state.doc.check();
});

it('locks nothing once the selection has moved on', async () => {
  open('secret');
  select(1, 7);
  // Not awaited, so the selection changes while the encryption is still running.
  const locking = lockSelection(view, 'pass', '');
  select(1, 3);
  expect(await locking).toBe(false);
  expect(lines()).toEqual(['secret']);
  expect(view.state.selection).not.toBeInstanceOf(NodeSelection);
});
