/*
 * Browser tests that run the code block, rule and outdent commands in a started editor and compare
 * the field's blocks, the saved content or measured positions. Each test opens its own note
 * through a helper that keeps the editor in a shared variable, which is cleaned up after the test.
 * Another helper turns the field into a list of strings, with code in square brackets and a rule
 * as three hyphens, so that one comparison covers text, order and kind.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';

import { renderedText } from '../information/renderedText';

let editor: Editor;
afterEach(() => editor?.cleanup());

/**
 * A caret text puts the cursor behind that text, so 'abc' in abcdef means between c and d; without
 * one it goes to the start.
 */
const open = async (content: string, caret?: string) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`);
  editor.field.focus();
  if (caret) placeCaret(editor, caret);
  else editor.selection.placeCursorAtStart();
};
/** The field's blocks: code in brackets. */
const blocks = () =>
  [...editor.field.children].map(block => {
    const text = renderedText(block as HTMLElement);
    if (block.matches('hr')) return '---';
    return block.matches('.vq-code') ? `[${text}]` : text;
  });

// The rows put the caret in the middle, at the end and in an empty paragraph. In each the block
// must have a paragraph above and below it, and running the command again must take away nothing
// but the code block itself.
test.each([
  ['abcdef', 'abc', ['abc', '[x]', 'def']],
  ['abc', 'abc', ['abc', '[x]', '']],
  ['<br />', undefined, ['', '[x]', '']],
])('a code block in %s at %s', async (content, caret, expected) => {
  await open(`<div>${content}</div>`, caret);
  expect(editor.execCommand('codeblock', undefined, undefined, true)).toBe(true);
  await userEvent.keyboard('x');
  expect(blocks()).toEqual(expected);
  expect(savedContent(editor)).toContain('-vq-codeblock: true');
  editor.execCommand('codeblock');
  expect(blocks()).toEqual(expected.map(text => text.replace(/[[\]]/g, '')));
});

test('selected lines become code, and code lines paragraphs', async () => {
  await open('<div>one</div><div>two <b>three</b></div><div>four</div>');
  const before = savedContent(editor);
  const [first, second] = editor.field.children;
  // The range ends with the second div, so 'four' stays out of the code, and the bold in the
  // second line becomes plain text.
  document.getSelection()!.setBaseAndExtent(first.firstChild!, 0, second, second.childNodes.length);
  editor.execCommand('codeblock');
  expect(blocks()).toContain('[one\ntwo three]');
  // The typed text must be a block of its own: after code is made from a selection, the caret
  // stands behind it.
  await userEvent.keyboard('text');
  expect(blocks()).toContain('text');
  // Takes back the typing, so that the code block is there for the second half of the test.
  editor.execCommand('undo');
  placeCaret(editor, 'three');
  expect(editor.queryCommandValue('codeblock')).toBe(true);
  expect(editor.queryCommandEnabled('insertunorderedlist')).toBe(false);
  editor.execCommand('codeblock');
  expect(blocks().filter(Boolean)).toEqual(['one', 'two three', 'four']);
  // One undo is for the unwrapping and one for the making of the block; then the saved note must
  // equal the one at the start.
  editor.execCommand('undo');
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(before);
});

test('code that becomes text keeps its indents and its line breaks', async () => {
  await open(
    '<div>a</div><div style="-vq-codeblock: true;"><div>if x:</div><div>    y  = 1</div></div><div>b</div>',
    'y',
  );
  // The line breaks behind y, so the blanks before the equals sign begin a line of their own and
  // must survive there.
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  editor.execCommand('codeblock');
  expect(editor.field.querySelector('.vq-code')).toBeNull();
  // Blanks may have become no-break spaces on leaving the block, so both count as equal.
  expect(renderedText(editor.field).replaceAll('\u00a0', ' ')).toBe('a\nif x:\n    y\n  = 1\nb');
});

// A paragraph with text is split around the rule, while an empty one gives way to it, which leaves
// two blocks and not three.
test.each([
  ['<div>abcdef</div>', 'abc', ['abc', '---', 'xdef']],
  ['<div><br /></div>', undefined, ['---', 'x']],
])('a rule in %s', async (content, caret, expected) => {
  await open(content, caret);
  expect(editor.execCommand('inserthorizontalrule', undefined, undefined, true)).toBe(true);
  await userEvent.keyboard('x');
  expect(blocks()).toEqual(expected);
});

// Both rows end alike: in the first the rule goes between the nested block and c, in the second it
// takes the place of the empty block there. The typed x lands before c, where the caret was put.
test.each(['', '<div><br></div>'])(
  'a rule in nested blocks goes below them, in place of "%s"',
  async empty => {
    await open('<div>ab</div>');
    editor.field.innerHTML = `<div><div>ab</div></div>${empty}<div>c</div>`;
    document.getSelection()!.collapse(editor.field.querySelector(':scope > div > div')!.firstChild, 1);
    editor.execCommand('inserthorizontalrule');
    await userEvent.keyboard('x');
    expect(blocks()).toEqual(['ab', '---', 'xc']);
  },
);

// Margins add up: two quotes of 40px give 80px, and a quote around a line with 10px gives 50px.
// The quote with two lines gives a single element with 40px, not one for each line.
test('quotes that only indent become margins', async () => {
  const quote = (content: string) => `<blockquote style="margin-left: 40px;">${content}</blockquote>`;
  await open(
    `${quote(quote('<div>a</div>'))}${quote('<div style="margin-left: 10px;">b</div>')}${quote('<div>c</div><div>d</div>')}`,
  );
  expect(
    [...editor.field.querySelectorAll('div')]
      .filter(({ style }) => style.marginLeft)
      .map(({ style }) => style.marginLeft),
  ).toEqual(['80px', '50px', '40px']);
});

test.each([
  ['in an older note', '<blockquote style="margin-left: 40px;"><div>one</div><div>two</div></blockquote>'],
  ['by Shift and Enter', '<div style="margin-left: 40px;">one<br />two</div>'],
])('of lines that were indented together %s, one can be outdented', async (_, content) => {
  await open(content, 'two');
  expect(editor.execCommand('outdent', undefined, undefined, true)).toBe(true);
  // Only innermost divs are measured, so a wrapper left around both lines does not count as a
  // line.
  const [one, two] = [...editor.field.querySelectorAll('div:not(:has(div))')].map(
    line => line.getBoundingClientRect().left,
  );
  // The line with the caret must stand 40 pixels further left than the other, so they no longer
  // share one indent.
  expect(one - two).toBe(40);
});

test('a code block in an empty first line keeps a line above it', async () => {
  await open('<div><br /></div><div>text</div>');
  // The selection is set on the field itself, before its first child, and not inside the
  // paragraph.
  editor.selection.select(editor.field, 0);
  editor.execCommand('codeblock');
  expect(blocks()).toEqual(['', '[]', '', 'text']);
  expect(savedContent(editor)).toMatch(/^<div><br \/><\/div><div style/);
});

// The line comes from createCodeBlock, which adds a paragraph when it is given no nodes.
test('a stored code block without lines has an empty one', async () => {
  await open('<div>a</div><div style="-vq-codeblock: true;"></div>');
  expect(editor.field.querySelector('.vq-code')?.innerHTML).toBe('<div><br></div>');
});
