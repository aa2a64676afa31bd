import type { ResolvedPos } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import { goToNextCell } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import type { Dispatch } from '../../../base/commands/commandModule';
import { hasRole } from '../../../base/schema/nodeRoles';
import { insertRow } from '../../../base/tables/tableStructure';

/** The depth of the innermost cell around the position, 0 outside tables. */
export function cellDepth($pos: ResolvedPos): number {
  let { depth } = $pos;
  while (depth > 0 && !hasRole($pos.node(depth), 'cell')) depth--;
  return depth;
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
  dispatch(insertRow(state.tr, $to.before(to - 2), $to.node(to - 2).childCount));
  goToNextCell(1)(view.state, dispatch);
  return true;
}
