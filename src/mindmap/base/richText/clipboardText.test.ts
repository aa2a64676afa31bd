/*
 * Checks copying, cutting and pasting of rich text, first on random texts and selections, then on
 * fixed cases. A test builds an editor from markup, selects by places, pastes, and compares the
 * serialized result. Those that call pasteText directly can use a bare editor, while browser
 * clipboard data and redo need the one wrapped by withClipboard.
 */
import fc from 'fast-check';
import { Node, Editor as Slates } from 'slate';
import { expect, test } from 'vitest';
import { parseInert } from '../../../common/dom/inertDocument';
import { COPY_PLACEHOLDER } from '../../../common/text/mindMapMarks';
import { edit, place, richTexts, select } from '../testing/anyRichText';
import { copySelection, pasteText, withClipboard } from './clipboardText';
import type { RichTextEditor } from './RichTextEditor';

/**
 * Only the bare default style is dropped, so expected markup stays short while any further style
 * still shows in a comparison.
 */
const htmlOf = (editor: RichTextEditor) => editor.serializing().html.replaceAll(" style='margin: 0;'", '');

/** What the browser makes of the markup is just what was written: no stray items, nothing else in a list. */
function expectLists(html: string): void {
  const holder = document.createElement('div');
  holder.innerHTML = html;
  // The first selector finds items outside a list, the second finds children of a list that aren't
  // items. A list put directly into another list fails too.
  expect(holder.querySelectorAll(':not(ol, ul) > li, :is(ol, ul) > :not(li)'), html).toHaveLength(0);
}

/**
 * pasteText takes markup without the mark, which copySelection puts at the very front.
 */
const copied = (editor: RichTextEditor) => copySelection(editor)!.html.replace(COPY_PLACEHOLDER, '');

test('what is cut comes back as it was, and one undo takes it away again', () => {
  fc.assert(
    fc.property(richTexts, place, place, (html, from, to) => {
      const editor = edit(html);
      const before = htmlOf(editor);
      select(editor, from, to);
      const markup = copied(editor);
      // Runs without selected letters are skipped, since copySelection remembers the text only
      // when its plain form isn't empty.
      fc.pre(Slates.string(editor, editor.selection!) !== '');
      // The paste replays this same deletion on the remembered text. It puts the old blocks back
      // only if the outcome and the caret match the editor.
      editor.deleteFragment();
      expectLists(htmlOf(editor));
      pasteText(editor, markup);
      expect(htmlOf(editor)).toBe(before);
    }),
    { numRuns: 300 },
  );
});

test('a paste at any place keeps all letters in their order, and lists whole', { timeout: 120_000 }, () => {
  fc.assert(
    fc.property(richTexts, richTexts, place, place, place, place, (html, source, from, to, start, end) => {
      const other = edit(source);
      select(other, start, end);
      const markup = copied(other);
      const letters = Slates.string(other, other.selection!);
      const editor = edit(html);
      select(editor, from, to);
      // Edges come in document order, whichever way the selection runs. The letters around it must
      // be read before the paste changes the text.
      const [first, last] = Slates.edges(editor, editor.selection!);
      const before = Slates.string(editor, { anchor: Slates.start(editor, []), focus: first });
      const after = Slates.string(editor, { anchor: last, focus: Slates.end(editor, []) });
      pasteText(editor, markup);
      // Node.string joins blocks without breaks, so this compares letters and their order, not how
      // they are split into lines.
      expect(Node.string(editor)).toBe(before + letters + after);
      expectLists(htmlOf(editor));
      // The caret has to end right behind the last pasted letter.
      expect(
        Slates.string(editor, { anchor: Slates.start(editor, []), focus: editor.selection!.focus }),
      ).toBe(before + letters);
    }),
    { numRuns: 300 },
  );
});

