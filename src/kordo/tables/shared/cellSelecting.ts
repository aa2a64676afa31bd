import { type Node as NoteNode, type ResolvedPos, Slice } from 'prosemirror-model';
import { Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection, inSameTable } from 'prosemirror-tables';
import type { Mappable } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { isStill } from '../../../common/dom/isStill';
import { unobserved } from '../../base/editor/frameworkInternals';
import { lendCells } from '../../base/tables/LentCells';
import { findAnyCell, type TableInfo } from '../../base/tables/tableFinders';
import { tableKinds } from '../../base/tables/tableKinds';
import { cellUnderMouse, domCellAt } from './domCells';

interface Pointer {
  target: EventTarget | null;
  clientX: number;
  clientY: number;
  preventDefault(): void;
}

export interface PointerSelection {
  /** Cells that are selected already stay so. */
  keep?: boolean;
  /** Only for a menu: who writes on doesn't mean to replace them. */
  lent?: boolean;
}

/**
 * Call it where a second or third press selects by itself. Where the first one went into selected text, the browser puts
 * its caret there at the end of each.
 */
export function keepSelectionAtRelease(): void {
  document.addEventListener('mouseup', release => release.preventDefault(), { once: true });
}

/** Selects the cell under the pointer for a menu. One writes on in that cell, as after any press. */
function selectForMenu({ state, dispatch }: EditorView, cells: CellSelection): void {
  const { selection, tr } = state;
  const isThere = selection.from > cells.$headCell.pos && selection.to <= cells.$to.pos;
  dispatch(lendCells(tr.setSelection(cells), isThere ? selection : cells));
}

/** Selects the cell under the pointer, or all from where a selection in the same table began to it. */
export function selectCellAtPointer(
  view: EditorView,
  event: Pointer,
  { keep, lent }: PointerSelection = {},
): boolean {
  const $cell = domCellAt(view, event.target) && cellUnderMouse(view, event);
  if (!$cell) return false;
  const { selection, tr } = view.state;
  event.preventDefault();
  if (keep) {
    const isSelected =
      selection instanceof CellSelection && selection.ranges.some(({ $from }) => $from.pos === $cell.pos + 1);
    if (!isSelected) selectForMenu(view, new CellSelection($cell));
    return true;
  }
  const isExtending = selection instanceof CellSelection && inSameTable(selection.$anchorCell, $cell);
  const cells = new CellSelection(isExtending ? selection.$anchorCell : $cell, $cell);
  if (lent) selectForMenu(view, cells);
  else view.dispatch(tr.setSelection(cells));
  return true;
}

/** With Ctrl or Command held one picks cells, but opens a link. */
export const isToPickCells = ({ ctrlKey, metaKey, target }: MouseEvent): boolean =>
  (ctrlKey || metaKey) && !(target as Element).closest('a[href]');

/** A press on a selected cell may begin a drag of what is selected; else it puts the caret there. */
export function armCellSelectionDrag(view: EditorView, press: MouseEvent): boolean {
  const { target, shiftKey, ctrlKey, metaKey, clientX: left, clientY: top } = press;
  const element = domCellAt(view, target);
  const { selection } = view.state;
  if (shiftKey || ctrlKey || metaKey || !element || !(selection instanceof CellSelection)) return false;
  const cellAtTarget = () => findAnyCell(view.state.doc.resolve(view.posAtDOM(target as Node, 0)));
  const cell = cellAtTarget();
  if (!cell || !selection.ranges.some(({ $from }) => $from.pos === cell.pos + 1)) return false;
  const table = element.closest<HTMLElement>('vq-table, vq-smarttable');
  if (!table) return false;
  view.isCellHeld = true;
  let hasBegun = false;
  const end = new AbortController();
  const on = (type: string, listener: (event: Event) => void, capture = false) =>
    view.root.addEventListener(type, listener, { signal: end.signal, capture });
  const markHeld = (isHeld: boolean) => unobserved(view, () => table.classList.toggle('cells-held', isHeld));
  const finish = () => {
    if (end.signal.aborted) return;
    end.abort();
    view.isCellHeld = false;
    if (view.isDestroyed) return;
    markHeld(false);
    unobserved(view, () => table.removeAttribute('draggable'));
    if (hasBegun || !table.isConnected || cellAtTarget()?.pos !== cell.pos) return;
    const { doc, tr } = view.state;
    const $at = doc.resolve(view.posAtCoords({ left, top })?.pos ?? 0);
    const isInText = $at.parent.isTextblock && findAnyCell($at)?.pos === cell.pos;
    const $pos = isInText ? $at : doc.resolve(view.posAtDOM(target as Node, 0));
    view.dispatch(tr.setSelection(Selection.near($pos, 1)));
    view.focus();
  };
  unobserved(view, () => table.setAttribute('draggable', 'true'));
  // On text the browser would begin to select, so the pointer passes through it until the drag has begun.
  on('mousemove', () => {
    if (!hasBegun) markHeld(true);
  });
  on('dragstart', () => {
    hasBegun = true;
    markHeld(false);
  });
  on('mouseup', finish);
  on('dragend', finish);
  // A dragged cell that is drawn anew by its drop tells of no end.
  on('drop', finish);
  // Who lets go where he has pressed means no more than that. All that is selected would go over other cells.
  const endAsPress = (drop: Event) => {
    if (domCellAt(view, drop.target) !== element && !isStill(press, drop as DragEvent)) return;
    drop.preventDefault();
    drop.stopPropagation();
    hasBegun = false;
    finish();
  };
  on('drop', endAsPress, true);
  return true;
}

/** An end of it lies beside a table, in no line. A plain selection of text would shrink to a caret at any change. */
class SelectionOverTable extends TextSelection {
  override map(doc: NoteNode, mapping: Mappable): Selection {
    const [anchor, head] = [this.anchor, this.head].map(pos =>
      mapping.mapResult(pos, pos === this.from ? 1 : -1),
    );
    if (anchor.deleted || head.deleted) return super.map(doc, mapping);
    return new SelectionOverTable(doc.resolve(anchor.pos), doc.resolve(head.pos));
  }

  /** Where it is deleted, the caret stays in the line in which it began: the framework would send it on, into the next. */
  override replace(tr: Transaction, content = Slice.empty): void {
    const steps = tr.steps.length;
    super.replace(tr, content);
    if (content.size || !this.$from.parent.isTextblock) return;
    const from = tr.mapping.slice(steps).map(this.from, -1);
    tr.setSelection(Selection.near(tr.doc.resolve(from), -1));
  }
}

/** The outermost table around one end of a selection that the other end lies outside of. */
function tableCutAt($end: ResolvedPos, $other: ResolvedPos): TableInfo | null {
  for (let depth = $end.sharedDepth($other.pos) + 1; depth <= $end.depth; depth++)
    if ($end.node(depth).type.name in tableKinds) return { pos: $end.before(depth), node: $end.node(depth) };
  return null;
}

/** A selection with one end in a table takes the whole table in. */
export function coverTables(tr: Transaction, { $from, $to, anchor, head }: Selection): Transaction | null {
  const first = tableCutAt($from, $to);
  const last = tableCutAt($to, $from);
  if (!first && !last) return null;
  const from = first ? first.pos : $from.pos;
  const to = last ? last.pos + last.node.nodeSize : $to.pos;
  const ends = [from, to].map(pos => tr.doc.resolve(pos));
  if (anchor > head) ends.reverse();
  return tr.setSelection(new SelectionOverTable(ends[0], ends[1]));
}
