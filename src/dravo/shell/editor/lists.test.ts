/*
 * Runs list and indent commands, and the keys that do the same, on small notes and compares the
 * saved markup. Most tests load a note, put the caret behind a given text, act, and read the
 * content back; several then type a letter, which shows where the caret ended up, or undo to show
 * that the first state returns. Where a list ends the note, an empty line may be added behind it,
 * so the comparisons strip one such line from the end.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

const start = async (content: string, caretAfter: string) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`);
  editor.field.focus();
  placeCaret(editor, caretAfter);
};

/**
 * Joins one item per text, each with a single line: items('a', 'b') gives two li elements with a
 * div in each.
 */
const items = (...texts: string[]) => texts.map(text => `<li><div>${text}</div></li>`).join('');
const abc = `<ul>${items('a', 'b', 'c')}</ul>`;

// Columns: name, content before, text the caret stands behind, command, content after. Taking "b"
// out of a list of three splits it, so "a" and "c" end up in lists of their own. Moving an item
// out leaves its later siblings nested below it: with b, c, d inside, moving "c" out puts "d" in a
// new inner list after it.
test.each([
  ['a paragraph into a list', '<div>a</div>', 'a', 'insertunorderedlist', `<ul>${items('a')}</ul>`],
  [
    'a paragraph into the list before it',
    `<ul>${items('a')}</ul><div>b</div>`,
    'b',
    'insertunorderedlist',
    `<ul>${items('a', 'b')}</ul>`,
  ],
  [
    'an item out of its list',
    abc,
    'b',
    'insertunorderedlist',
    `<ul>${items('a')}</ul><div>b</div><ul>${items('c')}</ul>`,
  ],
  ['a list into one of the other kind', abc, 'b', 'insertorderedlist', `<ol>${items('a', 'b', 'c')}</ol>`],
  [
    'a list with markers of its own into one of the other kind',
    '<ul style="list-style-type: square;"><li style="list-style-type: disc;"><div>a</div></li></ul>',
    'a',
    'insertorderedlist',
    `<ol>${items('a')}</ol>`,
  ],
  [
    'an item with a marker of its own out into a list of the other kind',
    `<ol>${items('a')}<ul><li style="list-style-type: circle;"><div>b</div></li></ul></ol>`,
    'b',
    'outdent',
    `<ol>${items('a', 'b')}</ol>`,
  ],
  ['an item in', abc, 'b', 'indent', `<ul>${items('a')}<ul>${items('b')}</ul>${items('c')}</ul>`],
  [
    'an item out',
    `<ul>${items('a')}<ul>${items('b', 'c', 'd')}</ul></ul>`,
    'c',
    'outdent',
    `<ul>${items('a')}<ul>${items('b')}</ul>${items('c')}<ul>${items('d')}</ul></ul>`,
  ],
  ['a paragraph in', '<div>a</div>', 'a', 'indent', '<div style="margin-left: 40px;">a</div>'],
])('%s', async (_, before, caret, command, after) => {
  await start(before, caret);
  expect(editor.execCommand(command, undefined, undefined, true)).toBe(true);
  expect(savedContent(editor)).toBe(after);
  // Typing shows that the caret stayed behind the same text: for caret "b", the expected content
  // has "b!" in place of "b".
  await userEvent.keyboard('!');
  // A note that ends in a list gets a line to go on in.
  expect(savedContent(editor).replace(/<div><br \/><\/div>$/, '')).toBe(
    after.replace(`>${caret}<`, `>${caret}!<`),
  );
  // One undo for the typed mark and one for the command, so each has to be its own step in the
  // history.
  editor.execCommand('undo');
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(before);
});

// Columns: name, caret, keys, content after, all starting from the list a, b, c. The Backspace row
// goes step by step: "x" is typed on a second line, the arrow puts the caret before it, Backspace
// joins the lines to "cx" with the caret between, and "y" makes "cyx". In the last row the first
// Shift and Tab turns "b" into a paragraph; the second has nothing left to move and must not take
// the focus out of the note.
test.each([
  ['Enter parts an item', 'a', '{Enter}x', `<ul>${items('a', 'x', 'b', 'c')}</ul>`],
  ['Enter in an empty item leaves the list', 'c', '{Enter}{Enter}x', `${abc}<div>x</div>`],
  [
    'Shift and Enter start a line in the item',
    'a',
    '{Shift>}{Enter}{/Shift}x',
    `<ul><li><div>a</div><div>x</div></li>${items('b', 'c')}</ul>`,
  ],
  [
    'Backspace before a further line of an item joins it to the one above',
    'c',
    '{Shift>}{Enter}{/Shift}x{ArrowLeft}{Backspace}y',
    `<ul>${items('a', 'b', 'cyx')}</ul>`,
  ],
  [
    'Tab moves an item in, Shift and Tab out again',
    'b',
    '{Tab}x{Shift>}{Tab}{/Shift}y',
    `<ul>${items('a', 'bxy', 'c')}</ul>`,
  ],
  [
    'Shift and Tab once more than the list is deep stay in the note',
    'b',
    '{Shift>}{Tab}{Tab}{/Shift}x',
    `<ul>${items('a')}</ul><div>bx</div><ul>${items('c')}</ul>`,
  ],
])('%s', async (_, caret, keys, after) => {
  await start(abc, caret);
  await userEvent.keyboard(keys);
  // Whoever writes slowly gets a line behind the list.
  expect(savedContent(editor).replace(/<div><br \/><\/div>$/, '')).toBe(after);
});

