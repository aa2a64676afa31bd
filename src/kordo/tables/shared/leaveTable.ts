/*
 * Answers a bare up or down arrow when an empty text cursor stands at the outer edge of a table
 * with nothing beyond it. The checks narrow from key to table, row, block and line, and the first
 * that fails returns false without touching the document. Otherwise one transaction adds an empty
 * paragraph there and moves the cursor into it.
 */
import { TextSelection } from 'prosemirror-state';
import { TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { findAnyCell, findAnyTable } from '../../base/tables/tableFinders';
import { cellRectAt } from '../../base/tables/tableSelection';

/** From the last row of a table that ends the note, or the first of one that begins it, a key leads to a new line. */
export function leaveTable(
  view: EditorView,
  { key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent,
): boolean {
  const isDown = key === 'ArrowDown';
  const { selection, doc, tr, schema } = view.state;
  if ((!isDown && key !== 'ArrowUp') || shiftKey || ctrlKey || metaKey || altKey) return false;
  if (!view.editable || !(selection instanceof TextSelection) || !selection.empty) return false;
  const table = findAnyTable(selection.$from);
  const cell = findAnyCell(selection.$from);
  if (!table || !cell) return false;
  const pos = isDown ? table.pos + table.node.nodeSize : table.pos;
  const $edge = doc.resolve(pos);
  if (isDown ? $edge.nodeAfter : $edge.nodeBefore) return false;
  const { top, bottom } = cellRectAt(table, cell.pos);
  // A merged cell counts by its far edge: over the last two of three rows its bottom is 3, the
  // table's height, so it passes.
  if (isDown ? bottom < TableMap.get(table.node).height : top > 0) return false;
  const $cell = doc.resolve(cell.pos);
  // The place before a cell lies at the row's depth, so one deeper gives the index of the cursor's
  // block within the cell.
  const block = selection.$from.index($cell.depth + 1);
  const isAtEdge = isDown ? block === cell.node.childCount - 1 : block === 0;
  if (!isAtEdge || !view.endOfTextblock(isDown ? 'down' : 'up')) return false;
  tr.insert(pos, schema.nodes.p.create());
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, pos + 1)).scrollIntoView());
  return true;
}
