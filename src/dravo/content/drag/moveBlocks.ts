import { isEmpty } from '../../base/dom/emptiness';
import { isLi, isList, isTd, isVqnote, matches } from '../../base/dom/nodeKinds';
import { type DragState, dragtypes, droparea } from '../../base/drag/DragState';
import { getValidDraggedItems } from '../../base/lists/listDrag';
import { createListItem } from '../../base/lists/listQueries';
import { createParagraph } from '../../base/paragraphs/paragraph';

const asItem = (node: Element): Element => (node.matches('li, ul, ol') ? node : createListItem(node));

function moveAfterItem(moving: Element[], target: HTMLElement, isNested: boolean): void {
  const items = moving.map(asItem);
  const below = target.nextElementSibling;
  if (isList(below)) below.prepend(...items);
  else if (isNested) {
    const list = document.createElement(target.parentElement!.localName);
    list.append(...items);
    target.after(list);
  } else target.after(...items);
}

/** Takes away what held nothing but the moved blocks. */
function removeEmptied(source: HTMLElement): void {
  let container = source;
  while (
    !isVqnote(container) &&
    !isTd(container) &&
    !container.firstElementChild &&
    !container.textContent?.trim()
  ) {
    const parent = container.parentElement!;
    container.remove();
    container = parent;
  }
  if (!container.firstChild) container.append(createParagraph());
}

/** Moves the dragged blocks to the place after the drop's target. False: there is none. */
export function moveBlocks(state: DragState): boolean {
  const { dropTarget: target, dragType } = state;
  const moving = (
    dragType === dragtypes.LIST ? getValidDraggedItems(state.target) : state.draggedNodes
  ) as Element[];
  if (!target?.isConnected || !moving[0]?.isConnected || moving.some(node => node.contains(target)))
    return false;
  const source = moving[0].parentElement!;
  if (isLi(target)) moveAfterItem(moving, target, state.dropArea === droparea.RIGHT);
  else if (dragType === dragtypes.LIST) {
    const below = target.nextElementSibling;
    // Two numbered lists side by side would both begin at 1.
    const joins = isList(below) && below.localName === source.localName;
    const list = joins ? below : document.createElement(source.localName);
    list.prepend(...moving);
    if (!joins) target.after(list);
  } else target.after(...moving);
  // An empty line was room for what came.
  if (isEmpty(target)) target.remove();
  if (source.isConnected) removeEmptied(source);
  if (dragType === dragtypes.TABLE) {
    // The caret must find a line before and after a table.
    const [table] = moving;
    const isClosed = (block: Element | null) => !block || matches(block, 'vq-table, table, hr, .vq-code');
    if (isClosed(table.previousElementSibling)) table.before(createParagraph());
    if (isClosed(table.nextElementSibling)) table.after(createParagraph());
  }
  return true;
}
