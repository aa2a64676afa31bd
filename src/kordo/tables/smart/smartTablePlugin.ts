import { type EditorState, NodeSelection, Plugin, PluginKey, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { platform } from '../../base/config/platform';
import { cellRectAt } from '../../base/tables/tableSelection';
import { findAnyCell, findSmartTable, isInSmartTable } from '../../base/utils/tableFinders';
import { getCellTypeRecord } from '../cells/smartTableFormats';
import { type ActiveTableState, activeTableTracker, type TableSpec } from '../shared/activeTable';
import { pasteIntoCells } from '../shared/cellGrid';
import { cellScrollScheduler, scrollCellIntoView } from '../shared/cellScrolling';
import { coverTables, selectCellAtPointer } from '../shared/cellSelecting';
import { cellUnderMouse, domCellAt } from '../shared/domCells';
import { flagsOf } from '../shared/holdHandle';
import { leaveTable } from '../shared/leaveTable';
import type { TableDrag } from '../shared/tableDragDrop';
import { showSmartTableCellMenu } from './desktop/contextMenus';
import { showSmartTableEditSheet } from './phone/smartTableMenus';
import { smartTableDragImage, smartTableDropCursor, smartTableDropHandler } from './smartTableDragDrop';

const tracker = activeTableTracker(
  findSmartTable,
  (selection, { selected, draggable, headCell }, editable, table) => {
    const specs: TableSpec[] = [];
    if (editable) specs.push(['active', { multirange: true, actived: selected, headCell }]);
    if (selection instanceof CellSelection)
      specs.push(['multirange', { multicellrange: true, selected, draggable }]);
    else {
      const cell = findAnyCell(selection.$from);
      if (cell) specs.push(['', { singlerange: true, cellRect: cellRectAt(table, cell.pos) }]);
    }
    return specs;
  },
);

const pointOf = (event: MouseEvent) => ({
  target: event.target,
  clientX: event.clientX,
  clientY: event.clientY,
  preventDefault: () => event.preventDefault(),
});

/** Selects cells under the pointer, then shows what can be done with them. */
function selectAndOpen(view: EditorView, event: MouseEvent, keep: boolean, open: () => void): boolean {
  if (!selectCellAtPointer(view, pointOf(event), { keep })) return false;
  setTimeout(() => {
    if (!view.isDestroyed) open();
  });
  return true;
}

const menuAt =
  (view: EditorView, { clientX, clientY, target }: MouseEvent) =>
  () =>
    showSmartTableCellMenu(view, clientX, clientY, target as Element);

/** Several cells were selected, so something is to be done with them. */
export function openMenuOfSmartCells(view: EditorView, event: MouseEvent): void {
  const { selection } = view.state;
  if (platform.getIsMobileClient() || !findSmartTable(selection.$from)) return;
  setTimeout(() => {
    if (!view.isDestroyed && view.state.selection instanceof CellSelection) menuAt(view, event)();
  });
}

/** Two clicks take the paragraph, three the cell; only where text is typed. */
function selectText(view: EditorView, event: MouseEvent): boolean {
  const $cell = domCellAt(view, event.target) && cellUnderMouse(view, event);
  const cell = $cell?.nodeAfter;
  if (!cell || !getCellTypeRecord(cell.attrs.typeInfo?.type)?.canInput) return false;
  const { doc, tr } = view.state;
  let range: [number, number] = [$cell.pos + 2, $cell.pos + cell.content.size];
  if (event.detail === 2) {
    const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
    const $pos = at && doc.resolve(at.pos);
    if (!$pos?.parent.isTextblock) return false;
    range = [$pos.start(), $pos.end()];
  }
  view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(range[0]), doc.resolve(range[1]))));
  view.focus();
  event.preventDefault();
  return true;
}

