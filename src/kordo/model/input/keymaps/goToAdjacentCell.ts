import type { ResolvedPos } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { addRowAfter, goToNextCell } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import type { Dispatch } from '../../../base/commands/commandModule';

/** The depth of the innermost cell around the position, 0 outside tables. */
export function cellDepth($pos: ResolvedPos): number {
  let { depth } = $pos;
  while (depth > 0 && !['td', 'th'].includes($pos.node(depth).type.name)) depth--;
  return depth;
}

/** A new row of a smart table has the types of its columns. */
function withColumnTypes(tr: Transaction, rowAbove: ResolvedPos, depth: number): Transaction {
  if (rowAbove.node(depth - 1).type.name !== 'smarttable') return tr;
  const above = rowAbove.node(depth);
  const start = rowAbove.after(depth);
  const row = tr.doc.nodeAt(start);
  row?.forEach((_cell, offset, index) => {
    const typeInfo = above.maybeChild(index)?.attrs.typeInfo;
    if (typeInfo) tr.setNodeAttribute(start + 1 + offset, 'typeInfo', typeInfo);
  });
  return tr;
}

/** Moves on by one cell; behind the last one a new row is made. */
export function goToAdjacentCell(
  direction: 1 | -1,
  state: EditorState,
  dispatch: Dispatch | undefined,
  view: EditorView | undefined,
): boolean {
  const { $from, $to } = state.selection;
  const [from, to] = [cellDepth($from), cellDepth($to)];
  if (!from || !to || $from.before(from - 1) !== $to.before(to - 1)) return false;
  if (goToNextCell(direction)(state, dispatch) || direction === -1 || !dispatch || !view) return true;
  addRowAfter(state, tr => dispatch(withColumnTypes(tr, $to, to - 1)));
  goToNextCell(1)(view.state, dispatch);
  return true;
}
