import { getEditorInstance } from '../../../base/editor/editorInstance';

/** Writing goes on where it was, unless the user has turned to something else. */
export function returnFocus(): void {
  setTimeout(() => {
    const { activeElement } = document;
    if (!activeElement || activeElement === document.body) getEditorInstance()?.view.focus();
  });
}
