import { isEmpty } from '../dom/emptiness';
import type { Editor } from '../editor/Editor';
import { getMargin } from '../store/dravoStoreSelectors';

/** The caret's own place; in an empty line that is the line's. */
function caretBox(range: Range): DOMRect | undefined {
  const [box] = range.getClientRects();
  if (box) return box;
  const { endContainer, endOffset } = range;
  const beside = endContainer.childNodes[endOffset] ?? endContainer;
  return beside instanceof Element ? beside.getClientRects()[0] : undefined;
}

/** Scrolls the page until the caret stands between what the host lays over it. */
export function scrollSelectionIntoView(editor: Editor): void {
  const range = editor.inEditMode() && editor.getRange();
  if (!range) return;
  const { offset, scroll } = getMargin();
  const box = caretBox(range);
  if (!box) {
    if (isEmpty(editor.field)) editor.field.scrollIntoView();
    return;
  }
  const top = scroll.top > 0 ? -scroll.top : 0;
  const bottom = window.innerHeight - offset.height;
  if (box.top <= top && box.bottom >= bottom) return;
  const missing = box.top < top ? box.top - top : Math.max(box.bottom - bottom, 0);
  if (missing) window.scrollTo(window.scrollX, Math.max(window.scrollY + missing, 0));
}
