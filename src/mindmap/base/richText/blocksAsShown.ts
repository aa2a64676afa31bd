import { Text } from 'slate';
import { ReactEditor } from 'slate-react';
import type { RichTextBlock, RichTextEditor, RichTextLeaf } from './RichTextEditor';

/** Whether an input method isn't done with its word. */
export const isWordOpen = (editor: RichTextEditor): boolean =>
  ReactEditor.isComposing(editor) || Boolean(ReactEditor.androidPendingDiffs(editor)?.length);

/** Whether the page holds letters that the editor will learn of only when the input method is done with them. */
export const isAheadOfEditor = (editor: RichTextEditor): boolean =>
  editor.operations.length === 0 && isWordOpen(editor);

const lettersOf = (shown: Element): string => (shown.textContent ?? '').replaceAll('\ufeff', '');

function textAsShown(editor: RichTextEditor, leaf: RichTextLeaf): RichTextLeaf[] {
  const shown = ReactEditor.toDOMNode(editor, leaf).cloneNode(true) as Element;
  shown.querySelector('[data-slate-placeholder]')?.remove();
  // A word in a format that was chosen for it.
  const chosen = shown.querySelector('[data-slate-mark-placeholder]');
  if (chosen && lettersOf(chosen))
    return [...shown.children]
      .map(part => ({ ...(part.contains(chosen) ? editor.marks : leaf), text: lettersOf(part) }))
      .filter(({ text }) => text);
  const text = lettersOf(shown);
  // A line break that ends a block is drawn twice, or its empty line would have no height.
  const isDoubled = leaf.text.endsWith('\n') && !leaf.text.endsWith('\n\n');
  return [{ ...leaf, text: isDoubled ? text.replace(/\n\n$/, '\n') : text }];
}

/** The editor's blocks with the word that is being composed: phones' keyboards compose every word. */
export function blocksAsShown(editor: RichTextEditor): (RichTextBlock | RichTextLeaf)[] {
  if (!isAheadOfEditor(editor)) return editor.children;
  const read = (node: RichTextBlock | RichTextLeaf): (RichTextBlock | RichTextLeaf)[] =>
    Text.isText(node) ? textAsShown(editor, node) : [{ ...node, children: node.children.flatMap(read) }];
  try {
    return editor.children.flatMap(read);
  } catch {
    // The editor has left the page, or its last change isn't drawn yet.
    return editor.children;
  }
}
