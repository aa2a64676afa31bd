/*
 * Runs the formatting commands on real editors and compares the html, the status for the buttons,
 * or the look of each letter. The fixed cases set up a document and a selection, run a command or
 * two and read the result. The random test runs rows of commands on one document, so each starts
 * from what the last one left, and checks both what had to change and what had to stay. The last
 * test types over several turns and then undoes.
 */
import fc from 'fast-check';
import { createEditor, type Descendant, Element, Node, Editor as Slates, Transforms } from 'slate';
import { withReact } from 'slate-react';
import { expect, test } from 'vitest';
import { edit as open, place, richTexts, select } from '../testing/anyRichText';
import { Editor, withSerializer } from './Editor';
import type { RichTextEditor } from './RichTextEditor';
import { readDocument } from './readRichText';
import { removeMarks, toggleBlock, toggleMark } from './richTextCommands';
import { getRichtextStatus } from './richTextStatus';
import { allLetters, offsetOf } from './textOffsets';

/** An editor with all of its text selected, or the caret at the end. */
function edit(html: string, isCaret = false): RichTextEditor {
  const editor = withSerializer(withReact(createEditor() as RichTextEditor) as RichTextEditor);
  editor.children = readDocument(html) as Descendant[];
  // The empty path stands for the whole document, so the selection runs from its first text to its
  // last.
  Transforms.select(editor, isCaret ? Slates.end(editor, []) : []);
  return editor;
}
/**
 * Only the plain margin goes; a block with an alignment has a longer style and would keep it.
 */
const htmlOf = (editor: RichTextEditor) => editor.serializing().html.replaceAll(" style='margin: 0;'", '');

test('bold comes to all of a mixed text, then leaves it', () => {
  const editor = edit('<p><strong>a</strong>b</p>');
  // The b isn't bold, so the mark counts as inactive and is added. The second call finds it
  // everywhere and removes it.
  toggleMark(editor, 'bold');
  expect(htmlOf(editor)).toBe('<p><strong>ab</strong></p>');
  toggleMark(editor, 'bold');
  expect(htmlOf(editor)).toBe('<p>ab</p>');
});

test('a colour replaces another and is never switched off by choosing it again', () => {
  const editor = edit('<p><span style="color: red">a</span></p>');
  // The loop just runs twice. With a value given, toggleMark adds the mark without asking whether
  // it is active.
  for (const _ of 'ab') toggleMark(editor, 'color', '#0056FF');
  expect(htmlOf(editor)).toBe("<p><span style='color: #0056FF'>a</span></p>");
  expect(getRichtextStatus(editor).textColor).toBe('#0056FF');
});

test('a colour that is taken away leaves none, whatever had one', () => {
  const editor = edit('<p><span style="color: red">a</span>b</p>');
  // The b has no colour, so the mark isn't active throughout; it still goes, because a colour
  // without a value can only be removed.
  toggleMark(editor, 'color');
  expect([htmlOf(editor), getRichtextStatus(editor).textColor]).toEqual(['<p>ab</p>', '']);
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
  // The caret is behind the b, so the alignment of the first paragraph shows that the selection
  // plays no part.
  const editor = edit('<p>a</p><p>b</p>', true);
  toggleBlock(editor, 'center');
  expect(editor.children.map(block => 'align' in block && block.align)).toEqual(['center', 'center']);
  expect(getRichtextStatus(editor).textAlignment).toBe('center');
});

test('formats for the next letters show at once', () => {
  const editor = edit('<p>a</p>', true);
  toggleMark(editor, 'bold');
  // At a caret this adds to the marks kept for the next letters, so bold must survive it. The
  // status turns 255, 0, 0 into ff, 00, 00.
  toggleMark(editor, 'color', 'rgb(255, 0, 0)');
  expect(getRichtextStatus(editor)).toMatchObject({
    isTextBold: true,
    isTextItalic: false,
    textColor: '#ff0000',
  });
});

test('a new line in an empty list item starts as a plain paragraph', () => {
  // The caret stands in the empty item. Since it is in a list, removeMarks also makes the line a
  // paragraph, which leaves the list.
  const editor = edit('<ul><li>a</li><li><strong></strong></li></ul>', true);
  removeMarks(editor);
  editor.insertText('b');
  expect(htmlOf(editor)).toBe('<ul><li>a</li></ul><p>b</p>');
});

