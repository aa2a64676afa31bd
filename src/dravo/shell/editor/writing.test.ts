/*
 * Tests writing as a person does it, with real keys in a started editor, and reads the result from
 * the saved content. Most tests go through write, which starts an editor, places the caret and
 * types; the others start one themselves to give it special settings. The editor sits in a shared
 * variable so that afterEach can clean it up. Besides plain writing and its undo, they cover the
 * empty note, the toolbar's news, read-only notes, the time after cleanup, stray Safari keys and
 * whether each change is told.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { sendSafariKey } from '../../../common/testing/safariKey';
import { textsIn } from '../../base/dom/walkNodes';
import { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';
import { createPlugins } from './pluginOrder';

let editor: Editor;
afterEach(() => editor?.cleanup());

/**
 * The caret goes right behind the text given as `after`, so “one” and the keys “ two” make “one
 * two”.
 */
const write = async (vqml: string, after: string, keys: string) => {
  editor = await startEditor(`<vq-note>${vqml}</vq-note>`);
  editor.field.focus();
  placeCaret(editor, after);
  await userEvent.keyboard(keys);
};

test('what is written is saved, and taken back step by step', async () => {
  await write('<div>one</div>', 'one', ' two{Enter}');
  editor.execCommand('bold');
  await userEvent.keyboard('three');
  const whole = '<div>one two</div><div><b>three</b></div>';
  expect(savedContent(editor)).toBe(whole);
  const states = [whole];
  // Gathers the state after each undo, so the walk forward can be held to the same states; the
  // last one must be the note as it was opened.
  while (editor.execCommand('undo')) states.push(savedContent(editor));
  expect(states.at(-1)).toBe('<div>one</div>');
  while (editor.execCommand('redo')) expect(states).toContain(savedContent(editor));
  expect(savedContent(editor)).toBe(whole);
  expect(editor.queryCommandValue('redo')).toBe(false);
});

test('the marks of a save part no step and take no redo away', async () => {
  await write('<div>one</div>', 'one', '12');
  editor.execCommand('undo');
  // Stands between undo and redo on purpose: if saving the caret's place counted as a change, the
  // redo below would have nothing to bring back.
  editor.queryCommandValue('content', { saveSelection: true });
  expect(editor.execCommand('redo')).toBe(true);
  expect(savedContent(editor)).toBe('<div>one12</div>');
  // Now the save comes before the undo. Were it a step of its own, one undo would take back the
  // save and leave “12” standing.
  editor.queryCommandValue('content', { saveSelection: true });
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe('<div>one</div>');
});

test('a format that a shortcut has switched on outlasts a save with the caret’s place', async () => {
  // With a bare caret there is no text to make bold, so the format waits for the next letter, and
  // the save has to leave it waiting.
  await write('<div>one</div>', 'one', '{Control>}b{/Control}');
  editor.queryCommandValue('content', { saveSelection: true });
  await userEvent.keyboard('2');
  expect(savedContent(editor)).toBe('<div>one<b>2</b></div>');
});

test('an emptied note is one empty line with a prompt', async () => {
  await write('<div>a</div>', 'a', '{Backspace}');
  // `empty` is set some time after the key, hence the polling.
  await expect.poll(() => editor.empty).toBe(true);
  expect(editor.field.innerHTML).toBe('<div><br></div>');
  await userEvent.keyboard('b');
  expect(editor.empty).toBe(false);
  expect(savedContent(editor)).toBe('<div>b</div>');
});

test('the toolbar hears once of what changed', async () => {
  editor = await startEditor('<vq-note><div>a <b>b</b></div></vq-note>', {
    rte: { trackStateChanges: ['bold', 'italic'], trackValueChanges: ['justifyleft'] },
  });
  const heard = vi.fn();
  editor.on('stylechanged', heard);
  editor.field.focus();
  placeCaret(editor, 'b');
  // Waits for the first news, which the caret in the bold letter brings, so that the count below
  // starts from a quiet toolbar.
  await expect.poll(() => heard.mock.lastCall?.[0].style.state).toEqual({ bold: true, italic: false });
  heard.mockClear();
  // Two calls in the same turn have to reach the listener as one event with both values, not as
  // two with half each.
  editor.dispatchStyleChange({ state: { bold: false } });
  editor.dispatchStyleChange({ state: { italic: true } });
  await expect.poll(() => heard.mock.calls.length).toBe(1);
  expect(heard.mock.lastCall?.[0].style.state).toEqual({ bold: false, italic: true });
});

test('a read-only note is not written in', async () => {
  editor = await startEditor('<vq-note><div>a</div></vq-note>', { rte: { active: false } });
  expect(editor.inEditMode()).toBe(false);
  expect(editor.execCommand('focus')).toBe(false);
  expect(editor.execCommand('editable', true)).toBe(false);
  expect(editor.execCommand('content', { content: '<vq-note>b</vq-note>', editableOnly: true })).toBe(false);
  // The text 'true' is taken as well as the boolean, and it opens the note to writing.
  editor.execCommand('active', 'true');
  expect(editor.inEditMode()).toBe(true);
});

