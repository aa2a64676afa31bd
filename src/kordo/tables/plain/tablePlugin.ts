import type { Node } from 'prosemirror-model';
import { type EditorState, NodeSelection, Plugin, PluginKey, type Selection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { platform } from '../../base/config/platform';
import { editorStore } from '../../base/store/editorStore';
import { hasSameGrid } from '../../base/tables/tableGrid';
import { getSelectedCellInfo } from '../../base/tables/tableSelection';
import {
  findAnyCell,
  findDataCell,
  findTable,
  isInTable,
  type TableInfo,
} from '../../base/utils/tableFinders';
import { cellScrollScheduler, scrollCellIntoView } from './cellScrolling';
import { armCellSelectionDrag, coverTables, selectCellAtPointer } from './cellSelecting';
import { canDistribute, showTableCellMenu } from './showTableCellMenu';
import { type TableDrag, tableDragImage, tableDropCursor, tableDropHandler } from './tableDragDrop';
import { flagsOf } from './tableView';

interface ActiveTable {
  table: TableInfo;
  /** The caret's cell, as the numbers of its row and of the cell in it; a block of cells has none. */
  place: string | null;
  specs: readonly [className: string, spec: object][];
  editable: boolean;
}

interface TableState {
  decos: DecorationSet;
  active: ActiveTable | null;
}

const idle: TableState = { decos: DecorationSet.empty, active: null };

const isEditable = () => editorStore.getState().noteInformation.editable !== false;

function placeIn(selection: Selection, table: TableInfo): string | null {
  if (selection instanceof CellSelection) return null;
  const { $from, $to } = selection;
  const depth = $from.doc.resolve(table.pos).depth + 1;
  const of = (at: typeof $from) => `${at.index(depth)} ${at.depth > depth ? at.index(depth + 1) : -1}`;
  return of($from) === of($to) ? of($from) : null;
}

/** The table with the selection knows it by its decorations. Typing in a cell changes nothing of them. */
function activeTable(selection: Selection, before: ActiveTable | null): ActiveTable | null {
  const table = findTable(selection.$from);
  if (!table || findTable(selection.$to)?.pos !== table.pos) return null;
  const editable = isEditable();
  const place = placeIn(selection, table);
  const isSame =
    place !== null &&
    before?.place === place &&
    before.editable === editable &&
    hasSameGrid(before.table.node, table.node);
  if (isSame) return { ...before, table };
  const info = getSelectedCellInfo(selection);
  if (!info) return null;
  const { headCell, selected, draggable } = info;
  const specs: [string, object][] = [];
  if (editable) specs.push(['active', { active: true, headCell }]);
  if (selection instanceof CellSelection)
    specs.push(['multirange', { multirange: true, selected, draggable }]);
  return { table, place, specs, editable };
}

function stateOf(doc: Node, active: ActiveTable | null): TableState {
  if (!active) return idle;
  const { pos, node } = active.table;
  const decorations = active.specs.map(([name, spec]) =>
    Decoration.node(pos, pos + node.nodeSize, { class: name }, spec),
  );
  return { active, decos: DecorationSet.create(doc, decorations) };
}

function onMouseDown(view: EditorView, event: MouseEvent): boolean {
  if (!view.editable) return false;
  const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
  const target = event.target as Element;
  if (!at || !isInTable(view.state.doc.resolve(at.pos), true)) return false;
  if (event.button === 2) return true;
  if (event.detail === 3) return selectCellAtPointer(view, event);
  if (event.detail === 2) return false;
  if (event.ctrlKey || event.metaKey) return selectCellAtPointer(view, event);
  if (target.closest('ui-table')) {
    // The framework would forbid the drag that a press on a handle may begin.
    if (target.closest('[draggable]')?.getAttribute('draggable') === 'true') return true;
    if (target.closest('.block-insert-handle')) return false;
    event.preventDefault();
    return true;
  }
  return armCellSelectionDrag(view, event);
}

/** The menu key opens the menu of the caret's cell. */
function onKeyDown(view: EditorView, event: KeyboardEvent): boolean {
  const isMenuKey = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey);
  const { selection } = view.state;
  if (!isMenuKey || !view.editable || !findTable(selection.$from)) return false;
  const cell =
    selection instanceof CellSelection
      ? { pos: selection.$headCell.pos, node: selection.$headCell.nodeAfter! }
      : findAnyCell(selection.$from);
  const element = cell && view.nodeDOM(cell.pos);
  if (!(element instanceof HTMLElement)) return false;
  const { left, top } = element.getBoundingClientRect();
  showTableCellMenu(view, cell!.node, left + 16, top + 16, canDistribute(selection));
  event.preventDefault();
  return true;
}