/** Each letter with its marks and what it stands in. */
function lookOf(editor: RichTextEditor) {
  // One entry for each letter, not for each text: commands split and join texts, and the entries
  // can still be compared one by one.
  return [...Node.texts(editor)].flatMap(([{ text, ...marks }, path]) => {
    const blocks = [...Node.ancestors(editor, path)].flatMap(([node]) =>
      Element.isElement(node) ? [(node as { type?: string }).type] : [],
    );
    const start = offsetOf(editor, { path, offset: 0 });
    return [...text].map((letter, i) => ({ letter, at: start + i, marks, blocks: blocks.join() }));
  });
}

test('marks and lines change where the selection is, and nothing else does; what is stored reads the same', () => {
  const mark = fc.constantFrom('bold', 'italic', 'underline', 'color');
  const block = fc.constantFrom('h1', 'paragraph', 'bulleted-list', 'numbered-list');
  const commands = fc.array(fc.record({ command: fc.oneof(mark, block), from: place, to: place }), {
    minLength: 1,
    maxLength: 6,
    size: 'max',
  });
  fc.assert(
    fc.property(richTexts, commands, (html, row) => {
      const editor = open(html);
      // Tidies the whole document first, or the first command would be blamed for changes that
      // normalizing makes.
      Slates.normalize(editor, { force: true });
      for (const { command, from, to } of row) {
        select(editor, from, to);
        const { anchor, focus } = editor.selection!;
        // A selection may run backwards. The ends are sorted as numbers, since by default 10 would
        // come before 9.
        const [start, end] = [offsetOf(editor, anchor), offsetOf(editor, focus)].sort((a, b) => a - b);
        const letters = allLetters(editor.children);
        const before = lookOf(editor);
        const isMark = ['bold', 'italic', 'underline', 'color'].includes(command);
        if (isMark) toggleMark(editor, command, command === 'color' ? 'red' : '');
        else toggleBlock(editor, command);
        // Must hold before the looks are compared: it makes entry i the same letter before and
        // after.
        expect(allLetters(editor.children), command).toBe(letters);
        const after = lookOf(editor);
        // In two lines "ab" and "cd", a start of 4 finds the line feed at 2, so the line starts at
        // 3. Without one before it, -1 + 1 gives 0.
        const lineStart = letters.lastIndexOf('\n', start - 1) + 1;
        // The added line feed gives the last line an end, too.
        const lineEnd = `${letters}\n`.indexOf('\n', end);
        const selected = after.filter(({ at }) => at >= start && at < end);
        if (isMark)
          expect(new Set(selected.map(({ marks }) => Reflect.get(marks, command))).size <= 1).toBe(true);
        for (const [i, { at, marks, blocks }] of after.entries()) {
          const was = before[i];
          // A mark may touch only the selected letters, a block type the whole of each line that
          // the selection reaches.
          const isIn = isMark ? at >= start && at < end : at >= lineStart && at < lineEnd;
          if (isMark || !isIn) expect(blocks, command).toBe(was.blocks);
          // Setting the command's own mark to 0 on both sides leaves the other marks to be
          // compared.
          if (isMark && isIn) expect({ ...marks, [command]: 0 }).toEqual({ ...was.marks, [command]: 0 });
          else expect(marks, command).toEqual(was.marks);
        }
        expect(lookOf(open(editor.serializing().html)), 'read again').toEqual(after);
      }
    }),
    { numRuns: 100 },
  );
});

test('words that have replaced others of several formats are one step', async () => {
  const editor = new Editor().baseEditor!;
  const html = '<p>a<strong>b</strong>c</p>';
  editor.children = readDocument(html) as Descendant[];
  Transforms.select(editor, []);
  // The first letter replaces three texts at once; the others only follow it. Within a single turn
  // the history would join them anyway.
  for (const letter of 'xyz') {
    editor.insertText(letter);
    // Each key comes in a turn of its own.
    await new Promise(resolve => setTimeout(resolve));
  }
  // A single undo has to bring back the old words with their formats, not just take away the z.
  editor.undo();
  expect(htmlOf(editor)).toBe(html);
});