test('after its cleanup an editor answers to nothing', async () => {
  editor = await startEditor('<vq-note><div>a</div></vq-note>');
  const heard = vi.fn();
  editor.on('delayedchange', heard);
  // afterEach calls cleanup on this editor once more, so a second call has to be harmless.
  editor.cleanup();
  // Fake timers come in only after the cleanup, so whatever the input event might still set off is
  // caught and run at once.
  vi.useFakeTimers();
  editor.field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  vi.runAllTimers();
  vi.useRealTimers();
  expect(heard).not.toHaveBeenCalled();
  expect(editor.execCommand('bold')).toBe(false);
  // Made without startEditor, on the page the first one leaves behind, to show that the old editor
  // doesn't stand in the way of a new one.
  const next = new Editor('vq-note', { rte: {} }, { plugins: createPlugins });
  next.setup();
  expect(next.inEditMode()).toBe(true);
  next.selection.placeCursorAtEnd();
  expect(next.execCommand('inserttext', 'b')).toBe(true);
  next.cleanup();
});

const grid = '<table><tr><td><div>a</div></td><td><div>b</div></td></tr></table>';

test.each([
  ['an item', '<ul><li><div>a</div></li></ul>'],
  ['a line with a check box', '<div><vq-todo checked="false"/>a</div>'],
  ['a cell', grid],
  ['code', '<div style="-vq-codeblock:true;"><div>a</div></div>'],
  ['a link', '<div><a href="https://a.example/">a</a></div>'],
  ['a line that reads like a list', '<div>1. a</div>'],
])('in %s the keys that Safari still tells of after a composed word do nothing', async (_, vqml) => {
  // A lone Shift writes nothing; write serves here just to start the editor and place the caret.
  await write(vqml, 'a', '{Shift}');
  const before = savedContent(editor);
  // `z` is sent with Control, so it stands for an undo; the others go without it.
  for (const key of ['Enter', 'Tab', 'Backspace', 'Escape', 'z'])
    expect(sendSafariKey(editor.field, key, { ctrlKey: key === 'z' }), key).toBe(true);
  expect(savedContent(editor)).toBe(before);
});

/**
 * One note with many kinds of line, empty ones and links at the end of a line among them, as keys
 * may act differently in each.
 */
const everyPlace = [
  '<h1>head</h1><div>one <a href="https://a.b/">link</a></div><div><b><a href="https://c.d/">bold</a></b> end</div>',
  '<ul><li><div>item <a href="https://e.f/">in it</a></div></li><li><div><br/></div></li></ul>',
  '<div><vq-todo checked="false"/>box</div><hr/><div style="-vq-codeblock:true;"><div>code</div></div>',
  '<table><tbody><tr><td><div>cell</div></td><td><div><br/></div></td></tr></tbody></table><div>last</div>',
].join('');
const keys = ['x', '.', ' ', '{Enter}', '{Backspace}', '{Delete}', '{Tab}', '{Shift>}{Enter}{/Shift}'];

test('a key that changes the note, wherever it is pressed, is told as a change', {
  timeout: 120_000,
}, async () => {
  const place = fc.record({ text: fc.nat(), offset: fc.nat(9), selects: fc.boolean() });
  // Samples are drawn once and not made smaller on failure, so the message of the check has to
  // carry the key, the place and the whole note.
  const presses = fc.sample(fc.tuple(place, fc.constantFrom(...keys)), 90);
  for (const [number, [{ text, offset, selects }, key]] of presses.entries()) {
    // Ninety presses share six editors. Within fifteen the changes pile up, so later keys also
    // meet notes that earlier ones have made.
    if (number % 15 === 0) {
      editor?.cleanup();
      editor = await startEditor(`<vq-note>${everyPlace}</vq-note>`);
      editor.field.focus();
    }
    const texts = textsIn(editor.field).filter(({ length }) => length);
    const at = texts[text % texts.length];
    // Most often at the end, where the page itself writes.
    const end = offset > 3 ? at.length : Math.min(offset, at.length);
    document.getSelection()?.setBaseAndExtent(at, selects ? 0 : end, at, end);
    const before = savedContent(editor);
    await userEvent.keyboard(key);
    // Asked before the content is fetched again, so that fetching it has no bearing on the answer.
    const isTold = editor.isModified();
    const isChanged = savedContent(editor) !== before;
    // Goes one way only: news without a visible change is allowed, a change without news is not.
    expect(isTold || !isChanged, `${key} at ${end} of “${at.data}” in ${before}`).toBe(true);
  }
});
