import type { Editor } from '../editor/Editor';

/** The attributes that the function sets are the page's own drawing: no step takes them back. */
export function draw(editor: Editor, change: () => void): void {
  if (editor.undoRedo) editor.undoRedo.unrecorded(change);
  else change();
}
