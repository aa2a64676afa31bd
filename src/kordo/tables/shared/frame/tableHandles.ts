import type { Node } from 'prosemirror-model';
import type { EditorState, Selection, Transaction } from 'prosemirror-state';
import { CellSelection, TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';

export type LineKind = 'column' | 'row';

/** Says which handle is held, until the button is released or a drag has ended. */
export function holdHandle(view: EditorView, handle: EditorView['tableHandlePressed']): void {
  view.tableHandlePressed = handle;
  if (!handle) return;
  const release = () => {
    window.removeEventListener('mouseup', release, true);
    window.removeEventListener('dragend', release, true);
    // The browser tells of the selection that the press has moved only now.
    setTimeout(() => {
      view.tableHandlePressed = null;
    });
  };
  window.addEventListener('mouseup', release, true);
  window.addEventListener('dragend', release, true);
}

/** The first and the last cell of a column or row of the table at `pos`. */
export function endsOfLine(table: Node, pos: number, kind: LineKind, index: number): [number, number] | null {
  const { map, width, height } = TableMap.get(table);
  if (index < 0 || index >= (kind === 'column' ? width : height)) return null;
  const slots =
    kind === 'column' ? [index, (height - 1) * width + index] : [index * width, (index + 1) * width - 1];
  return [pos + 1 + map[slots[0]], pos + 1 + map[slots[1]]];
}

const isInTable = (selection: Selection, pos: number): selection is CellSelection =>
  selection instanceof CellSelection && selection.$anchorCell.before(-1) === pos;

/** Whether whole columns, or rows, of the table at `pos` are selected. */
export const holdsLines = (selection: Selection, pos: number, kind: LineKind): boolean =>
  isInTable(selection, pos) && (kind === 'column' ? selection.isColSelection() : selection.isRowSelection());

/** Selects the line between two cells; `extend` reaches to it from what is selected in the table. */
export function selectLine(
  { selection, doc, tr }: EditorState,
  pos: number,
  kind: LineKind,
  ends: readonly [number, number],
  extend: boolean,
): Transaction {
  const [$first, $last] = ends.map(cell => doc.resolve(cell));
  if (!extend || !isInTable(selection, pos)) return tr.setSelection(new CellSelection($last, $first));
  return tr.setSelection(
    kind === 'column'
      ? CellSelection.colSelection(selection.$anchorCell, $first)
      : CellSelection.rowSelection(selection.$anchorCell, $first),
  );
}
