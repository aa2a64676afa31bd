import { Editor } from 'slate';
import { PLATFORM } from '../../base/pageConstants';
import { env } from '../../base/platform';
import type { HotkeyHandler } from '../../base/richText/EditorProps';
import { isItem, setLineType } from '../../base/richText/lists';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { isAtEmptyText, removeMarks } from '../../base/richText/richTextCommands';

/** At the very start of a list, Backspace first takes the line out of it. */
function leaveList(editor: RichTextEditor): void {
  const { selection } = editor;
  if (!selection || selection.anchor.offset > 0) return;
  const { path } = selection.anchor;
  const isFirst = path.length === 3 && path[1] === 0 && path[2] === 0;
  if (isFirst && isItem(Editor.parent(editor, path)[0])) setLineType(editor, 'paragraph');
}

/** The rules of every text of the map. Phones' keyboards change the text without a key: they hold for them too. */
export function takeOverInput(editor: RichTextEditor): void {
  const { deleteBackward, insertBreak } = editor;
  editor.deleteBackward = unit => {
    leaveList(editor);
    deleteBackward(unit);
  };
  editor.insertBreak = () => {
    if (isAtEmptyText(editor)) removeMarks(editor);
    insertBreak();
  };
}

/** The keys of every text of the map; Enter makes a new line unless its editor says otherwise. */
export const textKeys: Record<string, HotkeyHandler> = {
  'shift+enter': event => event.preventDefault(),
  'mod+enter'(event, editor) {
    event.preventDefault();
    event.stopPropagation();
    editor.insertBreak();
  },
};

/** The host pastes, with what it knows of the clipboard; only on Android does the editor itself. */
export const leavePasteToHost = (event: { preventDefault(): void }): void => {
  if (env.getPlatform() !== PLATFORM.ANDROID) event.preventDefault();
};
