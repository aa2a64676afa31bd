import { isEmpty } from '../dom/emptiness';
import { inWindow } from '../dom/zoom';
import type { Editor } from '../editor/Editor';
import { EditorLogger } from '../log/editorLog';
import { getMargin } from '../store/dravoStoreSelectors';

const log = new EditorLogger('dravo.util.range');

/** The caret's own place; beside a picture, or in an empty line, the place of what stands there. */
export function caretBox(range: Range): DOMRect | undefined {
  const [box] = range.getClientRects();
  if (box) return box;
  const { endContainer, endOffset } = range;
  const beside = range.cloneRange();
  beside.selectNode(endContainer.childNodes[endOffset] ?? endContainer);
  return beside.getClientRects()[0];
}

/** Scrolls the page until the caret stands between what the host lays over it. */
export function scrollSelectionIntoView(editor: Editor): void {
  if (!editor.inEditMode()) return;
  log.fine('Requesting to scroll selection into view');
  const range = editor.getRange();
  if (!range) return;
  const { offset, scroll } = getMargin();
  const shown = caretBox(range);
  const box = shown && inWindow(shown);
  if (!box) {
    if (!isEmpty(editor.field)) return;
    log.fine('  ... performing scrolling the editor field into view');
    editor.field.scrollIntoView();
    return;
  }
  const top = scroll.top > 0 ? -scroll.top : 0;
  const bottom = window.innerHeight - offset.height;
  if (box.top <= top && box.bottom >= bottom) return;
  const missing = box.top < top ? box.top - top : Math.max(box.bottom - bottom, 0);
  if (!missing) return;
  log.fine(`  ... performing scrolling to ${missing < 0 ? 'TOP' : 'BOTTOM'}`);
  window.scrollTo(window.scrollX, Math.max(window.scrollY + missing, 0));
}
