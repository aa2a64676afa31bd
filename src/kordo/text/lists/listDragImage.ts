/*
 * Builds the picture that follows the pointer while list items are dragged. It reads the drag
 * state for the item and for whether the list below it goes along, then copies their drawn
 * elements into a new list element. The copies are cleared of handles and selection marks, so the
 * editor's own elements stay as they are.
 */
import type { EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import type { DragImage } from '../../base/editor/viewHooks';
import { listDragKey } from './listDragState';

const isItem = (element: Element) => element.localName === 'li';

/** The number that an item shows. */
function numberOf(item: Element, list: Element): number {
  // Nested lists are children of the list beside its items, so they are left out of the count. The
  // third item of a list with `start` 5 gets 1 + 2 + 4 = 7; a `start` that isn't whole counts as
  // 1.
  const before = Array.from(list.children).filter(isItem).indexOf(item);
  const start = Number(list.getAttribute('start') ?? 1);
  return 1 + before + (Number.isInteger(start) ? start - 1 : 0);
}

function cloneSized(element: HTMLElement): HTMLElement {
  const clone = element.cloneNode(true) as HTMLElement;
  // Away from its list the copy would take another width and wrap differently, so the laid-out
  // size is fixed in pixels.
  clone.setAttribute('style', `width: ${element.clientWidth}px; height: ${element.clientHeight}px;`);
  return clone;
}

/** A picture of the items that are dragged, with their number. */
export function listDragImage(view: EditorView, event: DragEvent): DragImage | undefined {
  const drag = listDragKey.getState(view.state);
  if (!drag?.listDragSelection || drag.listItemPos === null) return;
  const item = view.nodeDOM(drag.listItemPos);
  const list = item?.parentElement;
  if (!(item instanceof HTMLElement) || !list) return;

  const clone = cloneSized(item) as HTMLLIElement;
  if (list.localName === 'ol') clone.value = numberOf(item, list);
  const element = document.createElement(list.localName);
  element.className = 'ghost__lists';
  if (list.classList.contains('vq-todolist')) element.classList.add('vq-todolist');
  if (!platform.getIsMac()) element.setAttribute('style', 'max-width: 300px; max-height: 300px;');
  element.append(clone);
  // A nested list is the item's next sibling, not its child, so cloning the item didn't bring it
  // along.
  const below = item.nextElementSibling;
  if (drag.listDragSelection === 'parent-child' && below instanceof HTMLElement && !isItem(below))
    element.append(cloneSized(below));

  for (const handle of element.querySelectorAll('.list-drag-handle')) handle.remove();
  for (const marked of element.querySelectorAll('.selected, .ProseMirror-selectednode'))
    marked.classList.remove('selected', 'ProseMirror-selectednode');
  const rect = item.getBoundingClientRect();
  // The handle may be pressed left of the item: with the pointer at 90 and the item's left edge at
  // 100, x becomes 0, not -10.
  return { element, x: Math.max(0, event.clientX - rect.left), y: Math.max(0, event.clientY - rect.top) };
}
