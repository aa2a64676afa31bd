import { type Descendant, Editor, Node as Nodes, Path, type Point, type Range } from 'slate';
import { IS_ANDROID } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import type { RichTextEditor } from './RichTextEditor';

/** A selection that outlives its editor: its ends, as numbers of the letters before them. */
export interface SelectedLetters {
  anchor: number;
  focus: number;
}

export const wholeText: SelectedLetters = { anchor: 0, focus: Number.POSITIVE_INFINITY };

/** The editor's texts, each with the offset at which it starts. A new line counts as one letter. */
function* textsOf(editor: Pick<RichTextEditor, 'children'>) {
  let offset = 0;
  let before: Path | undefined;
  for (const [{ text }, path] of Nodes.texts(editor as RichTextEditor)) {
    if (before && !Path.isSibling(before, path)) offset++;
    yield { path, text, start: offset, end: offset + text.length };
    offset += text.length;
    before = path;
  }
}

/** All letters, each at its offset. */
export const allLetters = (blocks: Descendant[]): string => {
  let letters = '';
  for (const { start, text } of textsOf({ children: blocks })) letters = letters.padEnd(start, '\n') + text;
  return letters;
};

/** Unlike a path, an offset means the same place once the text has been stored and read anew. */
export function offsetOf(editor: RichTextEditor, { path, offset }: Point): number {
  return ([...textsOf(editor)].find(text => Path.equals(text.path, path))?.start ?? 0) + offset;
}

export const lengthOf = (editor: RichTextEditor): number => offsetOf(editor, Editor.end(editor, []));

export function pointAt(editor: RichTextEditor, offset: number): Point {
  const text = [...textsOf(editor)].find(({ end }) => offset <= end);
  return text ? { path: text.path, offset: Math.max(offset - text.start, 0) } : Editor.end(editor, []);
}

const lettersIn = (editor: RichTextEditor, { anchor, focus }: Range): SelectedLetters => ({
  anchor: offsetOf(editor, anchor),
  focus: offsetOf(editor, focus),
});

/**
 * The letters composed in an empty text, where the editor takes all that stands there for its own placeholder. They
 * come before the caret, also where the editor has just put it in front of them.
 */
function uncounted(node: Node | null): number {
  if (IS_ANDROID || !(node instanceof Text) || !node.parentElement?.closest('[data-slate-zero-width]'))
    return 0;
  return node.data.replaceAll('\ufeff', '').length;
}

/** As the page has it: the editor doesn't know of a word that is still being composed. */
export function selectedOnPage(editor: RichTextEditor | undefined): SelectedLetters | undefined {
  const selection = document.getSelection();
  if (!editor || !selection?.focusNode || !ReactEditor.hasDOMNode(editor, selection.focusNode)) return;
  const range = ReactEditor.toSlateRange(editor, selection, { exactMatch: false, suppressThrow: true });
  if (!range) return;
  const { anchor, focus } = lettersIn(editor, range);
  return { anchor: anchor + uncounted(selection.anchorNode), focus: focus + uncounted(selection.focusNode) };
}

/** Safari's engine selects where one presses before the press has closed the text. */
export const lastSelected = (editor: RichTextEditor): SelectedLetters | undefined =>
  editor.selection ? lettersIn(editor, editor.selection) : undefined;
