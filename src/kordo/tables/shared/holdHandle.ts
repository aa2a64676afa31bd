import type { EditorView } from 'prosemirror-view';

/** Says which handle is held, until the button is released or a drag has ended. */
export function holdHandle(view: EditorView, handle: EditorView['tableHandlePressed']): void {
  view.tableHandlePressed = handle;
  if (!handle) return;
  const release = () => {
    window.removeEventListener('mouseup', release, true);
    window.removeEventListener('dragend', release, true);
    // The browser tells of the selection that the press has moved only now.
    setTimeout(() => {
      view.tableHandlePressed = null;
    });
  };
  window.addEventListener('mouseup', release, true);
  window.addEventListener('dragend', release, true);
}
