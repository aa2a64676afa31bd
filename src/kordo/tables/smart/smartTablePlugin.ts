import { PluginKey, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { platform } from '../../base/config/platform';
import { noteLives } from '../../base/editor/noteLives';
import { LentCells } from '../../base/tables/LentCells';
import { findAnyCell, findSmartTable } from '../../base/tables/tableFinders';
import { tableKinds } from '../../base/tables/tableKinds';
import { cellRectAt } from '../../base/tables/tableSelection';
import { recordOf } from '../cells/cellValues';
import type { TableSpec } from '../shared/activeTable';
import {
  armCellSelectionDrag,
  isToPickCells,
  keepSelectionAtRelease,
  selectCellAtPointer,
} from '../shared/cellSelecting';
import { cellUnderMouse, domCellAt } from '../shared/domCells';
import { isPressed, pressControl, tablePluginOf } from '../shared/tablePluginOf';
import { desktopMenus, phoneSheets } from './smartInterface';
import { smartTableDragImage, smartTableDropCursor, smartTableDropHandler } from './smartTableDragDrop';

const key = new PluginKey('smarttable');

const openMenu = (view: EditorView, x: number, y: number, trigger?: Element) =>
  desktopMenus.use(menus => menus.showSmartTableCellMenu(view, x, y, trigger));

/** After the press, which would close the menu again. On a slow device one may have gone on by then. */
function openMenuSoon(view: EditorView, { clientX, clientY, target }: MouseEvent): void {
  const { selection } = view.state;
  noteLives.current.setTimeout(() => {
    if (selection instanceof CellSelection && selection.eq(view.state.selection))
      openMenu(view, clientX, clientY, target as Element);
  });
}

/** Selects cells under the pointer, then shows what can be done with them. */
function selectAndOpen(view: EditorView, event: MouseEvent, keep: boolean): boolean {
  const isSelected = selectCellAtPointer(view, event, { keep });
  if (isSelected) openMenuSoon(view, event);
  return isSelected;
}

/** Several cells were selected, so something is to be done with them. */
export function openMenuOfSmartCells(view: EditorView, event: MouseEvent): void {
  if (!platform.getIsMobileClient() && findSmartTable(view.state.selection.$from)) openMenuSoon(view, event);
}

/** Two clicks take the paragraph, three the cell; only where text is typed. */
function selectText(view: EditorView, event: MouseEvent): boolean {
  const $cell = domCellAt(view, event.target) && cellUnderMouse(view, event);
  const cell = $cell?.nodeAfter;
  if (!cell || !recordOf(cell).canInput) return false;
  const { doc, selection, tr } = view.state;
  let range: [number, number] = [$cell.pos + 2, $cell.pos + cell.content.size];
  if (event.detail === 2) {
    const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
    const $pos = at && doc.resolve(at.pos);
    if (!$pos?.parent.isTextblock) return false;
    range = [$pos.start(), $pos.end()];
  }
  event.preventDefault();
  // A finger's double tap may have selected the cell for its sheet before the browser tells of the press.
  if (selection instanceof LentCells) return true;
  view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(range[0]), doc.resolve(range[1]))));
  view.focus();
  keepSelectionAtRelease();
  return true;
}

function mousedown(view: EditorView, event: MouseEvent): boolean {
  view.waitInsertResourceCellId = undefined;
  if (!view.editable) return false;
  const target = event.target as Element;
  if (target.closest('ui-smarttable')) return pressControl(event);
  if (!isPressed(view, tableKinds.smarttable, event)) return false;
  const isMobile = platform.getIsMobileClient();
  if (isMobile) {
    analyticsHelper('smarttable_normal_click', 'note_editor_block');
    if (target.closest('td, th')) analyticsHelper('smarttable_cell_click', 'note_editor_block');
  }
  // Recordings and videos show a menu of their own, on Windows also other files and pictures of the note.
  const owners = platform.getIsWin() ? '.resource-frame, [data-resource-hash]' : '.audio-block, .video-block';
  if (event.button === 2 && target.closest(owners)) return false;
  if (event.button === 2) return selectAndOpen(view, event, true);
  if (event.detail === 2 || event.detail === 3) return selectText(view, event);
  if (isToPickCells(event)) return selectAndOpen(view, event, false);
  // On phones a tap into the text of a selected cell puts the caret there; else the next letter would replace it all.
  if (isMobile && !(target as HTMLElement).isContentEditable) return false;
  return !target.closest('input, button') && armCellSelectionDrag(view, event);
}

const isIn = (view: EditorView, { target }: Event, tag: string) =>
  view.editable && !!(target as Element).closest?.(tag);

/** What smart tables do with the pointer and the selection. */
export const smartTablePlugin = () =>
  tablePluginOf({
    kind: tableKinds.smarttable,
    key,
    findTable: findSmartTable,
    specsOf(selection, { selected, draggable, headCell }, editable, table) {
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
    openMenu,
    doubleTapDelay: 0,
    afterDoubleTap(view) {
      phoneSheets.use(sheets => sheets.showSmartTableEditSheet(view, 'cell'));
      if (platform.getIsMobileClient()) analyticsHelper('smarttable_cell_double_click', 'note_editor_block');
    },
    dropHandler: smartTableDropHandler,
    props: {
      handleDOMEvents: { mousedown },
      handleTripleClick: (view, _pos, event) => isIn(view, event, 'vq-smarttable'),
      handleClick: (view, _pos, event) => isIn(view, event, 'ui-smarttable'),
      getDragImage: smartTableDragImage,
      handleDropCursor: smartTableDropCursor,
    },
  });
