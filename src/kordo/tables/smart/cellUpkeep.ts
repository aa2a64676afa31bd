import { isHistoryTransaction } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { type EditorState, Selection, type Transaction } from 'prosemirror-state';
import { changedRanges } from '../../base/document/selectionRanges';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { isNoChange } from '../../base/editor/sharedMetas';
import { hasRole } from '../../base/schema/nodeRoles';
import { typeInfoOf } from '../../base/tables/cellTypeInfo';
import { findCellById, findDataCell, findSmartTable, type TableInfo } from '../../base/tables/tableFinders';
import { dateText, isEmpty, isNumeric, timeIn } from '../cells/cellValues';
import { conversions } from '../cells/conversions.carried';
import { rewriteCell } from '../cells/setColumnType';
import { rowCreateTime } from '../cells/smartTableFormats';

/** What two collaborators pick, or tick, at once stands in a cell twice. */
function dropDoubles(tr: Transaction): void {
  const doubles: [number, number][] = [];
  tr.doc.forEach((table, tablePos) => {
    if (table.type.name !== 'smarttable') return;
    table.descendants((cell, offset) => {
      if (cell.type.name !== 'td') return cell.type.name === 'tr';
      const { type } = typeInfoOf(cell);
      if (!['singleSelect', 'multipleSelect', 'checkBox'].includes(type)) return false;
      cell.forEach((paragraph, paragraphOffset) => {
        const seen = new Set<string>();
        paragraph.forEach((inner, innerOffset, index) => {
          const { title, color, backgroundColor } = inner.attrs;
          const name =
            inner.type.name === 'capsuletext' ? JSON.stringify([title, color, backgroundColor]) : '';
          const isDouble = inner.type.name === 'todo' ? index > 0 : name !== '' && seen.has(name);
          seen.add(name);
          const pos = tablePos + 1 + offset + 1 + paragraphOffset + 1 + innerOffset;
          if (isDouble) doubles.push([pos, pos + inner.nodeSize]);
        });
      });
      return false;
    });
  });
  for (const [from, to] of doubles.reverse()) tr.delete(from, to);
}

/** The typed cells that a change has touched, the last first. */
function changedCells(
  transactions: readonly Transaction[],
  state: EditorState,
  types: readonly string[],
): TableInfo[] {
  const cells = new Map<number, Node>();
  const isOfType = (node: Node) => node.type.name === 'td' && types.includes(typeInfoOf(node).type);
  transactions.forEach((transaction, i) => {
    const later = transactions.slice(i + 1);
    const map = (pos: number, side: number) => later.reduce((at, { mapping }) => mapping.map(at, side), pos);
    for (const { from, to } of changedRanges(transaction)) {
      const [start, end] = [map(from, -1), Math.min(map(to, 1), state.doc.content.size)];
      const around = findDataCell(state.doc.resolve(start));
      if (around && isOfType(around.node) && findSmartTable(state.doc.resolve(start)))
        cells.set(around.pos, around.node);
      if (around && end <= around.pos + around.node.nodeSize) continue;
      state.doc.nodesBetween(start, end, (node, pos) => {
        if (isOfType(node)) cells.set(pos, node);
        return ['smarttable', 'tr', 'doc'].includes(node.type.name);
      });
    }
  });
  return [...cells].map(([pos, node]) => ({ pos, node })).sort((a, b) => b.pos - a.pos);
}

/** Their cells always show something, and get it back when they are emptied. */
const neverEmpty = ['checkBox', 'degree', 'progressBar', 'createTime'];

const tidied = ['text', 'attachment', 'date', 'number', 'percent', 'currency', ...neverEmpty];

function tidyCells(tr: Transaction, transactions: readonly Transaction[], state: EditorState): void {
  const isAttachment = (block: Node) => hasRole(block, 'attachment');
  const { before } = transactions[0];
  for (const { pos, node } of changedCells(transactions, state, tidied)) {
    const typeInfo = typeInfoOf(node);
    if (typeInfo.type === 'date') {
      // The date goes with its text, and is what that says once some of it has been replaced.
      const { textContent: text, attrs } = node;
      const shown = dateText(attrs.cellValue, typeInfo.data);
      if (!attrs.cellValue || text === shown) continue;
      // One that comes with a pasted table may never have been seen, and has yet to write its text.
      const place = findCellById(before, attrs.blockId);
      const old = place === undefined ? '' : before.nodeAt(place)!.textContent;
      if (old && (!text || (old === shown && node.childCount === 1)))
        tr.setNodeAttribute(pos, 'cellValue', String(timeIn(text) ?? ''));
    } else if (typeInfo.type !== 'attachment') {
      if (isEmpty(node) && neverEmpty.includes(typeInfo.type))
        rewriteCell(
          tr,
          pos,
          conversions().convertCell(node, typeInfo, rowCreateTime(state.doc.resolve(pos).parent)),
        );
      // Beside its text a stored cell may say which number it holds. That is an old one now, unless it was pasted, too.
      const hasNumber = typeInfo.type === 'text' || isNumeric(typeInfo.type);
      if (!hasNumber || !node.attrs.cellValue) continue;
      const place = findCellById(before, node.attrs.blockId);
      const old = place === undefined ? node : before.nodeAt(place)!;
      if (old.textContent !== node.textContent && old.attrs.cellValue === node.attrs.cellValue)
        tr.setNodeAttribute(pos, 'cellValue', '');
    } else if (node.content.content.some(isAttachment)) {
      // The line that held its place goes; what was pasted there stays.
      const others: [number, number][] = [];
      node.forEach((block, offset) => {
        if (isEmpty(block)) others.push([pos + 1 + offset, pos + 1 + offset + block.nodeSize]);
      });
      for (const [from, to] of others.reverse()) tr.delete(from, to);
      // With its line the caret would go to the next cell.
      const { from } = state.selection;
      const end = pos + tr.doc.nodeAt(pos)!.nodeSize - 1;
      if (from > pos && from < pos + node.nodeSize && tr.selection.from > end)
        tr.setSelection(Selection.near(tr.doc.resolve(end), -1));
    }
  }
}

/** What follows from a change for the cells of smart tables. */
export function keepCellsSound(
  transactions: readonly Transaction[],
  _old: EditorState,
  state: EditorState,
): Transaction | null {
  if (!transactions.some(tr => tr.docChanged && !isNoChange(tr))) return null;
  // An undo brings back what was there. What came on top of that, the steps before it would know nothing of.
  if (transactions.some(isHistoryTransaction)) return null;
  const { tr } = state;
  const shared = transactions[0].getMeta(pluginKeys.ySync);
  if (shared?.isChangeOrigin) {
    dropDoubles(tr);
  } else tidyCells(tr, transactions, state);
  return tr.docChanged ? tr : null;
}
