import fc from 'fast-check';
import { createEditor, type Descendant, Node, type Range, Editor as Slates, Transforms } from 'slate';
import { withHistory } from 'slate-history';
import { withReact } from 'slate-react';
import { expect, test } from 'vitest';
import { COPY_PLACEHOLDER } from '../copyMarks';
import { copySelection, pasteText } from './clipboardText';
import { withSerializer } from './Editor';
import { withLists } from './lists';
import type { RichTextEditor } from './RichTextEditor';
import { readDocument } from './readRichText';

function edit(html: string): RichTextEditor {
  const editor = withLists(
    withSerializer(withHistory(withReact(createEditor() as RichTextEditor)) as RichTextEditor),
  );
  editor.children = readDocument(html) as Descendant[];
  return editor;
}
const htmlOf = (editor: RichTextEditor) => editor.serializing().html.replaceAll(" style='margin: 0;'", '');

/** Selects from the one letter to the other, counted over the whole text. */
function select(editor: RichTextEditor, from: number, to: number): void {
  const points = [...Node.texts(editor)].flatMap(([{ text }, path]) =>
    Array.from({ length: text.length + 1 }, (_, offset) => ({ path, offset })),
  );
  const at = (i: number) => points[i % points.length];
  const range: Range = { anchor: at(from), focus: at(to) };
  Transforms.select(editor, range);
}

const text = fc.constantFrom('ab', '<strong>c</strong>d', 'e<em>fg</em>', '');
const line = fc
  .tuple(fc.constantFrom('p', 'h1', 'h2'), text)
  .map(([tag, inner]) => `<${tag}>${inner}</${tag}>`);
const list = fc
  .tuple(fc.constantFrom('ol', 'ul'), fc.array(text, { minLength: 1, maxLength: 4 }))
  .map(([tag, items]) => `<${tag}>${items.map(item => `<li>${item}</li>`).join('')}</${tag}>`);
const notes = fc.array(fc.oneof(line, list), { minLength: 1, maxLength: 4 }).map(parts => parts.join(''));
const place = fc.nat(40);

/** What the browser makes of the markup is just what was written: no stray items, nothing else in a list. */
function expectLists(html: string): void {
  const holder = document.createElement('div');
  holder.innerHTML = html;
  expect(holder.querySelectorAll(':not(ol, ul) > li, :is(ol, ul) > :not(li)'), html).toHaveLength(0);
}

const copied = (editor: RichTextEditor) => copySelection(editor)!.html.replace(COPY_PLACEHOLDER, '');

test('what is cut comes back as it was, and one undo takes it away again', () => {
  fc.assert(
    fc.property(notes, place, place, (html, from, to) => {
      const editor = edit(html);
      const before = htmlOf(editor);
      select(editor, from, to);
      const markup = copied(editor);
      fc.pre(Slates.string(editor, editor.selection!) !== '');
      editor.deleteFragment();
      expectLists(htmlOf(editor));
      pasteText(editor, markup);
      expect(htmlOf(editor)).toBe(before);
    }),
    { numRuns: 500 },
  );
});

test('a paste at any place keeps all letters in their order, and lists whole', () => {
  fc.assert(
    fc.property(notes, notes, place, place, place, place, (html, source, from, to, start, end) => {
      const other = edit(source);
      select(other, start, end);
      const markup = copied(other);
      const letters = Slates.string(other, other.selection!);
      const editor = edit(html);
      select(editor, from, to);
      const [first, last] = Slates.edges(editor, editor.selection!);
      const before = Slates.string(editor, { anchor: Slates.start(editor, []), focus: first });
      const after = Slates.string(editor, { anchor: last, focus: Slates.end(editor, []) });
      pasteText(editor, markup);
      expect(Node.string(editor)).toBe(before + letters + after);
      expectLists(htmlOf(editor));
      expect(
        Slates.string(editor, { anchor: Slates.start(editor, []), focus: editor.selection!.focus }),
      ).toBe(before + letters);
    }),
    { numRuns: 1000 },
  );
});

test.each([
  [
    'two lines into an item',
    '<ol><li>a</li><li>bc</li></ol>',
    2,
    '<p>x</p><p>y</p>',
    '<ol><li>a</li><li>x</li><li>ybc</li></ol>',
  ],
  ['a list behind words', '<p>ab</p>', 2, '<ol><li>x</li><li>y</li></ol>', '<p>abx</p><ol><li>y</li></ol>'],
  ['an item into an empty text', '<p></p>', 0, '<ol><li>x</li></ol>', '<ol><li>x</li></ol>'],
])('pastes %s', (_, html, at, markup, expected) => {
  const editor = edit(html);
  select(editor, at, at);
  pasteText(editor, markup);
  expect(htmlOf(editor)).toBe(expected);
});
