import { Text } from 'slate';
import { ReactEditor } from 'slate-react';
import type { RichTextBlock, RichTextEditor, RichTextLeaf } from './RichTextEditor';

/** Whether the page holds letters that the editor will learn of only when the input method is done with them. */
export const isAheadOfEditor = (editor: RichTextEditor): boolean =>
  editor.operations.length === 0 &&
  (ReactEditor.isComposing(editor) || Boolean(ReactEditor.androidPendingDiffs(editor)?.length));

function lettersOf(editor: RichTextEditor, leaf: RichTextLeaf): string {
  const shown = ReactEditor.toDOMNode(editor, leaf).cloneNode(true) as Element;
  shown.querySelector('[data-slate-placeholder]')?.remove();
  const letters = (shown.textContent ?? '').replaceAll('\ufeff', '');
  // A line break that ends a block is drawn twice, or its empty line would have no height.
  return leaf.text.endsWith('\n') && !leaf.text.endsWith('\n\n') ? letters.replace(/\n\n$/, '\n') : letters;
}

/** The editor's blocks with the word that is being composed: phones' keyboards compose every word. */
export function blocksAsShown(editor: RichTextEditor): (RichTextBlock | RichTextLeaf)[] {
  if (!isAheadOfEditor(editor)) return editor.children;
  const read = (node: RichTextBlock | RichTextLeaf): RichTextBlock | RichTextLeaf =>
    Text.isText(node)
      ? { ...node, text: lettersOf(editor, node) }
      : { ...node, children: node.children.map(read) };
  try {
    return editor.children.map(read);
  } catch {
    // The editor has left the page, or its last change isn't drawn yet.
    return editor.children;
  }
}
