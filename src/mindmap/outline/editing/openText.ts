import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { hearWriting } from '../../base/richText/typing/tellWriting';
import { changeTextStatus, updateEditor } from '../store/actions';
import { appStore, openEditor } from '../store/appStore';

/** Hands the editor to the store, which takes its text into the tree whenever that is due. */
export function openText(editor: RichTextEditor): void {
  hearWriting(editor, () => {
    if (openEditor() === editor) appStore.dispatch(changeTextStatus(editor.serializing().html));
  });
  appStore.dispatch(updateEditor(editor));
}
