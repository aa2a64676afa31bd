import type { Node } from 'prosemirror-model';
import { TableMap } from 'prosemirror-tables';

/**
 * The cells that short rows lack, by the numbers of the rows, with the types of their columns. They belong behind those
 * that are there: the repair of the table library would move some of them over.
 */
export function missingCells(table: Node): ReadonlyMap<number, readonly Node[]> {
  const { map, width, problems } = TableMap.get(table);
  const missing = new Map<number, Node[]>();
  const kinds = new Set(problems?.map(({ type }) => type));
  if (!kinds.delete('missing') || kinds.has('collision') || kinds.has('overlong_rowspan')) return missing;
  for (const [slot, offset] of map.entries()) {
    if (offset) continue;
    const row = Math.floor(slot / width);
    const like = map.find((other, i) => other && i % width === slot % width);
    const type = table.child(row).lastChild?.type ?? table.type.schema.nodes.td;
    const cell = type.createAndFill(like ? { typeInfo: table.nodeAt(like)!.attrs.typeInfo } : null)!;
    if (!missing.get(row)?.push(cell)) missing.set(row, [cell]);
  }
  return missing;
}
