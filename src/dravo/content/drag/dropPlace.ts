import { isBlockNode, isBlockObject, isLi, isList, isTd, isVqnote } from '../../base/dom/nodeKinds';
import { getContainer } from '../../base/dom/tools';
import { closest, getAncestor } from '../../base/dom/walkNodes';
import { getZoom, windowRect } from '../../base/dom/zoom';
import { type DragState, droparea, type Pointer } from '../../base/drag/DragState';
import { itemsAllowed } from '../../base/structure/structureRules';
import { isBlockDrag } from './drag';

/** So far below a block the pointer still means the place after it. */
const reach = 25;
/** So far to the right it means a place one level deeper. */
const nestingStep = 15;
/** An item's line begins under its sign. */
const signWidth = 18;

/** What each refused block said of being edited before. */
const frozen = new Map<HTMLElement, string | null>();

export function removeClass(element: Element, name: string): void {
  // Even a removal that changes nothing is a change to the history.
  if (!element.classList.contains(name)) return;
  element.classList.remove(name);
  if (element.getAttribute('class') === '') element.removeAttribute('class');
}

function freeze(block: HTMLElement): void {
  document.documentElement.classList.add('vq-dragdrop-prevent');
  if (frozen.has(block)) return;
  frozen.set(block, block.getAttribute('contenteditable'));
  block.classList.add('vq-dragdrop-frozen');
  block.setAttribute('contenteditable', 'false');
}

export function thaw(): void {
  for (const [block, editable] of frozen) {
    removeClass(block, 'vq-dragdrop-frozen');
    if (editable === null) block.removeAttribute('contenteditable');
    else block.setAttribute('contenteditable', editable);
  }
  frozen.clear();
}

/** Handles and signs stand left of their blocks: in a margin, the pointer means what is right of it. */
function elementAt(x: number, y: number): Element | null {
  const found = document.elementFromPoint(x, y);
  if (!isVqnote(found) && !isList(found)) return found;
  const padding = Number.parseFloat(getComputedStyle(found).paddingLeft) * getZoom();
  const inner = windowRect(found).left + padding + 2;
  return inner > x ? elementAt(inner, y) : found;
}

function blockAbove({ clientX, clientY }: Pointer, field: HTMLElement): HTMLElement | null {
  const element = elementAt(clientX, clientY - reach);
  if (!element || !field.contains(element) || closest(element, 'vq-adornments')) return null;
  const block = closest(element, 'li') ?? getAncestor(element, isBlockNode, true);
  const isContainer = [isVqnote, isTd, isList, isBlockObject].some(test => test(block));
  if (!block || isContainer || block.matches('tr, tbody, vq-table > *')) return null;
  return windowRect(block).bottom > clientY ? null : block;
}

function createDropLine(): HTMLElement {
  const [line, ...parts] = ['line', 'linelevel', 'linenotch', 'linebreak'].map(name => {
    const element = document.createElement('div');
    element.className = `vq-drop-${name}`;
    return element;
  });
  line.append(...parts);
  // It glides from place to place, but not to its first one.
  setTimeout(() => line.classList.add('vq-drop-line-animate'));
  return getContainer().appendChild(line);
}

function drawDropLine(state: DragState, block: HTMLElement): void {
  state.dropline ??= createDropLine();
  const { classList, style } = state.dropline;
  classList.toggle('vq-drop-indentedline', state.dropArea !== null);
  for (const area of Object.values(droparea))
    classList.toggle(`vq-drop-indentedline-${area}`, state.dropArea === area);
  const { left, bottom, width } = windowRect(block);
  const more = isLi(block) ? signWidth : 0;
  style.width = `${width + more}px`;
  style.top = `${window.scrollY + bottom - 1}px`;
  style.left = `${window.scrollX + left - more}px`;
}

/** Chooses the block after which the dragged blocks land. True: the place is a new one. */
export function updateDroppableTarget(pointer: Pointer, state: DragState): boolean {
  const block = isBlockDrag(state.dragType) ? blockAbove(pointer, state.editor!.field) : null;
  if (!block || block.closest('.vq-dragdrop-dragged')) return false;
  if (!itemsAllowed(state.dragContentTypes, block)) {
    freeze(block);
    return false;
  }
  document.documentElement.classList.remove('vq-dragdrop-prevent');
  const isSame = block === state.dropTarget;
  if (!isSame) state.dropClientX = pointer.clientX;
  const side = pointer.clientX - state.dropClientX > nestingStep ? droparea.RIGHT : droparea.LEFT;
  const area = block.matches('li') && !isList(block.nextElementSibling) ? side : null;
  if (isSame && area === state.dropArea) return false;
  state.dropTarget = block;
  state.dropArea = area;
  drawDropLine(state, block);
  return true;
}
