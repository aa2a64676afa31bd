import type { Editor } from '../../base/editor/Editor';

/** The hits of an open search become those of the text as it is in a moment. The focus stays where it is. */
export function refreshSearch(editor: Editor): void {
  if (document.querySelector('vq-search')) editor.life.setTimeout(() => editor.queryCommandValue('search'));
}
