import { Editor, Element, type NodeEntry, Path, Text, Transforms } from 'slate';
import { LIST_TYPES } from '../pageConstants';
import type { RichTextBlock, RichTextEditor } from './RichTextEditor';

export const isListType = (format: unknown) => (LIST_TYPES as readonly unknown[]).includes(format);

export const isList = (node: unknown): node is RichTextBlock =>
  Element.isElement(node) && isListType((node as RichTextBlock).type);

export const isItem = (node: unknown): node is RichTextBlock =>
  Element.isElement(node) && (node as RichTextBlock).type === 'list-item';

/** A list holds items and nothing else, and there are no items outside lists. Answers whether it was so. */
function mendList(editor: RichTextEditor, [node, path]: NodeEntry): boolean {
  if (isList(node)) {
    for (const [i, child] of node.children.entries()) {
      if (isItem(child)) continue;
      const at = [...path, i];
      // A list directly in a list is its next items, one level too deep.
      if (isList(child)) Transforms.unwrapNodes(editor, { at });
      else if (Text.isText(child)) Transforms.wrapNodes(editor, { type: 'list-item', children: [] }, { at });
      else Transforms.setNodes(editor, { type: 'list-item' }, { at });
      return false;
    }
  } else if (isItem(node) && !isList(Editor.parent(editor, path)[0])) {
    const before = Path.hasPrevious(path) ? Editor.node(editor, Path.previous(path)) : undefined;
    if (before && isList(before[0]))
      Transforms.moveNodes(editor, { at: path, to: [...before[1], before[0].children.length] });
    else Transforms.wrapNodes(editor, { type: 'bulleted-list', children: [] }, { at: path });
    return false;
  }
  return true;
}

/** Whatever a command or a paste does, lists stay lists. */
export function withLists(editor: RichTextEditor): RichTextEditor {
  const { normalizeNode } = editor;
  editor.normalizeNode = (entry, options) => {
    if (entry[1].length === 0 || mendList(editor, entry)) normalizeNode(entry, options);
  };
  return editor;
}

/** Makes blocks of that type of the selected lines, outside of any list. */
export function setLineType(editor: RichTextEditor, type: string): void {
  Editor.withoutNormalizing(editor, () => {
    Transforms.unwrapNodes(editor, { match: isList, split: true });
    Transforms.setNodes(editor, { type });
  });
}
