import type { EditorView } from 'prosemirror-view';
import { editorConfig } from '../config/editorConfig';
import { focusedTitleField, focusTitle, titleField } from '../editor/noteHeader';
import { noteLives } from '../editor/noteLives';
import { HostNotifier } from '../host/hostNotifier';

/** A key has led from the text into the title. Who takes something back there, without having written, means the text. */
let hasComeUp = false;
export const isAboveText = (): boolean => hasComeUp && !!focusedTitleField();

/** Held down, the Backspace that has led into the title would go on deleting there. */
function ignoreHeldKey(field: HTMLElement): void {
  const ignore = (event: KeyboardEvent) => {
    if (event.repeat && event.key === 'Backspace') event.preventDefault();
  };
  field.addEventListener('keydown', ignore);
  window.addEventListener('keyup', () => field.removeEventListener('keydown', ignore), { once: true });
}

/** Moves the focus into the note's title, ours or the host's. False when there is none to focus. */
export function focusNoteTitle(_view: EditorView, immediate = false): boolean {
  if (!editorConfig.getConfig().showNoteHeader) {
    HostNotifier.send('focusTitleInput');
    return true;
  }
  const field = titleField();
  if (!field) return false;
  hasComeUp = true;
  ignoreHeldKey(field);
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
