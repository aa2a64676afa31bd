/*
 * Keeps which item shows its drag handle and what is selected for dragging. The setters attach a
 * request to a transaction, and `applyListDragState` works out the next state from it. A
 * transaction carries one request at most, since both kinds share the same key and a second
 * replaces the first.
 */
import { PluginKey, type Transaction } from 'prosemirror-state';

export interface ListDragState {
  /** Before the item under the mouse, whose handle shows. */
  listItemPos: number | null;
  /** What is selected for dragging: one item, or an item with the list below it. */
  listDragSelection: 'single' | 'parent-child' | null;
}

type Meta =
  | { type: 'SetListDragSelection'; payload: ListDragState['listDragSelection'] }
  | { type: 'SetListItemPos'; payload: number | null };

export const listDragKey = new PluginKey<ListDragState>('listDrag');

const idle: ListDragState = { listItemPos: null, listDragSelection: null };

export const setListDragSelection = (
  tr: Transaction,
  payload: ListDragState['listDragSelection'],
): Transaction => tr.setMeta(listDragKey, { type: 'SetListDragSelection', payload } satisfies Meta);

export const setListItemPos = (tr: Transaction, payload: number | null): Transaction =>
  tr.setMeta(listDragKey, { type: 'SetListItemPos', payload } satisfies Meta);

export const initListDragState = () => idle;

export function applyListDragState(tr: Transaction, state: ListDragState): ListDragState {
  // Positions may have shifted, so any edit drops the handle and the drag together.
  if (tr.docChanged) return state === idle ? state : idle;
  const meta: Meta | undefined = tr.getMeta(listDragKey);
  // This comes before the selection check because taking an item sets the selection and this mark
  // in one transaction.
  if (meta?.type === 'SetListDragSelection') return { ...state, listDragSelection: meta.payload };
  // Outside a drag, a new selection hides the handle until the mouse moves again.
  if (!state.listDragSelection && tr.selectionSet) return state.listItemPos === null ? state : idle;
  if (meta?.type === 'SetListItemPos') return { ...state, listItemPos: meta.payload };
  return state;
}
