/*
 * Checks what one undo takes back. A case starts an editor with a caret, works it by keys,
 * commands or an input method, and then undoes step by step, comparing either the bare text or the
 * saved content. Some cases also ask queryCommandValue for undo, which must be false once the
 * start is reached, so that a step too many is noticed as well as one too few. The helpers share
 * the editor variable, which start must fill before press, run or text is used.
 */
import { afterEach, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

const press = (keys: string) => userEvent.keyboard(keys);
const run = (name: string, value?: unknown) => editor.execCommand(name, value, undefined, true);
/**
 * Every run of tags and white space becomes one space, so two lines read as one two. A tag in the
 * middle of a word parts it as well.
 */
const text = () =>
  savedContent(editor)
    .replace(/(?:<[^>]*>|\s)+/g, ' ')
    .trim();

/** By an input method. */
async function compose(meanwhile: () => unknown): Promise<void> {
  // The composition is replaced as it grows, from n to ni, and then committed as 你. What happens
  // meanwhile runs after each stage, so a wait of 1100 ms comes twice, and still the word must be
  // a single step.
  for (const text of ['n', 'ni']) {
    await cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
    await meanwhile();
  }
  await cdp().send('Input.insertText', { text: '你' });
}

const start = async (content: string, caret: string) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`);
  editor.field.focus();
  placeCaret(editor, caret);
};

const table = '<table><tr><td><div>x</div></td></tr></table>';
const grid = '<table><tr><td><div>x</div></td><td><div>y</div></td></tr></table>';
const lines = '<div>one</div><div>two</div>';

// Each row gives the texts from the newest state back to the start, with one undo between
// neighbours.
test.each<[string, () => Promise<unknown>, string[]]>([
  [
    'text written over',
    () => press('ab{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}c'),
    ['onec two', 'oneab two', 'one two'],
  ],
  [
    'a selection over lines',
    () => press('ab{Shift>}{ArrowDown}{/Shift}c'),
    ['oneabc', 'oneab two', 'one two'],
  ],
  [
    'text at two places',
    async () => {
      await press('ab');
      await userEvent.click(editor.field.lastElementChild!);
      await press('{End}c');
    },
    ['oneab twoc', 'oneab two', 'one two'],
  ],
  [
    'text at a second place, where the caret stands while others write,',
    async () => {
      await press('ab');
      await userEvent.click(editor.field.lastElementChild!);
      await press('{End}');
      editor.dispatchChange(true);
      await press('c');
    },
    ['oneab twoc', 'oneab two', 'one two'],
  ],
  [
    'text in another line than a deletion',
    async () => {
      await press('{Backspace}');
      await userEvent.click(editor.field.lastElementChild!);
      await press('{End}c');
    },
    ['on twoc', 'on two', 'one two'],
  ],
  [
    'what is deleted letter by letter',
    async () => {
      // Six times Backspace takes the 3 letters of two, the line break and then ab. All of it
      // comes back with one undo, while the writing of ab remains a step of its own.
      await press('ab');
      await userEvent.click(editor.field.lastElementChild!);
      await press(`{End}${'{Backspace}'.repeat(6)}`);
    },
    ['one', 'oneab two', 'one two'],
  ],
  ['text behind an arrow', () => press('ab{ArrowLeft}c'), ['oneacb two', 'oneab two', 'one two']],
  [
    'Enter over lines',
    () => press('ab{Shift>}{ArrowDown}{/Shift}{Enter}c'),
    ['oneab c', 'oneab two', 'one two'],
  ],
  ['a line', () => press('a{Enter}b'), ['onea b two', 'onea two', 'one two']],
  [
    'a word that is composed while a file arrives',
    () => compose(() => run('resources', { action: 'update', hash: 'aa', state: 'loading' })),
    ['one你 two', 'one two'],
  ],
  [
    'a word whose sign takes long to find',
    () => compose(() => new Promise(resolve => setTimeout(resolve, 1100))),
    ['one你 two', 'one two'],
  ],
])('%s is taken back for itself', async (_, write, states) => {
  await start(lines, 'one');
  await write();
  // An undo also follows the last state, where nothing should be left to take back.
  for (const state of states) {
    expect(text()).toBe(state);
    editor.execCommand('undo');
  }
  expect(editor.queryCommandValue('undo')).toBe(false);
});

test('a word written after Tab in a list is taken back without the item’s new level', async () => {
  await start('<ul><li><div>one</div></li><li><div>two</div></li></ul>', 'two');
  await press('{Tab}');
  // Taken between Tab and the letter: the undo has to stop here and not go on to the old level.
  const moved = savedContent(editor);
  await press('a');
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(moved);
});

test.each([
  [
    'a letter over a line and a table',
    `${lines}${table}<div>three</div>`,
    'two',
    '{Shift>}{ArrowDown}{ArrowDown}{/Shift}c',
  ],
  [
    'a letter over selected cells',
    `${grid}<div>three</div>`,
    'x',
    '{Shift>}{ArrowRight}{ArrowRight}{/Shift}c',
  ],
  ['Enter over an item', `<ul><li><div>x</div></li></ul>${lines}`, 'x', '{Shift>}{Home}{/Shift}{Enter}'],
  [
    'Enter over code',
    '<div style="-vq-codeblock:true;"><div>x</div><div>y</div></div>',
    'y',
    '{Shift>}{ArrowUp}{/Shift}{Enter}',
  ],
])('%s is one step', async (_, content, caret, keys) => {
  await start(content, caret);
  const before = text();
  await press(keys);
  // Makes sure that the keys did something, or the comparison after the undo would prove nothing.
  expect(text()).not.toBe(before);
  editor.execCommand('undo');
  expect(text()).toBe(before);
  expect(editor.queryCommandValue('undo')).toBe(false);
});

test('a letter over lines that are selected from a link’s end on is one step', async () => {
  await start('<div><a href="https://a.example/">one</a> two</div><div>three</div>', 'one');
  const [link, last] = ['a', 'div + div'].map(each => editor.field.querySelector(each)!.firstChild!);
  // Offset 3 lies behind one but still inside the link's text, and offset 2 leaves ree of three.
  document.getSelection()!.setBaseAndExtent(link, 3, last, 2);
  await press('c');
  expect(text()).toBe('one c ree');
  editor.execCommand('undo');
  expect(text()).toBe('one two three');
});

test('all that is made bold right after it was written is plain first', async () => {
  await start(lines, 'one');
  await press('ab{Control>}ab{/Control}');
  // Either way of marking bold will do.
  expect(savedContent(editor)).toMatch(/bold|<b>/);
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe('<div>oneab</div><div>two</div>');
});

test.each<[string, string, string, () => unknown]>([
  ['outdent', lines, 'one', () => run('outdent')],
  ['justifyleft', '<div style="text-align: left;">one</div>', 'one', () => run('justifyleft')],
  ['justifyleft, plain', lines, 'one', () => run('justifyleft')],
  [
    'justifycenter in code',
    '<div style="-vq-codeblock:true;"><div>one</div></div>',
    'one',
    () => run('justifycenter'),
  ],
  ['simpletext', lines, 'one', () => run('simpletext')],
  ['paragraph', lines, 'one', () => run('paragraph')],
  ['selecting a table', `<div>one</div><div><br /></div>${table}`, 'one', () => press('{ArrowDown}{Delete}')],
  ['tableborderwidth', table.replace('x', 'one'), 'one', () => run('tableborderwidth', 1)],
])('%s, where it changes nothing, is no step, and redo stays', async (_, content, caret, change) => {
  await start(content, caret);
  // A letter that is written and undone leaves something to redo. The change that follows must
  // neither add a step nor throw that away, which the last two expectations test.
  await press('a');
  editor.execCommand('undo');
  const before = text();
  await change();
  expect(text()).toBe(before);
  expect(editor.queryCommandValue('undo')).toBe(false);
  editor.execCommand('redo');
  expect(text()).toContain('onea');
});

test.each(['<div><b>one</b>two</div>', '<div>one<b>two</b></div>'])(
  'a line break between bold and plain text can be taken back: %s',
  async content => {
    await start(content, 'one');
    const before = savedContent(editor);
    await press('{Shift>}{Enter}{/Shift}');
    // Shows that the break has really come, before its undo is compared with the start.
    expect(savedContent(editor)).not.toBe(before);
    run('undo');
    expect(savedContent(editor)).toBe(before);
  },
);

test('what is done as one step is undone alone, whoever tells of it', async () => {
  await start('<div>a</div>', 'a');
  await press('b');
  // The letter is appended straight to the DOM, without a key or a command. Undo must take c and
  // leave the b that was typed just before.
  editor.undoRedo!.asOneStep(() => editor.field.firstElementChild!.append('c'));
  const written = text();
  run('undo');
  expect([written, text()]).toEqual(['abc', 'ab']);
});

test('a word that the keyboard has corrected comes back with the caret behind it', async () => {
  await start(lines, 'one');
  await press(' teh');
  // The caret stands right behind teh, so the word begins 3 before startOffset.
  const { startContainer, startOffset } = editor.getRange()!;
  const word = startContainer as Text;
  // In one turn, as iOS does it.
  getSelection()!.setBaseAndExtent(word, startOffset, word, startOffset - 3);
  // Events made by a script don't edit anything, so the replacement is done by hand between
  // beforeinput and input.
  const event = { inputType: 'insertReplacementText', bubbles: true };
  editor.field.dispatchEvent(new InputEvent('beforeinput', event));
  word.replaceData(startOffset - 3, 3, 'the');
  getSelection()!.collapse(word, startOffset);
  editor.field.dispatchEvent(new InputEvent('input', event));
  expect(text()).toBe('one the two');
  run('undo');
  // The x shows where the undo has put the caret: behind teh, not before it or at the line's end
  // by chance.
  await press('x');
  expect(text()).toBe('one tehx two');
});
