import { NodeSelection, Plugin } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { dropPointAt } from '../../base/clipboard/dropPointAt';
import { platform } from '../../base/config/platform';
import { findInSelection } from '../../base/document/findNodes';
import { dragOf, setDrag } from '../../base/editor/frameworkInternals';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { bringsDropped } from '../../base/editor/sharedMetas';
import { isInSmartTable, isInTable } from '../../base/tables/tableFinders';
import { buildDragImage, clearDragImage, dragImageOffset, placeDragImage } from './dragImages';
import {
  type DragState,
  dragDropKey,
  dropRemovesProtectedNode,
  forgetSlices,
  getDropContext,
  idle,
  setDragState,
} from './dragState';
import { drags } from './drags.carried';

const log = getLogger('dragdrop');

/** Larger slices aren't tried out while they are dragged about. */
const largestTried = 100_000;

/** Whether a position refuses the drag that is under way. */
let refusals: Map<string, boolean> | undefined;

function endDrag(view: EditorView): void {
  refusals = undefined;
  forgetSlices();
  clearDragImage();
  setDragState(view, idle);
}

/** What the hand holds can be gone by then, such as an item's handle, and nothing above it would hear of the end. */
function hearEnd(view: EditorView, { target }: DragEvent): void {
  const onEnd = () => {
    if (!(target as globalThis.Node).isConnected)
      view.dom.dispatchEvent(new DragEvent('dragend', { bubbles: true }));
  };
  target?.addEventListener('dragend', onEnd, { once: true });
}

function onDragStart(view: EditorView, event: DragEvent): boolean {
  refusals = new Map();
  const { selection } = view.state;
  if (selection instanceof CellSelection) {
    const $pos = getDropContext(view, event);
    if (!$pos) return true;
    // Cells are dragged by one that was selected, or by their own table's handles: these may lie in another's cell.
    const isInCell = isInTable($pos) || isInSmartTable($pos);
    const target = event.target as Element;
    if (
      isInCell &&
      !view.isCellHeld &&
      target.closest?.('td, th, vq-table, vq-smarttable')?.matches('td, th')
    ) {
      event.preventDefault();
      return true;
    }
  }
  hearEnd(view, event);
  drags().startDrag(view, event);
  const image = buildDragImage(view, event);
  placeDragImage(image.element);
  event.dataTransfer?.setDragImage(image.element, dragImageOffset('x', image), dragImageOffset('y', image));
  const table = (event.target as Element).closest?.('vq-smarttable, vq-table');
  if (table) event.dataTransfer?.setData('draggedNode', table.nodeName);
  return true;
}

/** The drag's record; one from outside gets its own when it comes over the note. */
function currentDrag(view: EditorView, { dataTransfer }: DragEvent) {
  let drag = dragOf(view);
  if (!drag) {
    const types = dataTransfer?.types ?? [];
    const tableDrag = (['column', 'row'] as const).find(kind => types.includes(`x.drop-as/${kind}`));
    drag = { move: false, slice: null, tableDrag };
    setDrag(view, drag);
  }
  return drag;
}

function onDragOver(view: EditorView, event: DragEvent): boolean {
  const drag = currentDrag(view, event);
  const $pos = getDropContext(view, event);
  // At one position a block lands above or below the line, by the pointer's height.
  const place = $pos && `${$pos.pos} ${drag.slice && dropPointAt(view, event, $pos.pos, drag.slice)}`;
  let isRefused = place ? refusals?.get(place) : undefined;
  if (isRefused === undefined) {
    isRefused = view.someProp('handleDragOver', handle => handle(view, event, drag.slice, $pos)) === true;
    if (place) refusals?.set(place, isRefused);
  }
  if (event.dataTransfer && !platform.getIsMac()) {
    const { effectAllowed } = event.dataTransfer;
    try {
      if (isRefused) event.dataTransfer.dropEffect = 'none';
      else if (drag.slice) event.dataTransfer.dropEffect = drag.move ? 'move' : 'copy';
      // A source that offers only a copy would take this for a refusal.
      else if (!/^(copy|link|copyLink)$/.test(effectAllowed)) event.dataTransfer.dropEffect = 'move';
    } catch (error) {
      log.error('dragover: 设置 dropEffect 失败', error);
    }
  }
  drag.preventingDrop = isRefused;
  setDragState(view, { dragging: true, preventingDrop: isRefused });
  return false;
}

