import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../base/commands/undoSteps';
import { pluginKeys } from '../../base/editor/pluginKeys';
import type { DropCursorAnswer } from '../../base/editor/viewHooks';
import { canDropSlice } from '../../base/utils/docUtils';
import { changedRanges } from '../../base/utils/selectionUtils';
import {
  findDataCell,
  findSmartTable,
  isInSmartTable,
  isInTable,
  type TableInfo,
} from '../../base/utils/tableFinders';
import { acceptsDrops } from '../cells/cellTypes';
import { getCellTypeRecord } from '../cells/smartTableFormats';
import { tableDragOf } from '../shared/tableDragDrop';

interface CellState {
  /** The caret's cell. */
  focused: number | null;
  focusingDeco: DecorationSet;
  /** The attachment cell that a drag is over. */
  dragging: number | null;
  draggingDeco: DecorationSet;
}

type Meta = { action: 'smarttableBlur' } | { action: 'dragOver'; pos: number | null };

const key = new PluginKey<CellState>('smarttablecell');

const mark = (doc: Node, pos: number | null, name: string): DecorationSet => {
  const cell = pos === null ? null : doc.nodeAt(pos);
  return cell
    ? DecorationSet.create(doc, [
        Decoration.node(pos!, pos! + cell.nodeSize, { class: name }, { [name]: true }),
      ])
    : DecorationSet.empty;
};

function focusedCell({ selection }: EditorState): number | null {
  if (!(selection instanceof TextSelection) || !findSmartTable(selection.$from)) return null;
  return findDataCell(selection.$from)?.pos ?? null;
}

const recordOf = ({ node }: TableInfo) => getCellTypeRecord(node.attrs.typeInfo?.type ?? 'text');

function takes(cell: TableInfo, slice: Parameters<typeof canDropSlice>[0]): boolean {
  const record = recordOf(cell);
  return !!record && acceptsDrops(record) && canDropSlice(slice, record);
}

const isAttachment = ({ node }: TableInfo) => node.attrs.typeInfo?.type === 'attachment';

function dropCursor(view: EditorView, x: number, y: number): DropCursorAnswer | undefined {
  const at = view.posAtCoords({ left: x, top: y });
  const $pos = at && view.state.doc.resolve(at.inside >= 0 ? at.inside : at.pos);
  const cell = findDataCell($pos, true);
  if (!cell || !isAttachment(cell) || !isInSmartTable($pos)) return undefined;
  if (cell.node.childCount !== 1 || cell.node.firstChild!.type.name !== 'p') return undefined;
  const drag = tableDragOf(view);
  if (!takes(cell, drag?.processedSlice ?? drag?.slice)) return { target: null };
  const element = view.nodeDOM(cell.pos) as HTMLElement;
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const parent = element.querySelector<HTMLElement>('.viewContainer') ?? undefined;
  return {
    target: `pos ${at!.pos}`,
    getRect: () => ({ left, right, top, bottom, parent, class: 'cellDropCursor' }),
  };
}

