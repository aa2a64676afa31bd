import { createEditor, type Descendant, Editor as Slates, Transforms } from 'slate';
import { withReact } from 'slate-react';
import { expect, test } from 'vitest';
import { withSerializer } from './Editor';
import type { RichTextEditor } from './RichTextEditor';
import { readDocument } from './readRichText';
import { removeMarks, toggleBlock, toggleMark } from './richTextCommands';
import { getRichtextStatus } from './richTextStatus';

/** An editor with all of its text selected, or the caret at the end. */
function edit(html: string, isCaret = false): RichTextEditor {
  const editor = withSerializer(withReact(createEditor() as RichTextEditor) as RichTextEditor);
  editor.children = readDocument(html) as Descendant[];
  Transforms.select(editor, isCaret ? Slates.end(editor, []) : []);
  return editor;
}
const htmlOf = (editor: RichTextEditor) => editor.serializing().html.replaceAll(" style='margin: 0;'", '');

test('bold comes to all of a mixed text, then leaves it', () => {
  const editor = edit('<p><strong>a</strong>b</p>');
  toggleMark(editor, 'bold');
  expect(htmlOf(editor)).toBe('<p><strong>ab</strong></p>');
  toggleMark(editor, 'bold');
  expect(htmlOf(editor)).toBe('<p>ab</p>');
});

test('a colour replaces another and is never switched off by choosing it again', () => {
  const editor = edit('<p><span style="color: red">a</span></p>');
  for (const _ of 'ab') toggleMark(editor, 'color', '#0056FF');
  expect(htmlOf(editor)).toBe("<p><span style='color: #0056FF'>a</span></p>");
  expect(getRichtextStatus(editor).textColor).toBe('#0056FF');
});

test.each([
  ['a list of paragraphs', '<p>a</p><p>b</p>', 'bulleted-list', '<ul><li>a</li><li>b</li></ul>'],
  ['paragraphs of a list again', '<ul><li>a</li><li>b</li></ul>', 'bulleted-list', '<p>a</p><p>b</p>'],
  ['the other kind of list', '<ul><li>a</li></ul>', 'numbered-list', '<ol><li>a</li></ol>'],
  ['a heading, out of its list', '<ul><li>a</li></ul>', 'h1', '<h1>a</h1>'],
])('makes %s', (_, html, format, expected) => {
  const editor = edit(html);
  toggleBlock(editor, format);
  expect(htmlOf(editor)).toBe(expected);
});

test('an alignment goes to every paragraph, wherever the caret stands', () => {
  const editor = edit('<p>a</p><p>b</p>', true);
  toggleBlock(editor, 'center');
  expect(editor.children.map(block => 'align' in block && block.align)).toEqual(['center', 'center']);
  expect(getRichtextStatus(editor).textAlignment).toBe('center');
});

test('formats for the next letters show at once', () => {
  const editor = edit('<p>a</p>', true);
  toggleMark(editor, 'bold');
  toggleMark(editor, 'color', 'rgb(255, 0, 0)');
  expect(getRichtextStatus(editor)).toMatchObject({
    isTextBold: true,
    isTextItalic: false,
    textColor: '#ff0000',
  });
});

test('a new line in an empty list item starts as a plain paragraph', () => {
  const editor = edit('<ul><li>a</li><li><strong></strong></li></ul>', true);
  removeMarks(editor);
  editor.insertText('b');
  expect(htmlOf(editor)).toBe('<ul><li>a</li></ul><p>b</p>');
});