function onDragEnter(view: EditorView, event: DragEvent): boolean {
  const drag = dragOf(view);
  const $pos = drag && getDropContext(view, event);
  if (!drag?.slice || !$pos || drag.slice.size >= largestTried) return false;
  const { slice } = drag;
  const processed = drags().transformForDrop(view, slice, $pos, drag);
  drag.processedSlice = processed;
  const isRefused =
    dropRemovesProtectedNode(view, slice, processed) ||
    view.someProp('handleDragEnter', handle => handle(view, event, slice, $pos)) === true;
  drag.preventingDrop = isRefused;
  setDragState(view, { dragging: true, preventingDrop: isRefused });
  return false;
}

/** Tables don't go into tables of the other kind, nor a smart table into a code block. */
function isTableInWrongPlace({ dataTransfer, target }: DragEvent): boolean {
  const place = (target as Element).closest?.('vq-codeblock, vq-table, vq-smarttable')?.nodeName;
  const dragged = dataTransfer?.getData('draggedNode');
  if (dragged === 'VQ-SMARTTABLE') return place === 'VQ-CODEBLOCK' || place === 'VQ-TABLE';
  return dragged === 'VQ-TABLE' && place === 'VQ-SMARTTABLE';
}

function onDrop(view: EditorView, event: DragEvent): boolean {
  if (isTableInWrongPlace(event)) {
    event.preventDefault();
    setDrag(view, null);
    endDrag(view);
    return true;
  }
  setDragState(view, { dropping: true });
  let isHandled = true;
  try {
    isHandled = drags().handleDrop(view, event);
  } finally {
    endDrag(view);
  }
  return isHandled;
}

/** A field beside the note gets a copy of what is dropped there. The web view would take it out of the note. */
function keepDragged(event: InputEvent): void {
  if (event.inputType === 'deleteByDrag') event.preventDefault();
}

/** Drags and drops inside the note. Other plugins refine it through the hooks of the view. */
export function dragDropPlugin(): Plugin<DragState> {
  return new Plugin<DragState>({
    key: dragDropKey,
    state: {
      init: () => idle,
      apply(tr, state) {
        const isOver = bringsDropped(tr) || tr.getMeta(pluginKeys.caretLocation);
        return isOver ? idle : (tr.getMeta(dragDropKey) ?? state);
      },
    },
    view(view) {
      const { classList } = view.dom.ownerDocument.body;
      const show = ({ dragging, preventingDrop }: DragState) => {
        classList.toggle('kordo-dragging', dragging);
        classList.toggle('kordo-preventingDrop', preventingDrop);
      };
      view.dom.addEventListener('beforeinput', keepDragged, true);
      return {
        update(_, before) {
          if (before.doc !== view.state.doc && dragOf(view)) drags().renewDrag(view);
          const state = dragDropKey.getState(view.state);
          if (state && state !== dragDropKey.getState(before)) show(state);
        },
        destroy: () => show(idle),
      };
    },
    props: {
      decorations(state) {
        const dragState = dragDropKey.getState(state);
        const { selection, doc } = state;
        // Without a drag there is nothing that a block could show.
        if (!dragState || dragState === idle || !(selection instanceof NodeSelection)) return null;
        const nodes = findInSelection(selection, node => !node.isText);
        return DecorationSet.create(
          doc,
          nodes.map(({ pos, nodeAfter }) =>
            Decoration.node(pos, pos + nodeAfter!.nodeSize, {}, { dragState }),
          ),
        );
      },
      handleDOMEvents: {
        dragstart: onDragStart,
        dragover: onDragOver,
        dragenter: onDragEnter,
        dragend: view => {
          endDrag(view);
          return false;
        },
        drop: onDrop,
      },
    },
  });
}