function onMouseDown(view: EditorView, event: MouseEvent): boolean {
  flagsOf(view).waitInsertResourceCellId = undefined;
  if (!view.editable) return false;
  const target = event.target as Element;
  if (target.closest('ui-smarttable')) {
    // The framework would forbid the drag that a press on a handle may begin.
    if (target.closest('[draggable]')?.getAttribute('draggable') === 'true') return true;
    if (target.closest('input, textarea, .block-insert-handle')) return false;
    event.preventDefault();
    return true;
  }
  const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
  if (!at || !isInSmartTable(view.state.doc.resolve(at.pos), true)) return false;
  if (platform.getIsMobileClient()) {
    analyticsHelper('smarttable_normal_click', 'note_editor_block');
    if (target.closest('td, th')) analyticsHelper('smarttable_cell_click', 'note_editor_block');
  }
  if (event.button === 2) return selectAndOpen(view, event, true, menuAt(view, event));
  if (event.detail === 2 || event.detail === 3) return selectText(view, event);
  if (event.ctrlKey || event.metaKey) return selectAndOpen(view, event, false, menuAt(view, event));
  return false;
}

function onKeyDown(view: EditorView, event: KeyboardEvent): boolean {
  if (findSmartTable(view.state.selection.$from) && leaveTable(view, event)) {
    event.preventDefault();
    return true;
  }
  const isMenuKey = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey);
  const { selection } = view.state;
  if (!isMenuKey || !view.editable || !findSmartTable(selection.$from)) return false;
  const pos =
    selection instanceof CellSelection ? selection.$headCell.pos : findAnyCell(selection.$from)?.pos;
  const element = pos === undefined ? null : view.nodeDOM(pos);
  if (!(element instanceof HTMLElement)) return false;
  const { left, top } = element.getBoundingClientRect();
  showSmartTableCellMenu(view, left + 16, top + 16, element);
  event.preventDefault();
  return true;
}

const key = new PluginKey<ActiveTableState>('smarttable');

/** What smart tables do with the pointer, the selection and the page's scrolling. */
export function smartTablePlugin(): Plugin<ActiveTableState> {
  return new Plugin<ActiveTableState>({
    key,
    state: tracker,
    appendTransaction(_transactions, old, state) {
      const { selection, tr } = state;
      if (
        selection.eq(old.selection) ||
        selection instanceof CellSelection ||
        selection instanceof NodeSelection
      )
        return null;
      return coverTables(tr, selection, findSmartTable);
    },
    view() {
      const scheduler = cellScrollScheduler({ findTable: findSmartTable });
      return {
        update(view, before: EditorState) {
          if (!before.selection.eq(view.state.selection)) scheduler.schedule(view);
        },
        destroy: () => scheduler.destroy(),
      };
    },
    props: {
      decorations: state => key.getState(state)?.decos,
      handleDOMEvents: { keydown: onKeyDown, mousedown: onMouseDown },
      handleTripleClick: (view, _pos, event) =>
        view.editable && !!(event.target as Element).closest?.('vq-smarttable'),
      handleClick: (view, _pos, event) =>
        view.editable && !!(event.target as Element).closest?.('ui-smarttable'),
      handleScrollToSelection: view => scrollCellIntoView(view, findSmartTable),
      doubleTap(view, { srcEvent, target }) {
        const element = target as Element | null;
        if (!view.editable || !element?.closest?.('vq-smarttable') || !element.closest('td, th'))
          return false;
        setTimeout(() => {
          if (view.isDestroyed || !selectCellAtPointer(view, { ...pointOf(srcEvent), target })) return;
          view.dom.blur();
          showSmartTableEditSheet(view, 'cell');
          if (platform.getIsMobileClient())
            analyticsHelper('smarttable_cell_double_click', 'note_editor_block');
        });
        return true;
      },
      getDragImage: smartTableDragImage,
      handleDropCursor: smartTableDropCursor,
      handleDropEvent: (view, event, slice, dragging) =>
        smartTableDropHandler(view, { left: event.clientX, top: event.clientY }, slice, dragging),
      handlePaste(view, _event, slice) {
        const drag = view.dragging as unknown as TableDrag | null;
        if (drag?.tableType !== 'smarttable')
          return !!findSmartTable(view.state.selection.$from) && pasteIntoCells(view, slice);
        const { left, right, top, bottom } = view.coordsAtPos(view.state.selection.from);
        view.dragging = null;
        const point = { left: (left + right) / 2, top: (top + bottom) / 2 };
        return smartTableDropHandler(view, point, slice, drag) === true;
      },
    },
  });
}
