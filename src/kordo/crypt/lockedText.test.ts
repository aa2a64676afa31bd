/*
 * Tests locking, showing, hiding and restoring text in real editor views, mostly without plugins.
 * Each test opens a few paragraphs, selects by position and follows what becomes of the lines and
 * of the locked block, which takes up one position and is found by the place behind it. Several
 * tests start locking or unlocking without awaiting it, change the note, and only then wait, to
 * see how the result fits a document that has moved on.
 */
import { history, redo, undo } from 'prosemirror-history';
import { Fragment } from 'prosemirror-model';
import { EditorState, NodeSelection, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterEach, expect, it } from 'vitest';
import { createSchema } from '../base/schema/createSchema';
import { markupText } from '../base/text/readableText';
import { ClipboardSerializer } from '../clipboard/ClipboardSerializer';
import { cryptPlugin } from './cryptPlugin';
import { lockSelection, restoreText, unlock, unlockSelection } from './lockedText';
import { lockedBefore, markupShownBy, showText } from './shownText';

const schema = createSchema();
/**
 * ProseMirror allows no empty text nodes, so an empty line gets no content at all.
 */
const p = (text: string) => schema.nodes.p.create(null, text ? schema.text(text) : null);
/**
 * Shared by the helpers below; open sets it anew in each test and afterEach destroys it.
 */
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
  // From behind the a and its space to behind tw in the second line. The angle brackets and the
  // ampersand are plain letters here and must not turn into markup on the way.
  select(3, 13);
  const locked = view.state.doc.textBetween(3, 13, '\n');
  expect(await lockSelection(view, 'pass', 'hint')).toBe(true);
  // The block takes the place of the selection at 3, so the place behind it is 4.
  const end = 4;
  const node = lockedBefore(view, end)!;
  expect(node.attrs.ciphertext).not.toContain('two');
  expect(await unlock(node, 'wrong')).toBeNull();
  const text = await unlock(node, 'pass');

  showText(view, end, text);
  expect(lockedBefore(view, end)?.attrs).toMatchObject({ revealed: true, plaintext: locked });
  const copied = ClipboardSerializer.fromSchema(view.state.schema).serializeFragment(
    Fragment.from(lockedBefore(view, end)),
  );
  // Copying a revealed block has to yield the text with its line break, just as it was selected.
  const holder = document.createElement('div');
  holder.append(copied);
  expect(markupText(holder.innerHTML)).toBe(locked);
  // Null hides the text again, and the plain text must leave the attributes with it.
  showText(view, end, null);
  expect(lockedBefore(view, end)?.attrs).toMatchObject({ revealed: false, plaintext: '' });

  // Restoring splits the paragraph that locking had joined, so all three lines are back.
  restoreText(view, end, text!);
  expect(lines()).toEqual(['a <b>one', 'two & three', 'end']);
  view.state.doc.check();
});

it('stays hidden when a step is undone that was made while it was shown', async () => {
  open('one two');
  select(1, 4);
  await lockSelection(view, 'pass', '');
  // The history starts only now, after locking, so undo can't go back to the text before it was
  // locked.
  view.updateState(view.state.reconfigure({ plugins: [history(), cryptPlugin()] }));
  showText(view, 2, 'one');
  const line = view.state.doc.firstChild!;
  // Puts an empty line above while the text is shown, so this step holds a copy of the line with
  // the block revealed. Undoing it after the text was hidden would bring that copy back open.
  view.dispatch(view.state.tr.replaceWith(0, line.nodeSize, [p(''), line]));
  showText(view, 4, null);
  // The empty line takes up two positions: the block ends at 2 when the step is undone and at 4
  // when it is redone.
  for (const [step, end] of [
    [undo, 2],
    [redo, 4],
    [undo, 2],
  ] as const) {
    step(view.state, view.dispatch);
    expect(lockedBefore(view, end)?.attrs).toMatchObject({ revealed: false, plaintext: '' });
  }
});

it('gives the lines of a marked passage back to it', async () => {
  const summary = btoa('{"userExperience":{"guid":"1"}}');
  open('one', 'two', 'three');
  // Each of the first two lines takes 5 positions: 3 letters and its two borders. Attributes
  // change no sizes, so the positions hold throughout.
  for (const pos of [0, 5, 10]) view.dispatch(view.state.tr.setNodeAttribute(pos, 'summary', summary));
  // From behind the o of the first line to behind th in the third. The second line vanishes
  // entirely into the block, so its summary can only come back from what was locked.
  select(2, 13);
  await lockSelection(view, 'pass', '');
  restoreText(view, 3, (await unlock(lockedBefore(view, 3)!, 'pass'))!);
  expect(lines()).toEqual(['one', 'two', 'three']);
  expect(view.state.doc.children.map(({ attrs }) => attrs.summary)).toEqual([summary, summary, summary]);
});

it('locks what is selected of a passage and of the thoughts on it apart', async () => {
  const [book, thoughts] = ['bookFragment', 'userExperience'].map(kind => btoa(`{"${kind}":{"guid":"1"}}`));
  open('book', 'more', 'thought', 'end');
  // The first two lines belong to the passage, the last two to the thoughts on it.
  for (const [pos, summary] of [
    [0, book],
    [6, book],
    [12, thoughts],
    [21, thoughts],
  ] as const)
    view.dispatch(view.state.tr.setNodeAttribute(pos, 'summary', summary));
  const before = view.state.doc;
  // The selection runs from behind bo to behind tho, across the border between both kinds. It has
  // to become two blocks, or restoring would mix the lines of one kind into the other.
  select(3, 16);
  await lockSelection(view, 'pass', '');
  expect(lines()).toEqual(['bo', 'ught', 'end']);
  // The later block goes first: restoring it leaves the earlier one where it was, at 4.
  for (const end of [7, 4]) restoreText(view, end, (await unlock(lockedBefore(view, end)!, 'pass'))!);
  expect(view.state.doc.toJSON()).toEqual(before.toJSON());
});