const tableKey = new PluginKey<TableState>('table');

/** What plain tables do with the pointer, the selection and the page's scrolling. */
export function tablePlugin(): Plugin<TableState> {
  return new Plugin<TableState>({
    key: tableKey,
    state: {
      init: (_, { doc, selection }) => (doc ? stateOf(doc, activeTable(selection, null)) : idle),
      apply(tr, before, _old, { doc, selection }) {
        if (!tr.docChanged && !tr.selectionSet && before.active?.editable === isEditable()) return before;
        const active = activeTable(selection, before.active);
        return active || before.active ? stateOf(doc, active) : before;
      },
    },
    appendTransaction(_transactions, old, state) {
      const { selection, tr } = state;
      if (
        selection.eq(old.selection) ||
        selection instanceof CellSelection ||
        selection instanceof NodeSelection
      )
        return null;
      const covered = coverTables(tr, selection, findTable);
      if (covered) return covered;
      const cell = findTable(selection.$from) && findAnyCell(selection.$anchor);
      if (!cell || findAnyCell(selection.$head)?.pos === cell.pos) return null;
      return tr.setSelection(CellSelection.create(state.doc, cell.pos));
    },
    view() {
      const scheduler = cellScrollScheduler({ findTable });
      return {
        update(view, before: EditorState) {
          if (!before.selection.eq(view.state.selection)) scheduler.schedule(view);
        },
        destroy: () => scheduler.destroy(),
      };
    },
    props: {
      decorations: state => tableKey.getState(state)?.decos,
      handleDOMEvents: {
        keydown: onKeyDown,
        mousedown: onMouseDown,
        dragstart(view, event) {
          if (!platform.getIsMobileClient()) return false;
          const { selection, doc } = view.state;
          if (selection instanceof CellSelection) {
            const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
            if (!at) return true;
            if (!findDataCell(doc.resolve(at.pos))) return false;
            event.preventDefault();
            return true;
          }
          if (selection instanceof NodeSelection && selection.node.type.name === 'table')
            event.preventDefault();
          return false;
        },
      },
      handleClick(view, pos, event) {
        if (!view.editable) return false;
        const target = event.target as Element;
        if (target.closest?.('ui-table')) return true;
        if (findTable(view.state.doc.resolve(pos)) && target.closest?.('td, th'))
          analyticsHelper('table_cell_click', 'note_editor_block');
        return false;
      },
      // The page moves its own selection when a handle or a selected cell is pressed.
      createSelectionBetween(view) {
        const { tableHandlePressed, isCellHeld } = flagsOf(view);
        return tableHandlePressed || isCellHeld ? view.state.selection : null;
      },
      handleScrollToSelection: view => scrollCellIntoView(view, findTable),
      doubleTap(view, { srcEvent, target }) {
        const element = target as Element | null;
        if (!view.editable || !element?.closest?.('vq-table') || !element.closest('td, th')) return false;
        setTimeout(() => {
          if (view.isDestroyed || !selectCellAtPointer(view, { ...pointOf(srcEvent), target })) return;
          view.dom.blur();
          const { selection } = view.state;
          const cell = selection instanceof CellSelection ? selection.$headCell.nodeAfter : null;
          if (cell) showTableCellMenu(view, cell, srcEvent.clientX, srcEvent.clientY);
          analyticsHelper('table_cell_double_click', 'note_editor_block');
        }, 200);
        return true;
      },
      getDragImage: tableDragImage,
      handleDropCursor: tableDropCursor,
      handleDropEvent: (view, event, slice, dragging) =>
        tableDropHandler(view, { left: event.clientX, top: event.clientY }, slice, dragging),
      handlePaste(view, _event, slice) {
        const drag = view.dragging as unknown as TableDrag | null;
        if (drag?.tableType !== 'table') return false;
        const { left, right, top, bottom } = view.coordsAtPos(view.state.selection.from);
        view.dragging = null;
        flagsOf(view).tableHandlePressed = null;
        const answer = tableDropHandler(
          view,
          { left: (left + right) / 2, top: (top + bottom) / 2 },
          slice,
          drag,
        );
        return answer === true;
      },
    },
  });
}

export const pointOf = (event: MouseEvent) => ({
  clientX: event.clientX,
  clientY: event.clientY,
  preventDefault: () => event.preventDefault(),
});
