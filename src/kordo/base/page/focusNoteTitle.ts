import type { EditorView } from 'prosemirror-view';
import { editorConfig } from '../config/editorConfig';
import { focusedTitleField, focusTitle, titleField } from '../editor/noteHeader';
import { noteLives } from '../editor/noteLives';
import { HostNotifier } from '../host/hostNotifier';

/** A key has led from the text into the title. Who takes something back there, without having written, means the text. */
let hasComeUp = false;
export const isAboveText = (): boolean => hasComeUp && !!focusedTitleField();

/** Moves the focus into the note's title, ours or the host's. False when there is none to focus. */
export function focusNoteTitle(_view: EditorView, immediate = false): boolean {
  if (!editorConfig.getConfig().showNoteHeader) {
    HostNotifier.send('focusTitleInput');
    return true;
  }
  const field = titleField();
  if (!field) return false;
  hasComeUp = true;
  field.addEventListener(
    'blur',
    () => {
      hasComeUp = false;
    },
    { once: true },
  );
  if (immediate) focusTitle();
  else noteLives.current.setTimeout(focusTitle);
  return true;
}
