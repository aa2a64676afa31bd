/*
 * Ties plain tables to the shared table plugin: it sorts presses, drags and clicks, and opens the
 * cell menu. A press either goes to a control of the table, selects a cell, arms a drag of the
 * selected cells or is left to the editor. The menu code is reached through plainInterface, and
 * the cell it is for is that of the selection's head. While a handle or a selected cell is held,
 * the selection is kept from changing under the pointer.
 */
import { NodeSelection, PluginKey } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { platform } from '../../base/config/platform';
import { findDataCell, findTable } from '../../base/tables/tableFinders';
import { tableKinds } from '../../base/tables/tableKinds';
import type { TableSpec } from '../shared/activeTable';
import {
  armCellSelectionDrag,
  isToPickCells,
  keepSelectionAtRelease,
  selectCellAtPointer,
} from '../shared/cellSelecting';
import { headCellOf, isPressed, pressControl, tablePluginOf } from '../shared/tablePluginOf';
import { plainInterface } from './plainInterface';
import { tableDragImage, tableDropCursor, tableDropHandler } from './plainTableDragDrop';

const key = new PluginKey('table');

function mousedown(view: EditorView, event: MouseEvent): boolean {
  if (!view.editable) return false;
  // Must come before the test for the table, so that a press on a control selects no cell.
  if ((event.target as Element).closest('ui-table')) return pressControl(event);
  if (!isPressed(view, tableKinds.table, event)) return false;
  if (event.button === 2) {
    // The browser would put its caret there, in place of the selected cells.
    if (view.state.selection instanceof CellSelection) event.preventDefault();
    // Reported as handled, so the editor starts no selection of its own on a right press.
    return true;
  }
  // The second press is left to the editor; the third selects the whole cell.
  if (event.detail === 2) return false;
  if (event.detail === 3) keepSelectionAtRelease();
  if (event.detail === 3 || isToPickCells(event)) return selectCellAtPointer(view, event);
  return armCellSelectionDrag(view, event);
}

function openMenu(view: EditorView, x: number, y: number, mayDistribute = true): void {
  plainInterface.use(({ showTableCellMenu, canDistribute }) => {
    // Looked up inside the callback, so cell and selection are those of the state when it runs.
    // Without a cell no menu opens.
    const cell = headCellOf(view.state);
    if (cell) showTableCellMenu(view, cell.node, x, y, mayDistribute && canDistribute(view.state.selection));
  });
}

/** What plain tables do with the pointer and the selection. */
export const tablePlugin = () =>
  tablePluginOf({
    kind: tableKinds.table,
    key,
    findTable,
    specsOf(selection, { selected, draggable, headCell }, editable) {
      const specs: TableSpec[] = [];
      if (editable) specs.push(['active', { active: true, headCell }]);
      if (selection instanceof CellSelection)
        specs.push(['multirange', { multirange: true, selected, draggable }]);
      return specs;
    },
    openMenu,
    doubleTapDelay: 200,
    afterDoubleTap(view, { clientX, clientY }) {
      // With false, distributing columns stays disabled whatever is selected.
      openMenu(view, clientX, clientY, false);
      analyticsHelper('table_cell_double_click', 'note_editor_block');
    },
    dropHandler: tableDropHandler,
    props: {
      handleDOMEvents: {
        mousedown,
        dragstart(view, event) {
          if (!platform.getIsMobileClient()) return false;
          const { selection, doc } = view.state;
          if (selection instanceof CellSelection) {
            const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
            if (!at) return true;
            // Outside of a cell the drag is left to the editor; over one it is cancelled below, as
            // selected cells aren't dragged this way on mobile.
            if (!findDataCell(doc.resolve(at.pos))) return false;
            event.preventDefault();
            return true;
          }
          // A prevented event counts as handled for the editor, even though false is returned.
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
        // Returning the present selection makes the editor keep it; null lets it build the usual
        // one from the browser's.
        const { tableHandlePressed, isCellHeld } = view;
        return tableHandlePressed || isCellHeld ? view.state.selection : null;
      },
      getDragImage: tableDragImage,
      handleDropCursor: tableDropCursor,
    },
  });