it('locks the text although somebody writes elsewhere meanwhile', async () => {
  open('first', 'secret');
  select(8, 14);
  // Not awaited, so the next line writes while the encryption is still under way. The four letters
  // shift the selected text from 8 to 12, and the block then ends at 13.
  const locking = lockSelection(view, 'pass', '');
  view.dispatch(view.state.tr.insertText('the ', 1));
  expect(await locking).toBe(true);
  expect(lockedBefore(view, 13)).not.toBeNull();
  expect(lines().join()).not.toContain('secret');
});

it.each([
  ['h', ''],
  ['codeblock', 'secret'],
])(
  'locks the text although its line becomes another kind meanwhile, but nothing in code: %s',
  async (kind, left) => {
    open('secret');
    select(1, 7);
    const locking = lockSelection(view, 'pass', '');
    view.dispatch(view.state.tr.setNodeMarkup(0, schema.nodes[kind]));
    // Text left over means that locking was refused: a heading takes the block, a code block
    // doesn't, and there the secret must stay readable and unharmed.
    expect(await locking).toBe(!left);
    expect(view.state.doc.textContent).toBe(left);
  },
);

it('is followed by text in the format that it has', async () => {
  open('secret');
  // The block should carry the marks of the text it replaces, since what is typed behind it takes
  // its format from there.
  view.dispatch(view.state.tr.addMark(1, 7, schema.marks.bold.create()));
  select(1, 7);
  await lockSelection(view, 'pass', '');
  view.dispatch(view.state.tr.insertText('end'));
  expect(view.state.doc.nodeAt(2)?.marks.map(({ type }) => type.name)).toEqual(['bold']);
});

it('locks nothing once the selection has moved on', async () => {
  open('secret');
  select(1, 7);
  const locking = lockSelection(view, 'pass', '');
  // Unlike writing elsewhere, a changed selection calls the locking off: the text stays and no
  // block is selected.
  select(1, 3);
  expect(await locking).toBe(false);
  expect(lines()).toEqual(['secret']);
  expect(view.state.selection).not.toBeInstanceOf(NodeSelection);
});

// In the expected texts each star is a block still locked. Locking turns the line into a * b * c,
// with the first block at 3 and the second at 7.
it.each<[string, shown: string, meanwhile: () => void]>([
  ['nothing happens', 'a one b * c', () => {}],
  ['somebody writes above', 'the a one b * c', () => view.dispatch(view.state.tr.insertText('the ', 1))],
  ['another block is selected', 'a * b * c', () => select(7, 8)],
  ['another selected block is the last that is left', '* c', () => view.dispatch(view.state.tr.delete(1, 7))],
  ['the block is deleted', 'a  b * c', () => view.dispatch(view.state.tr.delete(3, 4))],
])('unlocks the block that was chosen, and no other: %s', async (_, shown, meanwhile) => {
  open('a one b two c');
  // The later word is locked first, so that the position of the earlier one still holds.
  for (const from of [9, 3]) {
    select(from, from + 3);
    await lockSelection(view, 'pass', '');
  }
  // Chooses the first block. The rows then move it, select the other, or delete the chosen one, in
  // which case nothing may be opened in its place.
  select(3, 4);
  const unlocking = unlockSelection(view, 'pass', restoreText);
  meanwhile();
  // True in each row, also when the chosen block was deleted meanwhile, so it doesn't tell whether
  // anything was put back.
  expect(await unlocking).toBe(true);
  expect(view.state.doc.textBetween(0, view.state.doc.content.size, '', '*')).toBe(shown);
});

it('gives back the formats, links, tables and lists of what was locked', async () => {
  const { link: linked, bold } = schema.marks;
  // Two spaces in a row and an ampersand in the address: both are easily lost or changed when text
  // passes through HTML.
  const link = schema.text('a  link', [linked.create({ href: 'https://a.test/?a&b' }), bold.create()]);
  open('before after');
  view.dispatch(view.state.tr.insert(8, link));
  const { doc } = view.state;
  select(8, 15);
  await lockSelection(view, 'pass', '');
  restoreText(view, 9, (await unlock(lockedBefore(view, 9)!, 'pass'))!);
  expect(view.state.doc.textContent).toBe(doc.textContent);
  const marks = view.state.doc.nodeAt(8)?.marks ?? [];
  expect(marks.map(({ type }) => type.name).sort()).toEqual(['bold', 'link']);
  expect(linked.isInSet(marks)?.attrs.href).toBe('https://a.test/?a&b');

  select(8, 15);
  await lockSelection(view, 'pass', '');
  // Given to showText directly, as no such content could be selected in this line. In the plain
  // text a tab parts the cells, the list starts a new line and the script's content is missing.
  const markup = '<table><tr><td>user</td><td>4711</td></tr></table><ul><li>x<script>1</script></li></ul>';
  showText(view, 9, markup);
  expect(lockedBefore(view, 9)?.attrs.plaintext).toBe('user\t4711\nx');
  // The plain text has lost the table and the list, so restoring needs the markup that was shown.
  // The paragraph around the block is split in two to make room for them.
  restoreText(view, 9, markupShownBy(lockedBefore(view, 9))!);
  view.state.doc.check();
  expect(view.state.doc.children.map(({ type }) => type.name)).toEqual(['p', 'table', 'ul', 'p']);
  expect(lines()).toEqual(['before ', 'user4711', 'x', 'after']);
});
