/*
 * Decides what kind of drag a node can begin, starts it, and scrolls the page while it lasts. The
 * steps share one DragState: a hint may store the type and target ahead of the press, `start`
 * takes these over or works them out, then lets the type's provider fill in the content types and
 * dragged nodes. A browser drag from the note is expected to pass `shouldPreventNativeDrag` first.
 * The scrolling timer started here runs until `clear` in drop.ts stops it.
 */
import { isElementNode, matches } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { type DragState, type DragType, dragtypes, type Pointer } from '../../base/drag/DragState';
import type { Editor } from '../../base/editor/Editor';
import { selectNode } from '../../base/range/rangePoints';
import { selectedCells } from '../../base/range/selected';
import { revealedSectionFor } from '../../base/structure/sectionEdges';
import { allProviders, providerFor } from './dragProviders';
import { setGhostImage, updateGhostPosition } from './ghost';

const { IMAGE, ATTACHMENT, TODO, LIST, TABLE, NATIVE } = dragtypes;

/** They land after a block; all else at a caret. */
export const isBlockDrag = (type: DragType | ''): boolean => type === TODO || type === LIST || type === TABLE;

/**
 * Null for a text node, for a type without a provider, and where the provider finds nothing to
 * drag.
 */
const targetFor = (type: DragType | '', node: Node) =>
  (isElementNode(node) && providerFor(type)?.getDraggableTarget?.(node)) || null;

/** A click on a picture selects it: it is still the picture that is dragged. */
function holdsOnly(range: Range, node: Node): boolean {
  // Any selected character, even a space, makes it more than the picture.
  if (!range.intersectsNode(node) || String(range)) return false;
  // A picture alone counts 1 and passes; a picture with a rule beside it counts 2 and fails.
  return range.cloneContents().querySelectorAll('img, embed, object, hr, table').length === 1;
}

/**
 * The order of the conditions is the precedence: the first type that holds and whose provider
 * finds a target wins. A picture inside a list item is thus tried as IMAGE before LIST.
 */
function getDragType(node: Node, editor: Editor, nativeDrag = false): DragType | false {
  const { layoutManager } = editor.context;
  const range = editor.getRange();
  const collapsed = range?.collapsed ?? true;
  const isSelected = collapsed || range!.intersectsNode(node);
  const isAlone = collapsed || holdsOnly(range!, node);
  const movesBlocks = !nativeDrag && !editor.readOnly;
  const conditions: [DragType, boolean][] = [
    [IMAGE, isAlone],
    [ATTACHMENT, isSelected && (isAlone || closest(node, 'vq-table') !== null)],
    [TODO, movesBlocks && collapsed && layoutManager.todo],
    [LIST, movesBlocks && collapsed && layoutManager.list && !closest(node, 'vq-adornments')],
    [TABLE, movesBlocks && layoutManager.table],
  ];
  const [type] = conditions.find(([each, holds]) => holds && targetFor(each, node)) ?? [];
  // Without a special type, the browser may still carry the selection, or a node while nothing is
  // selected; a mouse drag gets false.
  return type ?? (nativeDrag && isSelected && NATIVE);
}

/** Says that a press on the node would drag its block. */
export function updateDragHint(node: Node, editor: Editor): boolean {
  const state = editor.context.dragState;
  const type = !state.dragging && editor.getRange()?.collapsed !== false && getDragType(node, editor);
  if (!type || !isBlockDrag(type)) return false;
  // `start` prefers this type and target to its own search, so a stale hint must be cleared before
  // another node is dragged.
  Object.assign(state, { isAboutToDrag: true, dragType: type, target: targetFor(type, node) });
  document.documentElement.classList.add('vq-dragdrop-willdrag');
  return true;
}

export const isDraggableHandle = (node: Node | null): boolean =>
  isElementNode(node) && allProviders().some(provider => provider.isDraggableHandle?.(node));

interface StartOptions {
  event: MouseEvent;
  editor: Editor;
  nativeDrag?: boolean;
  dragStartedInNote: boolean;
  setDataTransfer?: (event: DragEvent) => Record<string, string> | undefined;
  handleOutsideDrop?: DragState['handleOutsideDrop'];
}

