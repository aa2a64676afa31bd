import { type EditorState, NodeSelection, Plugin, PluginKey } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { platform } from '../../base/config/platform';
import { findAnyCell, findDataCell, findTable, isInTable } from '../../base/utils/tableFinders';
import { type ActiveTableState, activeTableTracker, type TableSpec } from '../shared/activeTable';
import { pasteIntoCells } from '../shared/cellGrid';
import { cellScrollScheduler, scrollCellIntoView } from '../shared/cellScrolling';
import { armCellSelectionDrag, coverTables, selectCellAtPointer } from '../shared/cellSelecting';
import { flagsOf } from '../shared/holdHandle';
import { leaveTable } from '../shared/leaveTable';
import { type TableDrag, tableDragImage, tableDropCursor, tableDropHandler } from '../shared/tableDragDrop';
import { canDistribute, showTableCellMenu } from './showTableCellMenu';

const tracker = activeTableTracker(findTable, (selection, { selected, draggable, headCell }, editable) => {
  const specs: TableSpec[] = [];
  if (editable) specs.push(['active', { active: true, headCell }]);
  if (selection instanceof CellSelection)
    specs.push(['multirange', { multirange: true, selected, draggable }]);
  return specs;
});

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
  if (findTable(view.state.selection.$from) && leaveTable(view, event)) {
    event.preventDefault();
    return true;
  }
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

const tableKey = new PluginKey<ActiveTableState>('table');

/** What plain tables do with the pointer, the selection and the page's scrolling. */
export function tablePlugin(): Plugin<ActiveTableState> {
  return new Plugin<ActiveTableState>({
    key: tableKey,
    state: tracker,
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
        if (drag?.tableType !== 'table')
          return !!findTable(view.state.selection.$from) && pasteIntoCells(view, slice);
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
