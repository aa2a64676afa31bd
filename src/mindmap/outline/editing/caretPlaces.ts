import { Editor, Range } from 'slate';
import { ReactEditor } from 'slate-react';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';

export const isTextEmpty = (editor: RichTextEditor): boolean => Editor.string(editor, []) === '';

const isCaret = (editor: RichTextEditor) => Boolean(editor.selection && Range.isCollapsed(editor.selection));

export const isAtStart = (editor: RichTextEditor): boolean =>
  isCaret(editor) && Editor.isStart(editor, editor.selection!.anchor, []);

export const isAtEnd = (editor: RichTextEditor): boolean =>
  isCaret(editor) && Editor.isEnd(editor, editor.selection!.anchor, []);

/** Whether no line of the text lies between the caret and the edge that the arrow key points at. */
export function isAtEdgeLine(editor: RichTextEditor, field: Element, edge: 'top' | 'bottom'): boolean {
  if (!isCaret(editor)) return false;
  const selection = document.getSelection();
  // Safari's engine puts a caret beside the text after a deletion, where it has no place on the screen.
  const [caret] = [
    ...(selection?.rangeCount ? selection.getRangeAt(0).getClientRects() : []),
    ...ReactEditor.toDOMRange(editor, editor.selection!).getClientRects(),
  ];
  if (!caret) return edge === 'top' ? isAtStart(editor) : isAtEnd(editor);
  // Beside larger letters the caret is far from the edge, but level with the text's first or last place.
  const outermost = Editor.range(
    editor,
    Editor.point(editor, [], { edge: edge === 'top' ? 'start' : 'end' }),
  );
  const [level] = ReactEditor.toDOMRange(editor, outermost).getClientRects();
  const shared = level ? Math.min(level.bottom, caret.bottom) - Math.max(level.top, caret.top) : 0;
  if (level && shared > Math.min(level.height, caret.height) * 0.7) return true;
  const box = field.getBoundingClientRect();
  return (edge === 'top' ? caret.top - box.top : box.bottom - caret.bottom) < caret.height * 0.7;
}
