import type { ResolvedPos } from 'prosemirror-model';
import { type EditorState, Selection, TextSelection } from 'prosemirror-state';
import { selectionCell, TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import type { Dispatch } from '../../base/commands/commandModule';
import { hasRole } from '../../base/schema/nodeRoles';
import { insertRow } from '../shared/tableStructure';

/** The depth of the innermost cell around the position, 0 outside tables. */
export function cellDepth($pos: ResolvedPos): number {
  let { depth } = $pos;
  while (depth > 0 && !hasRole($pos.node(depth), 'cell')) depth--;
  return depth;
}

/** The text of the next cell; of one without text, its first block, which the framework would pass. */
function selectCell(direction: 1 | -1, state: EditorState, dispatch: Dispatch | undefined): boolean {
  const $cell = selectionCell(state);
  const { map } = TableMap.get($cell.node(-1));
  const start = $cell.start(-1);
  const cells = [...new Set(map)].sort((a, b) => a - b);
  const next = cells[cells.indexOf($cell.pos - start) + direction];
  if (next === undefined) return false;
  const $inside = state.doc.resolve(start + next + 1);
  const text = TextSelection.between($inside, state.doc.resolve($inside.end()));
  const isInside = text.from >= $inside.pos && text.to <= $inside.end();
  dispatch?.(state.tr.setSelection(isInside ? text : Selection.near($inside)).scrollIntoView());
  return true;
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
  if (selectCell(direction, state, dispatch) || direction === -1 || !dispatch || !view) return true;
  dispatch(insertRow(state.tr, $to.before(to - 2), $to.node(to - 2).childCount));
  selectCell(1, view.state, dispatch);
  return true;
}
