import { flushSync } from 'react-dom';
import { createEditor, type Descendant, Editor, Node, type Range, Text, Transforms } from 'slate';
import { deepEqual } from '../../../common/data/deepEqual';
import { parseInert } from '../../../common/dom/inertDocument';
import { COPY_PLACEHOLDER, withoutMindMapMarks } from '../../../common/text/mindMapMarks';
import { copiedMarkup } from '../tree/copiedNodes';
import { withLists } from './lists';
import { pasteBlocks } from './pasteBlocks';
import type { RichTextBlock, RichTextEditor, RichTextValue } from './RichTextEditor';
import { catchUpSelection } from './typing/catchUpSelection';

/** The text as it stood when a part of it was last copied. */
let copied: { children: RichTextEditor['children']; selection: Range; letters: string } | undefined;

const lettersOf = (html: string) => parseInert(html).textContent?.replace(/\s/g, '') ?? '';

/** At the edge of a format the selection takes in an empty text, which would be written as a line break. */
function withoutEmptyTexts(blocks: readonly Descendant[]): Descendant[] {
  const filled = blocks.filter(node => !Text.isText(node) || node.text !== '');
  return (filled.length ? filled : blocks.slice(0, 1)).map(node =>
    Text.isText(node) ? node : { ...node, children: withoutEmptyTexts(node.children) as RichTextBlock[] },
  );
}

/** Other programs take the items of a list as lines. */
const linesOf = (blocks: readonly Descendant[]): string[] =>
  blocks.flatMap(node =>
    Text.isText(node) || node.children.some(Text.isText) ? [Node.string(node)] : linesOf(node.children),
  );

/** The selected text with our mark, by which a paste knows that it may keep the formats. */
export function copySelection(editor: RichTextEditor): RichTextValue | undefined {
  const { selection } = editor;
  if (!selection) return;
  const children = withoutEmptyTexts(Editor.fragment(editor, selection));
  const { html } = editor.serializing({ children });
  const plain = linesOf(children).join('\n');
  if (plain) copied = { children: structuredClone(editor.children), selection, letters: lettersOf(html) };
  return { html: COPY_PLACEHOLDER + html, plain };
}

/** A cut by key from one line's start to another's takes the lines themselves, and leaves no empty one. */
function deleteLines(editor: RichTextEditor): void {
  const [start, end] = Editor.edges(editor, editor.selection!);
  const [first, last] = [start.path[0], end.path[0]];
  if (![start, end].every(point => Editor.isStart(editor, point, [point.path[0]]))) return;
  for (let i = last - 1; i >= first; i--) Transforms.removeNodes(editor, { at: [i] });
  Transforms.select(editor, Editor.start(editor, [first]));
}

/**
 * What was cut comes back to the place that it left as it was, and not as its lines can be joined to what
 * is around them now.
 */
function putCutBack(editor: RichTextEditor, markup: string): boolean {
  if (!copied || lettersOf(markup) !== copied.letters) return false;
  const { children, selection } = copied;
  const isLeftBy = (cut: (editor: RichTextEditor) => void) => {
    const left = withLists(
      Object.assign(createEditor(), { children: structuredClone(children) }) as RichTextEditor,
    );
    Transforms.select(left, selection);
    cut(left);
    return deepEqual(left.children, editor.children) && deepEqual(left.selection, editor.selection);
  };
  if (!isLeftBy(Editor.deleteFragment) && !isLeftBy(deleteLines)) return false;
  Editor.withoutNormalizing(editor, () => {
    for (let i = editor.children.length - 1; i >= 0; i--) Transforms.removeNodes(editor, { at: [i] });
    Transforms.insertNodes(editor, structuredClone(children), { at: [0] });
    Transforms.select(editor, Editor.end(editor, selection));
  });
  return true;
}

/** Where each paste has left the caret: the history itself knows only where it was before. */
const caretsBehind = new WeakMap<object, Range>();

export const isPaste = (step: object): boolean => caretsBehind.has(step);

export function pasteText(editor: RichTextEditor, markup: string): void {
  const { undos } = editor.history;
  const former = undos.at(-1);
  if (!putCutBack(editor, markup))
    pasteBlocks(editor, editor.deserializing(parseInert(markup)) as RichTextBlock[]);
  const step = undos.at(-1);
  if (step && step !== former && editor.selection) caretsBehind.set(step, editor.selection);
  // The next key must not find the old text on the page, still selected.
  flushSync(() => editor.onChange());
}

/** The browser's own copy, cut and drag leave the same on the clipboard as the host's, and take it back as whole. */
export function withClipboard(editor: RichTextEditor): RichTextEditor {
  const { insertData, undo, redo } = editor;
  // Other apps on the same framework leave nodes of kinds of their own there: their text is taken.
  editor.insertFragmentData = () => false;
  editor.undo = () => {
    const caret = editor.history.undos.at(-1)?.selectionBefore;
    undo();
    // Where every line has given way to others, none is left.
    if (caret && !editor.selection) Transforms.select(editor, caret);
  };
  editor.redo = () => {
    const step = editor.history.redos.at(-1);
    redo();
    const caret = step && caretsBehind.get(step);
    if (caret) Transforms.select(editor, caret);
  };
  editor.insertData = data => {
    catchUpSelection(editor);
    const [html, plain] = ['text/html', 'text/plain'].map(type => data.getData(type));
    if (plain.includes(COPY_PLACEHOLDER)) {
      // Cut nodes lie there as their records: a text takes their names.
      const names = new DataTransfer();
      names.setData('text/plain', withoutMindMapMarks(plain, 'text/plain'));
      insertData(names);
    } else if (html.includes(COPY_PLACEHOLDER)) pasteText(editor, copiedMarkup(html));
    else insertData(data);
  };
  editor.setFragmentData = data => {
    catchUpSelection(editor);
    const text = copySelection(editor);
    if (!text?.plain) return;
    // Other programs would show the mark, were it text.
    const html = text.html.replace(COPY_PLACEHOLDER, `<div data-mindmap-text="${COPY_PLACEHOLDER}">`);
    data.setData('text/html', `${html}</div>`);
    data.setData('text/plain', text.plain);
  };
  return editor;
}
