import type { ResolvedPos } from 'prosemirror-model';
import { type EditorState, NodeSelection, Plugin, type PluginKey, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorProps, EditorView } from 'prosemirror-view';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { dragOf, setDrag } from '../../base/editor/frameworkInternals';
import { canWrite, noteLives } from '../../base/editor/noteLives';
import { rectInWindow, windowCoords } from '../../base/geometry/domGeometry';
import { findAnyCell, findAnyTable, type TableInfo } from '../../base/tables/tableFinders';
import type { TableKind } from '../../base/tables/tableKinds';
import { type ActiveTableState, activeTableTracker, type SpecsOf } from './activeTable';
import { cellScrollScheduler, scrollCellIntoView } from './cellScrolling';
import { coverTables, selectCellAtPointer } from './cellSelecting';
import { cellUnderMouse } from './domCells';
import { leaveTable } from './leaveTable';
import { cellGrids } from './moving/cellGrids.carried';
import { type DropHandler, posAt } from './moving/tableDragDrop';

/** What one kind of table does in its own way. */
interface OwnWays {
  kind: TableKind;
  key: PluginKey<ActiveTableState>;
  findTable: ($pos: ResolvedPos) => TableInfo | null;
  specsOf: SpecsOf;
  /** Opens the menu of the selected cells at a point of the window. */
  openMenu: (view: EditorView, x: number, y: number) => void;
  /** A double tap has selected a cell, so many milliseconds after it. */
  afterDoubleTap: (view: EditorView, tap: MouseEvent) => void;
  doubleTapDelay: number;
  dropHandler: DropHandler;
  props: EditorProps;
}

/** The cell with the head of the selection. */
export const headCellOf = ({ selection }: EditorState): TableInfo | null =>
  selection instanceof CellSelection ? findAnyCell(selection.$headCell, true) : findAnyCell(selection.$from);

/** Whether the table around a position, or right after it, is of the kind: one may stand in a cell of another. */
const isInnermost = (kind: TableKind, $pos: ResolvedPos | null): boolean =>
  findAnyTable($pos, true)?.node.type.name === kind.type;

/** Whether the table under the pointer, or right after it, is of the kind. */
export function isPressed(view: EditorView, kind: TableKind, event: MouseEvent): boolean {
  return isInnermost(kind, cellUnderMouse(view, event) ?? posAt(view, event.clientX, event.clientY));
}

/** A press on the controls around a table moves no caret. False: the editor goes on with it. */
export function pressControl(event: MouseEvent): boolean {
  const target = event.target as Element;
  // The framework would forbid the drag that a press on a handle may begin.
  if (target.closest('[draggable]')?.getAttribute('draggable') === 'true') return true;
  if (target.closest('.block-insert-handle')) return false;
  event.preventDefault();
  return true;
}

/**
 * Text is selected in one cell alone: what is typed over more would join them. On a phone one can drag an end of the
 * selection into another cell. Who only reads may copy from several.
 */
function keepToCell({ selection, doc, tr }: EditorState): Transaction | null {
  const cell = findAnyCell(selection.$anchor);
  if (!cell || findAnyCell(selection.$head)?.pos === cell.pos) return null;
  return tr.setSelection(CellSelection.create(doc, cell.pos));
}

/** What tables of both kinds do with keys, the selection, drops and the page's scrolling. */
export function tablePluginOf(own: OwnWays): Plugin<ActiveTableState> {
  const { kind, key, findTable, dropHandler, props } = own;

  const keydown = (view: EditorView, event: KeyboardEvent): boolean => {
    // With the arrows one also chooses among the words that an input method offers.
    if (isInputMethodKey(event)) return false;
    if (!view.editable || !isInnermost(kind, view.state.selection.$from)) return false;
    if (!leaveTable(view, event)) {
      const isMenuKey = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey);
      const cell = isMenuKey && headCellOf(view.state);
      const element = cell && view.nodeDOM(cell.pos);
      if (!(element instanceof HTMLElement)) return false;
      const { left, top } = rectInWindow(element);
      own.openMenu(view, left + 16, top + 16);
    }
    event.preventDefault();
    return true;
  };

  return new Plugin<ActiveTableState>({
    key,
    state: activeTableTracker(findTable, own.specsOf),
    appendTransaction(_transactions, _old, state) {
      const { selection } = state;
      if (selection instanceof CellSelection || selection instanceof NodeSelection) return null;
      // A note can be opened with such a selection.
      const covering = coverTables(state.tr, selection);
      return covering ?? (canWrite() ? keepToCell(state) : null);
    },
    view() {
      const scheduler = cellScrollScheduler({ findTable });
      return {
        update(view, before) {
          if (!before.selection.eq(view.state.selection)) scheduler.schedule(view);
        },
        destroy: () => scheduler.destroy(),
      };
    },
    props: {
      ...props,
      handleDOMEvents: { keydown, ...props.handleDOMEvents },
      decorations: state => key.getState(state)?.decos,
      handleScrollToSelection: view => scrollCellIntoView(view, findTable),
      doubleTap(view, { srcEvent, target }) {
        const cell = (target as Element | null)?.closest?.('td, th');
        const isOwn = cell?.closest('vq-table, vq-smarttable')?.matches(kind.tag);
        if (!view.editable || !isOwn) return false;
        noteLives.current.setTimeout(() => {
          const { clientX, clientY } = srcEvent;
          const tap = { target, clientX, clientY, preventDefault() {} };
          if (!selectCellAtPointer(view, tap, { lent: true })) return;
          view.dom.blur();
          own.afterDoubleTap(view, srcEvent);
        }, own.doubleTapDelay);
        return true;
      },
      handleDropEvent: (view, { clientX, clientY }, slice, drag) =>
        dropHandler(view, { left: clientX, top: clientY }, slice, drag),
      handlePaste(view, _event, slice) {
        const drag = dragOf(view);
        const { selection } = view.state;
        if (drag?.tableType !== kind.type)
          return !!findTable(selection.$from) && cellGrids().pasteIntoCells(view, slice);
        // Some web views end a drag with a paste at the caret.
        const { left, right, top, bottom } = windowCoords(view, selection.from);
        setDrag(view, null);
        view.tableHandlePressed = null;
        return dropHandler(view, { left: (left + right) / 2, top: (top + bottom) / 2 }, slice, drag) === true;
      },
    },
  });
}
