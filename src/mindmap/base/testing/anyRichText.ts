/*
 * Gives property tests an editor without a page, made from HTML, and the random HTML and places to
 * try on it. A test feeds a generated text to the editor, then turns two generated numbers into a
 * selection.
 */
import fc from 'fast-check';
import { createEditor, type Descendant, Node, type Range, Transforms } from 'slate';
import { withHistory } from 'slate-history';
import { withReact } from 'slate-react';
import { withSerializer } from '../richText/Editor';
import { withLists } from '../richText/lists';
import type { RichTextEditor } from '../richText/RichTextEditor';
import { readDocument } from '../richText/readRichText';

export function edit(html: string): RichTextEditor {
  const editor = withLists(
    withSerializer(withHistory(withReact(createEditor() as RichTextEditor)) as RichTextEditor),
  );
  // Set directly and not by an operation, so the history has no step that would undo the starting
  // text.
  editor.children = readDocument(html) as Descendant[];
  return editor;
}

/** Selects from the one letter to the other, counted over the whole text. */
export function select(editor: RichTextEditor, from: number, to: number): void {
  // A text of n letters has n + 1 places, so where two texts meet there are two: 'ab' and 'c' give
  // five in all.
  const points = [...Node.texts(editor)].flatMap(([{ text }, path]) =>
    Array.from({ length: text.length + 1 }, (_, offset) => ({ path, offset })),
  );
  // Numbers beyond the last place begin again at the first: with five places, 7 is the place at
  // index 2. So a number needn't fit the text.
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

/** What a node of the tree can say. */
export const richTexts = fc
  .array(fc.oneof(line, list), { minLength: 1, maxLength: 4 })
  .map(parts => parts.join(''));
export const place = fc.nat(40);
