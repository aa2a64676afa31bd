/*
 * Keeps two cell positions in plugin state, the caret's cell and the attachment cell under a drag,
 * and shows them through class decorations. Selection and document changes update the first in
 * apply, while the drag handlers set the second by dispatching metadata under the same key. The
 * drop cursor, drag and drop handlers share one test of whether a cell takes a slice. A key press
 * on a picked value empties its cell, and keepCellsSound is hooked in to follow up on
 * transactions.
 */
import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../base/commands/undoSteps';
import { dragOf } from '../../base/editor/frameworkInternals';
import { pluginKeys } from '../../base/editor/pluginKeys';
import type { DropCursorAnswer } from '../../base/editor/viewHooks';
import { typeInfoOf } from '../../base/tables/cellTypeInfo';
import {
  findDataCell,
  findSmartTable,
  isInSmartTable,
  isInTable,
  type TableInfo,
} from '../../base/tables/tableFinders';
import { acceptsDrops } from '../cells/cellTypes';
import { recordOf } from '../cells/cellValues';
import { canDropSlice } from '../shared/moving/dropRules';
import { keepCellsSound } from './cellUpkeep';

/** What is picked can't be edited letter by letter: a key takes it out whole. */
function clearPickedCell(view: EditorView, event: KeyboardEvent): boolean {
  const { selection, tr, schema } = view.state;
  // Selected cells are a CellSelection, not a TextSelection, so their deletion is left to other
  // handlers.
  if (!['Backspace', 'Delete'].includes(event.key) || !view.editable || !(selection instanceof TextSelection))
    return false;
  const cell = findDataCell(selection.$from);
  if (
    !cell ||
    !['singleSelect', 'multipleSelect', 'member', 'date'].includes(typeInfoOf(cell.node).type) ||
    !findSmartTable(selection.$from)
  )
    return false;
  event.preventDefault();
  // Content starts one position after the cell itself. For a cell at 20 with content of size 6,
  // the range 21 to 27 becomes an empty paragraph and the caret goes to 22, inside it.
  const start = cell.pos + 1;
  tr.replaceWith(start, start + cell.node.content.size, schema.nodes.p.create());
  view.dispatch(asUndoStep(tr.setSelection(TextSelection.create(tr.doc, start + 1))));
  return true;
}

/**
 * A press on a file leads the focus back into the note. Where nothing around the file can be edited, Chromium crashes if
 * the caret still stands somewhere from before.
 */
function dropOldCaret(view: EditorView, { target }: MouseEvent): boolean {
  if (!view.hasFocus() && (target as Element).closest('td.attachment')) getSelection()?.removeAllRanges();
  return false;
}

interface CellState {
  /** The caret's cell. */
  focused: number | null;
  /**
   * Stored beside the position, so that a redraw can reuse the set instead of building it again.
   */
  focusingDeco: DecorationSet;
  /** The attachment cell that a drag is over. */
  dragging: number | null;
  draggingDeco: DecorationSet;
}

/**
 * A null pos takes the drag mark away.
 */
type Meta = { action: 'smarttableBlur' } | { action: 'dragOver'; pos: number | null };

const key = new PluginKey<CellState>('smarttablecell');

/** No cell shows the caret until it is moved again. */
export const blurCell = (tr: Transaction): Transaction =>
  tr.setMeta(key, { action: 'smarttableBlur' } satisfies Meta);

/**
 * A node decoration must span its node exactly, hence the end at pos plus nodeSize. A null
 * position, or one with no node after it, gives the empty set. The last argument puts the name
 * into the decoration's spec too, where code can look for it.
 */
const mark = (doc: Node, pos: number | null, name: string): DecorationSet => {
  const cell = pos === null ? null : doc.nodeAt(pos);
  return cell
    ? DecorationSet.create(doc, [
        Decoration.node(pos!, pos! + cell.nodeSize, { class: name }, { [name]: true }),
      ])
    : DecorationSet.empty;
};

/**
 * For a range of text the cell of its start counts. Selected cells and carets outside smart tables
 * give null.
 */
function focusedCell({ selection }: EditorState): number | null {
  if (!(selection instanceof TextSelection) || !findSmartTable(selection.$from)) return null;
  return findDataCell(selection.$from)?.pos ?? null;
}

function takes(cell: TableInfo, slice: Parameters<typeof canDropSlice>[0]): boolean {
  const record = recordOf(cell.node);
  return acceptsDrops(record) && canDropSlice(slice, record);
}