const numbered = `<ol>${items('a', 'b', 'c')}</ol>`;
const twoLines = '<li><div>a</div><div>b</div></li>';

// The brackets mark the selected lines. Selecting only "b" and "c" still changes the kind of the
// whole list, "a" included, whereas asking for the kind it already has turns the selected items
// into paragraphs. A bulleted list, a paragraph and a numbered list selected together become one
// list.
test.each([
  ['‹a b c›', abc, 'insertorderedlist', numbered],
  ['‹a b c›', numbered, 'insertunorderedlist', abc],
  ['a ‹b c›', abc, 'insertorderedlist', numbered],
  ['‹a b c›', abc, 'insertunorderedlist', '<div>a</div><div>b</div><div>c</div>'],
  ['‹a b›', `<ul>${twoLines}</ul>`, 'insertorderedlist', `<ol>${twoLines}</ol>`],
  [
    '‹a b c›',
    `<ul>${items('a')}</ul><div>b</div><ol>${items('c')}</ol>`,
    'insertorderedlist',
    `<ol>${items('a', 'b', 'c')}</ol>`,
  ],
])('of the lines %s of %s, %s makes one list or none', async (selection, before, command, after) => {
  editor = await startEditor(`<vq-note>${before}</vq-note>`);
  // Finds the letters next to the brackets: 'a ‹b c›' gives "b" and "c". Each match fills only one
  // of the two groups, so the other is undefined and gets skipped.
  const ends = [...selection.matchAll(/‹(\w)|(\w)›/g)].map(([, from, to]) => from ?? to);
  placeCaret(editor, ends[0], 'before');
  // Read before the caret is placed again, since that moves the selection this range comes from.
  const { startContainer } = editor.getRange()!;
  placeCaret(editor, ends[1]);
  const { endContainer } = editor.getRange()!;
  // Offsets 0 and 1 enclose the end lines fully, as each text is a single letter.
  document.getSelection()!.setBaseAndExtent(startContainer, 0, endContainer, 1);
  editor.execCommand(command, undefined, undefined, true);
  expect(savedContent(editor).replace(/<div><br \/><\/div>$/, '')).toBe(after);
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(before);
});

test('a numbered list that an empty line parts is one again when that goes', async () => {
  await start(numbered, 'a');
  // The first Enter makes an empty item, the second turns it into a line that parts the list, and
  // Backspace takes that line away. "x" then lands behind "a", and "b" and "c" belong to the same
  // list again.
  await userEvent.keyboard('{Enter}{Enter}{Backspace}x');
  expect(savedContent(editor).replace(/<div><br \/><\/div>$/, '')).toBe(`<ol>${items('ax', 'b', 'c')}</ol>`);
});

test('bold goes on in the next item', async () => {
  await start('<ul><li><div><b>a</b></div></li></ul>', 'a');
  await userEvent.keyboard('{Enter}b');
  expect(editor.field.querySelectorAll('li')).toHaveLength(2);
  // Looks at the computed weight where the caret stands, so it doesn't matter which markup makes
  // the text bold.
  const text = document.getSelection()!.anchorNode!.parentElement!;
  expect(getComputedStyle(text).fontWeight).toBe('700');
});

/**
 * Text directly in a quote or a cell, with no div around it, leaves the commands no line element
 * to work on.
 */
const lineless = '<blockquote>ab<i>cd</i></blockquote>';
const cells = '<table><tr><td>ab</td><td>cd</td></tr></table>';

test.each([
  [lineless, 'a', 'indent', 'aXbcd'],
  [lineless, 'a', 'insertunorderedlist', 'aXbcd'],
  [cells, 'a', 'indent', 'aXbcd'],
  [cells, 'a', 'inserttodo', 'aXbcd'],
])(
  'in %s, which has no lines, what is written after %s and %s stands there',
  async (note, caret, name, text) => {
    await start(note, caret);
    editor.execCommand(name, undefined, undefined, true);
    await userEvent.keyboard('X');
    // Loads the saved content back in, so the letter must be in its place in what is stored and
    // not just on the page.
    editor.execCommand('content', { type: 'vqml', content: savedContent(editor) });
    expect(editor.field.textContent).toBe(text);
    // The text of the whole note could be right with the "X" in the wrong place; this checks that
    // it stands in the quote or the first cell.
    const holder = note.includes('quote') ? 'blockquote' : 'td';
    expect(editor.field.querySelector(holder)?.textContent).toMatch(/^aXb/);
  },
);

test.each(['insertunorderedlist', 'indent'])(
  '%s on a whole note moves the lines in a table, and not its handles',
  async name => {
    await start(`<div>1</div>${cells}<div>2</div>`, 'ab');
    // Queries afresh at each call, so polling sees handles that are drawn later, and the last
    // check sees those on the page after the command.
    const handles = () => editor.field.querySelectorAll<HTMLElement>('.handles > .handle');
    // They come with the caret.
    await expect.poll(() => handles().length).toBe(3);
    // The handles live inside the field, so selecting all its children selects them along with the
    // lines.
    document.getSelection()!.selectAllChildren(editor.field);
    editor.execCommand(name, undefined, undefined, true);
    expect(editor.field.querySelector('td li, td [style*="margin-left"]')).not.toBeNull();
    expect(Array.from(handles(), ({ style }) => style.marginLeft)).toEqual(['', '', '']);
  },
);