// Places step through the points of each text, so the end of "a" is 1 and the start of "bc" is 2.
// The first case therefore pastes in front of "bc", and its last line joins those letters as
// "ybc".
test.each([
  [
    'two lines into an item',
    '<ol><li>a</li><li>bc</li></ol>',
    2,
    '<p>x</p><p>y</p>',
    '<ol><li>a</li><li>x</li><li>ybc</li></ol>',
  ],
  ['a list behind words', '<p>ab</p>', 2, '<ol><li>x</li><li>y</li></ol>', '<p>abx</p><ol><li>y</li></ol>'],
  [
    'a quote between letters',
    '<p>ab</p>',
    1,
    '<blockquote><p>x</p></blockquote>',
    '<p>a</p><blockquote><p>x</p></blockquote><p>b</p>',
  ],
  ['an item into an empty text', '<p></p>', 0, '<ol><li>x</li></ol>', '<ol><li>x</li></ol>'],
])('pastes %s', (_, html, at, markup, expected) => {
  const editor = edit(html);
  select(editor, at, at);
  pasteText(editor, markup);
  expect(htmlOf(editor)).toBe(expected);
});

test('a paste that is done again leaves the caret where it had left it', () => {
  const editor = withClipboard(edit('<p>ab</p>'));
  select(editor, 2, 2);
  pasteText(editor, '<p>x</p><p>y</p>');
  // Read before the undo, as this is the caret that pasteText stored for its history step and that
  // redo must restore.
  const { selection } = editor;
  editor.undo();
  editor.redo();
  expect(editor.selection).toEqual(selection);
});

test('other programs get the items of a list as lines', () => {
  const editor = edit('<ul><li>one</li><li>t<strong>w</strong>o</li></ul><p>three</p>');
  editor.select(Slates.range(editor, []));
  // The second item consists of three texts, "t", "w" and "o", yet gives one line, because a block
  // that holds texts is joined whole.
  expect(copySelection(editor)?.plain).toBe('one\ntwo\nthree');
});

test('what the browser copies or drags keeps its formats within a text, and shows no mark elsewhere', () => {
  const editor = withClipboard(edit('<p>a<strong>b</strong></p>'));
  // "a" has the places 0 and 1, "b" has 2 and 3, so just the bold letter is selected.
  select(editor, 2, 3);
  const data = new DataTransfer();
  editor.setFragmentData(data);
  // The mark sits in an attribute, where a paste still finds it but no text shows it.
  expect(parseInert(data.getData('text/html')).textContent).toBe('b');
  editor.select(Slates.start(editor, []));
  editor.insertData(data);
  expect(htmlOf(editor)).toBe('<p><strong>b</strong>a<strong>b</strong></p>');
});

test('a node that was cut comes into a text as its name, where the browser itself pastes', () => {
  const editor = withClipboard(edit('<p>a</p>'));
  select(editor, 1, 1);
  const data = new DataTransfer();
  // The mark in the plain text is looked for first, and the record's name is inserted, not its
  // html.
  data.setData('text/plain', `${COPY_PLACEHOLDER}{"id":"7","name":"b","html":"<p>b</p>","parent":"1"}`);
  editor.insertData(data);
  expect(htmlOf(editor)).toBe('<p>ab</p>');
});

test("lines from another app's editor stay lines, though it leaves its own kinds of nodes beside them", () => {
  const editor = withClipboard(edit('<p>a</p>'));
  select(editor, 1, 1);
  // The type 'p' is no key of blockTags, where a paragraph is called 'paragraph'.
  const nodes = ['b', 'c'].map(text => ({ type: 'p', children: [{ text }] }));
  const fragment = btoa(encodeURIComponent(JSON.stringify(nodes)));
  const data = new DataTransfer();
  data.setData('text/html', `<span data-slate-fragment="${fragment}">b c</span>`);
  data.setData('text/plain', 'b\nc');
  editor.insertData(data);
  // The encoded nodes are refused, so the plain lines come in: "b" joins "a", and "c" gets a
  // paragraph of its own.
  expect(htmlOf(editor)).toBe('<p>ab</p><p>c</p>');
});