const isAttachment = ({ node }: TableInfo) => recordOf(node).type === 'attachment';

function dropCursor(view: EditorView, x: number, y: number): DropCursorAnswer | undefined {
  const at = view.posAtCoords({ left: x, top: y });
  // Here inside is the position before the innermost node under the pointer, or -1 if there is
  // none; then the nearest position serves.
  const $pos = at && view.state.doc.resolve(at.inside >= 0 ? at.inside : at.pos);
  const cell = findDataCell($pos, true);
  if (!cell || !isAttachment(cell) || !isInSmartTable($pos)) return undefined;
  // The box is drawn just for a cell whose single child is a paragraph. The count is tested first,
  // so firstChild exists when its type is read.
  if (cell.node.childCount !== 1 || cell.node.firstChild!.type.name !== 'p') return undefined;
  const drag = dragOf(view);
  // The slice as processed for dropping is preferred to the raw one. A refusal answers with a null
  // target, unlike the undefined above for places not judged here.
  if (!takes(cell, drag?.processedSlice ?? drag?.slice)) return { target: null };
  const element = view.nodeDOM(cell.pos) as HTMLElement;
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const parent = element.querySelector<HTMLElement>('.viewContainer') ?? undefined;
  return {
    target: `pos ${at!.pos}`,
    // The edges were measured before the answer was returned, so a later call gives the same
    // rectangle.
    getRect: () => ({ left, right, top, bottom, parent, class: 'cellDropCursor' }),
  };
}

/** The caret in cells of smart tables, what may be dropped into them, and their clean-up. */
export function smartTableCellPlugin(): Plugin<CellState> {
  const setDragged = (view: EditorView, pos: number | null) => {
    // Dispatches just when the position changes; otherwise repeated drag events over one cell
    // would each cause a transaction.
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
        // Returning the same object keeps the decoration sets too. ProseMirror computes the
        // document and selection before plugin fields, so the new state can be read below.
        if (!tr.docChanged && !tr.selectionSet && !meta) return before;
        // The blur isn't stored as such: the next transaction that gets past the check above works
        // out the cell afresh.
        const focused = meta?.action === 'smarttableBlur' ? null : focusedCell(state);
        const dragging = meta?.action === 'dragOver' ? meta.pos : before.dragging;
        // A caret moving from 22 to 23 within the cell at 20 changes nothing here. A changed
        // document forces new sets even at equal positions, because decorations belong to a
        // particular document.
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
    appendTransaction: keepCellsSound,
    props: {
      decorations(state) {
        const own = key.getState(state);
        // Compared with false, so a missing editor state counts as editable.
        if (!own || pluginKeys.editor.getState(state)?.editable === false) return null;
        // Adding returns a new set, so the stored focusing set stays without the drag mark.
        return own.dragging === null
          ? own.focusingDeco
          : own.focusingDeco.add(state.doc, own.draggingDeco.find());
      },
      handleDOMEvents: {
        keydown: clearPickedCell,
        mousedown: dropOldCaret,
        // Also covers a drag that is given up without a drop.
        dragend(view) {
          setDragged(view, null);
          return false;
        },
      },
      handleDropCursor: (view, _pos, x, y) => dropCursor(view, x, y),
      handleDropEvent(view, event, slice) {
        // Cleared before the checks, so that each way out leaves no mark behind.
        setDragged(view, null);
        const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
        const $pos = at && view.state.doc.resolve(at.inside >= 0 ? at.inside : at.pos);
        const cell = findDataCell($pos, true);
        if (!cell || !isInSmartTable($pos) || view.state.selection instanceof CellSelection) return false;
        // True means that the cell refuses the slice.
        return !takes(cell, slice);
      },
      handleDragEnter(view, _event, slice, $pos) {
        const cell = findDataCell($pos, true);
        if (!cell || !$pos) return false;
        const { selection } = view.state;
        let isRefused = false;
        // Stays null for refused content and for cells of other types, so the call at the end then
        // removes an earlier mark.
        let over: number | null = null;
        if (selection instanceof CellSelection) {
          const isSmart = isInSmartTable(selection.$anchorCell);
          const isWhole = dragOf(view)?.tableDrag === 'table';
          // A smart table refuses whole tables and cells from other kinds of table. Cells of a
          // smart table are in turn refused wherever isInTable holds.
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
