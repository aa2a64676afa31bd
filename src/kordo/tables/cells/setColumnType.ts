import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { deepEqual } from '../../../common/data/deepEqual';
import { asUndoStep } from '../../base/commands/undoSteps';
import { type CellTypeInfo, readTypeInfo, typeInfoOf } from '../../base/tables/cellTypeInfo';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { columnSettings, typedCellOffsets } from '../shared/tableStructure';
import { isSelect } from './cellValues';
import { conversions } from './conversions.carried';
import { rowCreateTime } from './smartTableFormats';

/** Makes the cell at a position look like another. The cell itself stays, and so does all that is the same. */
export function rewriteCell(tr: Transaction, pos: number, next: Node): void {
  const cell = tr.doc.nodeAt(pos)!;
  if (!cell.content.eq(next.content)) {
    const [was, is] = [cell.firstChild!, next.firstChild!];
    const isOneLine = cell.childCount === 1 && next.childCount === 1 && was.isTextblock && was.sameMarkup(is);
    if (isOneLine) tr.replaceWith(pos + 2, pos + 2 + was.content.size, is.content);
    else tr.replaceWith(pos + 1, pos + 1 + cell.content.size, next.content);
  }
  if (!deepEqual(cell.attrs, next.attrs)) tr.step(new SetAttrsStep(pos, next.attrs));
}

/** Whether cells of the column would lose something. Other settings of the same type are the user's own choice. */
export function needsConfirm(table: Node, column: number, typeInfo: CellTypeInfo): boolean {
  return typedCellOffsets(table, column).some(offset => {
    const cell = table.nodeAt(offset)!;
    return (
      typeInfoOf(cell).type !== typeInfo.type && !conversions().canTransformWithoutConfirm(cell, typeInfo)
    );
  });
}

/** Options that came to a column while somebody chose from those that were `shown` aren't meant to go. */
function withNewOptions(chosen: CellTypeInfo, shown: CellTypeInfo, now: CellTypeInfo): CellTypeInfo {
  if (!isSelect(chosen.type)) return chosen;
  const options = chosen.data.options ?? [];
  const seen = new Set([...options, ...(shown.data.options ?? [])].map(({ title }) => title));
  const added = now.data.options?.filter(({ title }) => !seen.has(title)) ?? [];
  return { ...chosen, data: { ...chosen.data, options: [...options, ...added] } };
}

/**
 * Gives a column its type and carries over what its cells hold, all in one step that can be undone. `shown` is the
 * type from which the user made the new one.
 */
export function setColumnType(
  view: EditorView,
  pos: number,
  column: number,
  chosen: CellTypeInfo,
  shown?: CellTypeInfo,
): void {
  const { tr, doc } = view.state;
  const table = doc.nodeAt(pos);
  if (!view.editable || table?.type.name !== 'smarttable' || column < 0) return;
  // As it will be read again.
  const wanted = shown ? withNewOptions(chosen, shown, columnSettings(table, column)) : chosen;
  const typeInfo = readTypeInfo(JSON.parse(JSON.stringify(wanted)));
  // From below, so that the places above still hold.
  for (const offset of typedCellOffsets(table, column).reverse()) {
    const at = pos + 1 + offset;
    const cell = table.nodeAt(offset)!;
    const next = conversions().convertCell(cell, typeInfo, rowCreateTime(doc.resolve(at).parent));
    const changeType = typeInfoOf(cell).type !== typeInfo.type;
    rewriteCell(tr, at, next.type.create({ ...next.attrs, changeType }, next.content));
  }
  if (tr.docChanged) view.dispatch(asUndoStep(tr));
}
