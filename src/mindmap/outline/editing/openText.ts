import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { changeTextStatus, updateEditor } from '../store/actions';
import { appStore } from '../store/appStore';

const { dispatch, getState } = appStore;

/** Hands the editor to the store, which takes its text into the tree whenever that is due. */
export function openText(editor: RichTextEditor): void {
  const { onChange } = editor;
  editor.onChange = options => {
    onChange(options);
    if (getState().editor === editor && editor.operations.some(({ type }) => type !== 'set_selection'))
      dispatch(changeTextStatus(editor.serializing().html));
  };
  dispatch(updateEditor(editor));
}
