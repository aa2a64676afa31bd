import type { EditorView } from 'prosemirror-view';
import { editorConfig } from '../config/editorConfig';
import { HostNotifier } from '../host/hostNotifier';
import { findTextInput } from './inputHelpers';

/** Moves the focus into the note's title, ours or the host's. False when there is none to focus. */
export function focusNoteTitle(_view: EditorView, immediate = false): boolean {
  if (!editorConfig.getConfig().showNoteHeader) {
    HostNotifier.send('focusTitleInput');
    return true;
  }
  const input = findTextInput(document.querySelector('.kordo-activated vq-noteheader'));
  if (!input) return false;
  const focus = () => {
    input.focus();
    input.setSelectionRange(input.value.length, input.value.length);
  };
  if (immediate) focus();
  else setTimeout(focus);
  return true;
}
