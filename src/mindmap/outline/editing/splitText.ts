import { createEditor, Editor, Element, Node, Path, Transforms } from 'slate';
import { isListType } from '../../base/richText/lists';
import type { RichTextBlock, RichTextEditor, RichTextValue } from '../../base/richText/RichTextEditor';

/**
 * The texts before and behind the selection's anchor; the editor keeps its own. The rest of a list stays a
 * list of its kind.
 */
export function splitText(shown: RichTextEditor): { kept: RichTextValue; moved: RichTextValue } {
  const { anchor } = shown.selection!;
  const editor = Object.assign(createEditor(), { children: structuredClone(shown.children) });
  const [index, item] = anchor.path;
  const top = editor.children[index] as RichTextBlock;
  const isInList = Element.isElement(top) && isListType(top.type);
  const isAtItemStart = isInList && Editor.isStart(editor, anchor, [index, item]);

  let moved: RichTextBlock[];
  if (isInList && !Editor.isEnd(editor, anchor, [index])) {
    // An item that the caret stands before moves whole; else a new item starts at the caret.
    if (!isAtItemStart) Transforms.splitNodes(editor, { at: anchor, match: (_, path) => path.length === 2 });
    const first = isAtItemStart ? item : item + 1;
    const list = editor.children[index] as RichTextBlock;
    moved = [
      { ...list, children: list.children.slice(first) },
      ...(editor.children.slice(index + 1) as RichTextBlock[]),
    ];
    removeFrom(editor, [index + 1]);
    removeFrom(editor, [index, first]);
  } else {
    if (!Editor.isEnd(editor, anchor, [index]))
      Transforms.splitNodes(editor, { at: anchor, match: (_, path) => path.length === 1, always: true });
    moved = editor.children.slice(index + 1) as RichTextBlock[];
    removeFrom(editor, [index + 1]);
  }
  return { kept: shown.serializing(editor), moved: shown.serializing({ children: moved }) };
}

/** Removes the node at the path with all that follow it; a list that loses every item goes as well. */
function removeFrom(editor: RichTextEditor, path: Path): void {
  const parentPath = Path.parent(path);
  const parent = Node.get(editor, parentPath) as RichTextBlock | RichTextEditor;
  const start = path.at(-1)!;
  if (start === 0 && parentPath.length > 0) {
    Transforms.removeNodes(editor, { at: parentPath });
    return;
  }
  for (let i = parent.children.length - 1; i >= start; i--)
    Transforms.removeNodes(editor, { at: [...parentPath, i] });
}
