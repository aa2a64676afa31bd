import type { ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { pluginKeys } from '../../base/editor/pluginKeys';

export interface DragState {
  dragging: boolean;
  dropping: boolean;
  /** The place under the pointer refuses the drop. */
  preventingDrop: boolean;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    dragDrop: DragState;
  }
}

export const idle: DragState = { dragging: false, dropping: false, preventingDrop: false };
export const dragDropKey = pluginKeys.dragDrop;

const log = getLogger('dragdrop');

export function setDragState(view: EditorView, partial: Partial<DragState>): void {
  const state = dragDropKey.getState(view.state) ?? idle;
  const merged = { ...state, ...partial };
  if (Object.keys(merged).every(name => merged[name as keyof DragState] === state[name as keyof DragState]))
    return;
  view.dispatch(view.state.tr.setMeta(dragDropKey, merged));
}

/** The document position under the mouse. */
export function getDropContext(view: EditorView, event: MouseEvent): ResolvedPos | null {
  try {
    const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
    return at && view.state.doc.resolve(at.pos);
  } catch (error) {
    log.warn('getContextFromMouseEvent error', error);
    return null;
  }
}

let nodeTypes = new WeakMap<Slice, ReadonlySet<string>>();

/** Forgets what `sliceNodeTypes` remembers of the last drag. */
export function forgetSlices(): void {
  nodeTypes = new WeakMap();
}

/** The names of the node types inside a slice, past the wrappers that it is open in. */
export function sliceNodeTypes(slice: Slice): ReadonlySet<string> {
  let types = nodeTypes.get(slice);
  if (!types) {
    const found = new Set<string>();
    let { content } = slice;
    for (let depth = slice.openStart; depth > 0 && content.childCount === 1; depth--)
      content = content.child(0).content;
    content.descendants(node => {
      found.add(node.type.name);
    });
    types = found;
    nodeTypes.set(slice, types);
  }
  return types;
}

/** A node type that must not be lost is gone from what would be dropped. */
export function dropRemovesProtectedNode(view: EditorView, original: Slice, processed: Slice): boolean {
  if (original === processed) return false;
  const left = sliceNodeTypes(processed);
  return [...sliceNodeTypes(original)].some(
    name => !left.has(name) && view.state.schema.nodes[name].spec.preventDropIfRemoved,
  );
}

/** The first `draggable` attribute from the element upward decides. */
export function hasDraggableAncestor(element: Element | null): boolean {
  return element?.closest('[draggable]')?.getAttribute('draggable') === 'true';
}
