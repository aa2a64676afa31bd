import { Fragment, type Node, Slice } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { asUpkeep } from '../../../base/editor/sharedMetas';
import { fillerCells } from '../../../base/tables/fillerCells';
import { isTableCell } from '../../../base/tables/tableFinders';

/** How a write counts: as what the user did, or as nothing that has to be saved. */
export type WriteKind = 'undoable' | 'silent';

export interface CellWrite {
  kind: WriteKind;
  getPos: () => number | undefined;
  /** Changes the cell that stands at the position now. */
  apply: (tr: Transaction, pos: number, cell: Node) => void;
}

const waiting = new WeakMap<EditorView, CellWrite[]>();

function write(view: EditorView, writes: readonly CellWrite[]): void {
  if (!view.editable) return;
  const { tr } = view.state;
  const { kind } = writes[0];
  const placed = writes.map(({ getPos, apply }) => ({ pos: getPos() ?? -1, apply }));
  // From below, so that the places above still hold.
  for (const { pos, apply } of placed.sort((a, b) => b.pos - a.pos)) {
    const cell = pos < 0 ? null : tr.doc.nodeAt(pos);
    if (!cell || !isTableCell(cell)) continue;
    apply(tr, pos, cell);
    if (kind === 'silent' && fillerCells.has(cell)) fillerCells.add(tr.doc.nodeAt(pos)!);
  }
  if (!tr.docChanged) return;
  if (kind === 'undoable') asUndoStep(tr);
  else asUpkeep(tr);
  view.dispatch(tr);
}

function writeWaiting(view: EditorView): void {
  const all = waiting.get(view) ?? [];
  waiting.delete(view);
  if (view.isDestroyed) return;
  while (all.length) {
    const end = all.findIndex(({ kind }) => kind !== all[0].kind);
    write(view, all.splice(0, end < 0 ? all.length : end));
  }
}

/**
 * Cells learn of changes while the view is being updated, when nothing can be dispatched. What they answer is
 * written right after it: a thousand cells that are seen for the first time make one transaction. What the user
 * picks is written at once: the note may be locked or closed right after it.
 */
export function writeSoon(view: EditorView, next: CellWrite): void {
  const writes = waiting.get(view);
  if (writes) writes.push(next);
  else {
    waiting.set(view, [next]);
    if (next.kind === 'silent') setTimeout(() => writeWaiting(view));
  }
  if (next.kind === 'undoable') writeWaiting(view);
}

/** The cell then holds one paragraph with the inline content. */
export function replaceText(tr: Transaction, pos: number, cell: Node, content: Fragment): void {
  const first = cell.firstChild;
  const start = pos + 1;
  if (cell.childCount === 1 && first?.isTextblock) {
    const end = start + 1 + first.content.size;
    tr.replace(start + 1, end, new Slice(content, 0, 0));
    return;
  }
  const { p } = tr.doc.type.schema.nodes;
  const attrs = first?.type === p ? first.attrs : null;
  tr.replaceWith(start, start + cell.content.size, p.create(attrs, content));
}

export const textFragment = ({ schema }: EditorView['state'], text: string): Fragment =>
  text ? Fragment.from(schema.text(text)) : Fragment.empty;
