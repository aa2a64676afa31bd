import type { EditorView } from 'prosemirror-view';
import { editorConfig } from '../config/editorConfig';
import { focusTitle, titleField } from '../editor/noteHeader';
import { noteLives } from '../editor/noteLives';
import { HostNotifier } from '../host/hostNotifier';

/** Moves the focus into the note's title, ours or the host's. False when there is none to focus. */
export function focusNoteTitle(_view: EditorView, immediate = false): boolean {
  if (!editorConfig.getConfig().showNoteHeader) {
    HostNotifier.send('focusTitleInput');
    return true;
  }
  if (!titleField()) return false;
  if (immediate) focusTitle();
  else noteLives.current.setTimeout(focusTitle);
  return true;
}
