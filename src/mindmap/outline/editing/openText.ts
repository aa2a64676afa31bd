import { ReactEditor } from 'slate-react';
import { isAheadOfEditor } from '../../base/richText/blocksAsShown';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { changeTextStatus, updateEditor } from '../store/actions';
import { appStore } from '../store/appStore';

const { dispatch, getState } = appStore;

/** Hands the editor to the store, which takes its text into the tree whenever that is due. */
export function openText(editor: RichTextEditor): void {
  const { onChange } = editor;
  const tell = () => getState().editor === editor && dispatch(changeTextStatus(editor.serializing().html));
  editor.onChange = options => {
    onChange(options);
    if (editor.operations.some(({ type }) => type !== 'set_selection')) tell();
  };
  ReactEditor.toDOMNode(editor, editor).addEventListener('input', () => isAheadOfEditor(editor) && tell());
  dispatch(updateEditor(editor));
}
