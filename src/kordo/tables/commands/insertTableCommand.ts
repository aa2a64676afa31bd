/*
 * Inserts a new table at the selection and puts the caret into its first cell.
 * `insertTableCommand` works for any kind of table, as the node comes from the `create` it is
 * given; `createTable` makes the plain one. The selection is checked first, then a place is found,
 * and after the insertion the table is looked up again in the changed range.
 */
import type { Node, ResolvedPos, Schema } from 'prosemirror-model';
import { type Selection, TextSelection } from 'prosemirror-state';
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../base/commands/commandModule';
import { findAncestorPos } from '../../base/document/findNodes';
import { changedRanges } from '../../base/document/selectionRanges';
import { hasRole, type NodeRole } from '../../base/schema/nodeRoles';
import { defaultColumnWidth } from '../../base/tables/columnWidths';
import { placeBelow } from '../../base/writer/placeBelow';

const isIn = ($pos: ResolvedPos, ...roles: NodeRole[]) =>
  !!findAncestorPos($pos, node => hasRole(node, ...roles));

const atEnd = ({ parent, parentOffset }: ResolvedPos) => parentOffset === parent.content.size;

/**
 * Inside an item a table is taken only at the end of the text. Both ends of the selection are
 * checked, so one that merely reaches into a code block, box or table is refused too.
 */
function takesTable({ $anchor, $head, $to }: Selection): boolean {
  if (isIn($to, 'item') && !atEnd($to)) return false;
  return ![$anchor, $head].some($pos => isIn($pos, 'code', 'box', 'table'));
}

export function createTable({ nodes }: Schema, { rows = 2, columns = 2 } = {}): Node {
  const width = defaultColumnWidth;
  const cell = () => nodes.td.create({ colwidth: [width] }, nodes.p.create());
  const row = () => nodes.tr.create(null, Array.from({ length: columns }, cell));
  const cols = Array.from({ length: columns }, () => ({ width }));
  return nodes.table.create({ cols }, Array.from({ length: rows }, row));
}

type CreateTable = (schema: Schema, size: { rows?: number; columns?: number }) => Node;

export const insertTableCommand = (create: CreateTable): CommandModule => ({
  execCommand({ value, state, dispatch, view }) {
    const { schema, selection, tr } = state;
    if (!takesTable(selection)) return false;
    // Without `dispatch` the caller only asks whether the command would run.
    if (!dispatch) return true;
    const below = placeBelow(state);
    if (below === undefined) tr.deleteSelection();
    let $place = below === undefined ? tr.selection.$to : tr.doc.resolve(below);
    // Climbs out of every node that ends here: from the end of a top-level paragraph to the place
    // right after it. In the middle of a text it doesn't move.
    while ($place.depth && atEnd($place)) $place = tr.doc.resolve($place.after());
    const created = create(schema, value ?? {});
    tr.replaceRangeWith($place.pos, $place.pos, created);
    let table: number | undefined;
    // `replaceRangeWith` may choose another place than the one given, so the table is searched for
    // where the document really changed.
    const { from, to } = changedRanges(tr).at(-1)!;
    tr.doc.nodesBetween(from, to, (node, pos) => {
      if (node.type === created.type) table ??= pos;
      return table === undefined;
    });
    // Table, row, cell and paragraph open before the first cell's text.
    if (table !== undefined) tr.setSelection(TextSelection.create(tr.doc, table + 4));
    dispatch(addAnalyticsMeta(tr.scrollIntoView(), 'note-insert', 'table'));
    view.focus();
    return true;
  },
});