/**
 * False means that nothing was changed: a drag is already running, or the node has no type.
 */
export function start(node: Node, state: DragState, options: StartOptions): boolean {
  const { event, editor, nativeDrag = false, dragStartedInNote, handleOutsideDrop = null } = options;
  if (state.dragging) return false;
  const type = state.dragType || (dragStartedInNote ? getDragType(node, editor, nativeDrag) : NATIVE);
  if (!type) return false;
  // A native drag needs a range to carry. This must come before the selection is read below.
  if (type === NATIVE && dragStartedInNote && editor.getRange()?.collapsed !== false) selectNode(node);
  const { classList } = document.documentElement;
  classList.remove('vq-dragdrop-willdrag');
  classList.add('vq-dragdrop-dragging');
  const selection = dragStartedInNote && nativeDrag ? editor.selection.getSelection() : null;
  Object.assign(state, {
    dragging: true,
    dragType: type,
    dragStartedInNote,
    nativeDrag,
    editor,
    handleOutsideDrop,
  });
  // A clone stays put when something else is selected during the drag.
  state.selection = selection && { ...selection, range: editor.getRange()!.cloneRange() };
  state.target ??= targetFor(type, node);
  state.dataTransfer = (event as DragEvent).dataTransfer ?? null;
  const provider = providerFor(type)!;
  // The provider reads the type, origin and selection from the state, so these are set before it
  // is asked.
  state.dragContentTypes = provider.getDragContentTypes(state);
  provider.prepareForDrag?.(state);
  state.draggedNodes = provider.getDraggedNodes?.(state) ?? [];
  // Built before the nodes are marked, so that an image copied from them would not carry the mark.
  setGhostImage(state);
  for (const dragged of state.draggedNodes)
    if (isElementNode(dragged)) dragged.classList.add('vq-dragdrop-dragged');
  if (state.dataTransfer && dragStartedInNote)
    state.dataTransferContent = options.setDataTransfer?.(event as DragEvent) ?? {};
  return true;
}

/** A business account's files come on demand: what isn't there yet can't be handed on. */
function hasUnloadedResourceInSelection(editor: Editor): boolean {
  const { client, user } = editor.config;
  if (client !== 'win' || String(user.isBusiness) !== 'true') return false;
  return Boolean(
    editor.getRange()?.cloneContents().querySelector('[data-state="loading"], [data-state="unloaded"]'),
  );
}

export function shouldPreventNativeDrag(node: Node, editor: Editor): boolean {
  const range = editor.getRange();
  if (selectedCells(editor).length && closest(node, 'vq-table')) return true;
  if (!range || range.collapsed) return matches(node, '.vq-todo');
  // The ends must lie in the same revealed section, or both in none.
  const isCut = revealedSectionFor(range.startContainer) !== revealedSectionFor(range.endContainer);
  return isCut || hasUnloadedResourceInSelection(editor);
}

/** Near the window's upper or lower edge the page moves, also while the pointer rests. */
export function scrollWhenNeeded({ clientX, clientY }: Pointer, state: DragState): void {
  if (!state.dragging) return;
  // Stored on each call, because the timer that is already running reads the latest position from
  // here.
  state.position = { clientX, clientY };
  if (state.scrolling) return;
  state.scrolling = true;
  const noteEnd = state.editor!.field.getBoundingClientRect().bottom + window.scrollY;
  state.scrollId = window.setInterval(() => {
    const position = state.position as Pointer;
    // Clamped, since the pointer may be outside the window. In a window 1000 high, a pointer at
    // 100 gives 0.1 and scrolls up 9 pixels a tick; at 900 it gives 0.9 and scrolls down 9.
    const share = Math.min(Math.max(position.clientY / window.innerHeight, 0), 1);
    if (share < 0.2) window.scrollBy(0, -10 * (1 - share));
    else if (share > 0.8 && window.scrollY + window.innerHeight <= noteEnd) window.scrollBy(0, 10 * share);
    // The ghost is placed in page coordinates, so a scroll would carry it away from a resting
    // pointer.
    updateGhostPosition(position, state);
  }, 10);
}
