import { isEmptyContent } from '../../base/dom/emptiness';
import { liftOutOf } from '../../base/dom/liftOutOf';
import { linkFor } from '../../base/dom/links';
import { isBlockNode, isElementNode } from '../../base/dom/nodeKinds';
import { transparentImage } from '../../base/dom/transparentImage';
import { closest, getAncestor } from '../../base/dom/walkNodes';
import { createDragState, type DragState, dragtypes } from '../../base/drag/DragState';
import type { Editor } from '../../base/editor/Editor';
import {
  createFromPoints,
  fromInfo,
  placeCaretAfter,
  selectNode,
  selectRange,
} from '../../base/range/rangePoints';
import { besideLink } from '../../base/range/withWholeCard';
import { revealedSectionFor } from '../../base/structure/sectionEdges';
import { itemsAllowed } from '../../base/structure/structureRules';
import { isBlockDrag } from './drag';
import { removeClass, thaw } from './dropPlace';
import { removeGhost } from './ghost';
import { moveBlocks } from './moveBlocks';

const isDroppableTarget = (target: Node, { dragContentTypes }: DragState) =>
  itemsAllowed(dragContentTypes, target);

function unmark({ draggedNodes }: DragState): void {
  for (const node of draggedNodes) if (isElementNode(node)) removeClass(node, 'vq-dragdrop-dragged');
  thaw();
}

function keepLineOpen(line: Element | null): void {
  if (line?.isConnected && isEmptyContent(line) && !line.querySelector('br'))
    line.append(document.createElement('br'));
}

/** A picture or a file stays the node that it is. */
function moveInline(node: ChildNode, place: Range, editor: Editor): boolean {
  const line = getAncestor(node, isBlockNode);
  const link = closest(node, 'a');
  const moved = link?.childNodes.length === 1 ? link : node;
  if (moved.contains(place.startContainer)) return false;
  const target = getAncestor(place.startContainer, isBlockNode, true);
  const placeholder = target && isEmptyContent(target) ? target.querySelector('br') : null;
  besideLink(place).insertNode(moved);
  // Behind a link within a link the words would lose their address.
  const around = moved === link && linkFor(moved.parentNode);
  if (around) liftOutOf(around, moved);
  moved.parentNode?.normalize();
  placeholder?.remove();
  keepLineOpen(line);
  const range = selectNode(moved).cloneRange();
  placeCaretAfter(moved);
  editor.dispatchEvent('domupdate', { range, paste: false });
  return true;
}

/** Deletes the range, and gives the place as it is afterwards. */
function deleteKeeping(place: Range, dragged: Range, editor: Editor): Range | null {
  // The browser rebuilds the lines that it joins, and keeps of them only what shows.
  const mark = document.createElement('img');
  mark.src = transparentImage;
  mark.id = 'vq-drop-mark';
  place.insertNode(mark);
  selectRange(dragged);
  editor.execCommand('delete', 'selection');
  const found = editor.field.querySelector('#vq-drop-mark');
  if (!found) return editor.getRange();
  const caret = document.createRange();
  caret.setStartBefore(found);
  caret.collapse(true);
  found.remove();
  // At the edge of a link it has left an empty text, and the caret would seem to be within.
  caret.startContainer.normalize();
  return caret;
}

/** Text comes in as what is pasted does. */
function dropSelection({ dataTransfer }: DragEvent, place: Range, state: DragState, editor: Editor): boolean {
  const values = ['text/html', 'text/plain']
    .map(type => ({ type, value: dataTransfer?.getData(type) ?? '' }))
    .filter(({ value }) => value);
  const dragged = state.dragStartedInNote ? state.selection?.range : undefined;
  if (!values.length || dragged?.collapsed) return false;
  if (dragged) {
    if (dragged.isPointInRange(place.startContainer, place.startOffset)) return false;
    const section = revealedSectionFor(dragged.startContainer);
    // A slip of the hand must not bring a secret into the open.
    if (section && section !== revealedSectionFor(place.startContainer)) return false;
  }
  if (!dragged) selectRange(place);
  editor.enterEditMode();
  editor.multirange.clear();
  const caret = dragged ? deleteKeeping(place, dragged, editor) : place;
  if (caret) selectRange(caret);
  editor.dispatchStyleChange();
  return editor.execCommand('paste', { values, fromDrag: true }) || dragged !== undefined;
}

function dropBlocks(state: DragState, editor: Editor): boolean {
  // Moving a node takes the selection out of it.
  const { startContainer, startOffset } = editor.getRange() ?? {};
  if (!moveBlocks(state)) return false;
  if (startContainer && state.draggedNodes.some(node => node.contains(startContainer)))
    selectRange(fromInfo({ container: startContainer, offset: startOffset ?? 0 }));
  return true;
}

/** Does what the release means. False: the note is as it was. */
export function dropItems(event: MouseEvent, state: DragState, editor: Editor): boolean {
  if (editor.readOnly) return false;
  const isBlocks = isBlockDrag(state.dragType);
  const place = isBlocks ? null : createFromPoints(event.clientX, event.clientY);
  state.dropRange = place;
  const container = isBlocks ? state.dropTarget?.parentNode : place?.startContainer;
  if (!container || !editor.field.contains(container) || !isDroppableTarget(container, state)) return false;
  if (!state.dragStartedInNote && state.handleOutsideDrop?.(event as DragEvent, state)) return true;
  // The marks of the drag are no part of the step that can be undone.
  unmark(state);
  const element = closest(container, '*');
  if (!isBlocks && (closest(container, 'vq-adornments') || element?.closest('[contenteditable="false"]')))
    return false;
  const move = () => {
    if (!place) return dropBlocks(state, editor);
    if (state.dragType === dragtypes.NATIVE) return dropSelection(event as DragEvent, place, state, editor);
    return moveInline(state.draggedNodes[0] as ChildNode, place, editor);
  };
  editor.dispatchBeforeChange();
  return editor.undoRedo ? editor.undoRedo.asOneStep(move) : move();
}

/** Ends a drag or a hint, and leaves no trace of it. With `animate` the ghost flies back. */
export function clear(state: DragState, animate = false): boolean {
  if (!state.dragging && !state.isAboutToDrag) return false;
  if (state.dragging) state.editor?.lentSelection.lend();
  unmark(state);
  removeGhost(state, animate);
  clearInterval(state.scrollId);
  state.dropline?.remove();
  Object.assign(state, createDragState());
  document.documentElement.classList.remove(
    'vq-dragdrop-dragging',
    'vq-dragdrop-willdrag',
    'vq-dragdrop-prevent',
  );
  document.body.classList.remove('vq-selecting');
  return true;
}

export function clearHint(state: DragState): void {
  if (state.isAboutToDrag && !state.dragging) clear(state);
}

/** A host that answers a drop with a paste of its own ends the drag by it. */
export function handlePaste({ context: { dragState }, life }: Editor): void {
  if (dragState.dragging) life.setTimeout(() => dragState.nativeDrag && clear(dragState));
}