/** What two collaborators pick, or tick, at once stands in a cell twice. */
function dropDoubles(state: EditorState): Transaction | null {
  const { tr } = state;
  const doubles: [number, number][] = [];
  state.doc.forEach((table, tablePos) => {
    if (table.type.name !== 'smarttable') return;
    table.descendants((cell, offset) => {
      if (cell.type.name !== 'td') return cell.type.name === 'tr';
      const type = cell.attrs.typeInfo?.type;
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
  return tr.docChanged ? tr : null;
}

const attachments = ['image', 'audio', 'video', 'file'];

/** The typed cells that a change has touched, the last first. */
function changedCells(
  transactions: readonly Transaction[],
  state: EditorState,
  types: readonly string[],
): TableInfo[] {
  const cells = new Map<number, Node>();
  const isOfType = (node: Node) => node.type.name === 'td' && types.includes(node.attrs.typeInfo?.type);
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

/** A cell with an attachment has nothing else, and one whose date was deleted has none. */
function tidyCells(transactions: readonly Transaction[], state: EditorState): Transaction | null {
  const { tr } = state;
  const isKept = (block: Node) => attachments.includes(block.type.name);
  for (const { pos, node } of changedCells(transactions, state, ['attachment', 'date'])) {
    if (node.attrs.typeInfo.type === 'date') {
      if (node.attrs.cellValue && !node.textContent) tr.setNodeAttribute(pos, 'cellValue', '');
      continue;
    }
    if (!node.content.content.some(isKept)) continue;
    const others: [number, number][] = [];
    node.forEach((block, offset) => {
      if (!isKept(block)) others.push([pos + 1 + offset, pos + 1 + offset + block.nodeSize]);
    });
    for (const [from, to] of others.reverse()) tr.delete(from, to);
  }
  return tr.docChanged ? tr : null;
}

/** What is picked can't be edited letter by letter: a key takes it out whole. */
function clearPickedCell(view: EditorView, event: KeyboardEvent): boolean {
  const { selection, tr, schema } = view.state;
  if (!['Backspace', 'Delete'].includes(event.key) || !view.editable || !(selection instanceof TextSelection))
    return false;
  const cell = findDataCell(selection.$from);
  const type = cell?.node.attrs.typeInfo?.type;
  if (
    !cell ||
    !['singleSelect', 'multipleSelect', 'member', 'date'].includes(type) ||
    !findSmartTable(selection.$from)
  )
    return false;
  event.preventDefault();
  const start = cell.pos + 1;
  tr.replaceWith(start, start + cell.node.content.size, schema.nodes.p.create());
  view.dispatch(asUndoStep(tr.setSelection(TextSelection.create(tr.doc, start + 1))));
  return true;
}

/** The caret in cells of smart tables, what may be dropped into them, and their clean-up. */
export function smartTableCellPlugin(): Plugin<CellState> {
  const setDragged = (view: EditorView, pos: number | null) => {
    if ((key.getState(view.state)?.dragging ?? null) !== pos)
      view.dispatch(view.state.tr.setMeta(key, { action: 'dragOver', pos } satisfies Meta));
  };
  return new Plugin<CellState>({
    key,
    state: {
      init: (_config, state) => {
        const focused = state.doc ? focusedCell(state) : null;
        const none = DecorationSet.empty;
        return {
          focused,
          focusingDeco: state.doc ? mark(state.doc, focused, 'focusing') : none,
          dragging: null,
          draggingDeco: none,
        };
      },
      apply(tr, before, _old, state) {
        const meta: Meta | undefined = tr.getMeta(key);
        if (!tr.docChanged && !tr.selectionSet && !meta) return before;
        const focused = meta?.action === 'smarttableBlur' ? null : focusedCell(state);
        const dragging = meta?.action === 'dragOver' ? meta.pos : before.dragging;
        const isSame = !tr.docChanged && focused === before.focused && dragging === before.dragging;
        if (isSame) return before;
        return {
          focused,
          focusingDeco: mark(state.doc, focused, 'focusing'),
          dragging,
          draggingDeco: mark(state.doc, dragging, 'dragging'),
        };
      },
    },
    appendTransaction(transactions, _old, state) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null;
      if (transactions[0].getMeta(pluginKeys.ySync)?.isChangeOrigin) return dropDoubles(state);
      return tidyCells(transactions, state);
    },
    props: {
      decorations(state) {
        const own = key.getState(state);
        if (!own || pluginKeys.editor.getState(state)?.editable === false) return null;
        return own.dragging === null
          ? own.focusingDeco
          : own.focusingDeco.add(state.doc, own.draggingDeco.find());
      },
      handleDOMEvents: {
        keydown: clearPickedCell,
        dragend(view) {
          setDragged(view, null);
          return false;
        },
      },
      handleDropCursor: (view, _pos, x, y) => dropCursor(view, x, y),
      handleDropEvent(view, event, slice) {
        setDragged(view, null);
        const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
        const $pos = at && view.state.doc.resolve(at.inside >= 0 ? at.inside : at.pos);
        const cell = findDataCell($pos, true);
        if (!cell || !isInSmartTable($pos) || view.state.selection instanceof CellSelection) return false;
        return !takes(cell, slice);
      },
      handleDragEnter(view, _event, slice, $pos) {
        const cell = findDataCell($pos, true);
        if (!cell || !$pos) return false;
        const { selection } = view.state;
        let isRefused = false;
        let over: number | null = null;
        if (selection instanceof CellSelection) {
          const isSmart = isInSmartTable(selection.$anchorCell);
          const isWhole = tableDragOf(view)?.tableDrag === 'table';
          isRefused = (isInSmartTable($pos) && (isWhole || !isSmart)) || (isInTable($pos) && isSmart);
        } else if (isInSmartTable($pos)) {
          if (!takes(cell, slice)) isRefused = true;
          else if (isAttachment(cell)) over = cell.pos;
        }
        setDragged(view, over);
        return isRefused;
      },
    },
  });
}
