import { Editor, Element, Range, Text, Transforms } from 'slate';
import { ALIGN_TYPES } from '../pageConstants';
import { isItem, isListType, setLineType } from './lists';
import type { Marks, RichTextBlock, RichTextEditor } from './RichTextEditor';

export const isAlignment = (format: string) => (ALIGN_TYPES as readonly string[]).includes(format);

/** Whether every text of the selection carries the mark. */
export function isMarkActive(editor: RichTextEditor, key: string): boolean {
  if (!editor.selection) return false;
  const leaves = [...Editor.nodes(editor, { match: node => Text.isText(node) && node.text !== '' })];
  return leaves.length > 0 && leaves.every(([leaf]) => Boolean(Reflect.get(leaf, key)));
}

/** Whether the letters typed next would carry the mark. */
const isPending = (editor: RichTextEditor, key: string): boolean =>
  Boolean(
    editor.selection && Range.isCollapsed(editor.selection) && Reflect.get(Editor.marks(editor) ?? {}, key),
  );

/** Without a value, a colour or size can only go. */
const needsValue = (key: string) => key === 'color' || key === 'fontSize';

/** A colour or size is always set; a mark without a value is switched on and off. */
export function toggleMark(editor: RichTextEditor, key: string, value: unknown = ''): void {
  if (value) Editor.addMark(editor, key, value);
  else if (needsValue(key) || isMarkActive(editor, key) || isPending(editor, key))
    Editor.removeMark(editor, key);
  else Editor.addMark(editor, key, true);
}

export function isBlockActive(editor: RichTextEditor, value: unknown, property = 'type'): boolean {
  if (!editor.selection) return false;
  const [match] = Editor.nodes(editor, {
    at: Editor.unhangRange(editor, editor.selection),
    match: node => Element.isElement(node) && Reflect.get(node, property) === value,
  });
  return Boolean(match);
}

/** Gives the selected blocks a type, or makes them paragraphs again; an alignment goes to all blocks. */
export function toggleBlock(editor: RichTextEditor, format: string): void {
  if (isAlignment(format)) {
    // The selection stays: with all of the text selected, the next letter would replace it.
    Transforms.setNodes(editor, { align: format }, { at: Editor.range(editor, []) });
    return;
  }
  const active = isBlockActive(editor, format);
  const makesList = isListType(format) && !active;
  Editor.withoutNormalizing(editor, () => {
    setLineType(editor, active ? 'paragraph' : makesList ? 'list-item' : format);
    if (makesList) Transforms.wrapNodes(editor, { type: format, children: [] } as RichTextBlock);
  });
}

/** An empty line starts without formats, outside any list. */
export function removeMarks(editor: RichTextEditor): void {
  const [item] = Editor.nodes(editor, { match: isItem });
  for (const key of Object.keys(Editor.marks(editor) ?? {})) Editor.removeMark(editor, key as keyof Marks);
  if (item) setLineType(editor, 'paragraph');
}

/** Whether the text that the caret stands in is empty. */
export function isAtEmptyText(editor: RichTextEditor): boolean {
  return Boolean(editor.selection) && Editor.string(editor, editor.selection!.anchor.path) === '';
}
