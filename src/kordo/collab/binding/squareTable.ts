import { Fragment, type Node } from 'prosemirror-model';
import { TableMap } from 'prosemirror-tables';
import { getItem, Item, type XmlElement } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { isRecord } from '../../../common/data/isRecord';
import { type HeadInfo, newHeadInfo, readHeadInfos } from '../../base/tables/headInfos';
import { headsByColumn } from './columnHeads';
import type { Mapping } from './sharedTypes';

const lengthOf = (list: unknown) => (Array.isArray(list) ? list.length : 0);

/** What an attribute held when a value was written in its place. */
function valueBefore({ origin, parent }: Item): unknown {
  const { store } = (parent as XmlElement).doc!;
  const item = origin && getItem(store, origin);
  return item instanceof Item ? item.content.getContent()[origin!.clock - item.id.clock] : undefined;
}

/**
 * A list with an entry for each column. Of two who add a column at once only one list wins; the other's
 * column is known by who wrote its cells, and its entry stands in the list that lost.
 */
function forEachColumn<Entry>(
  table: XmlElement,
  name: string,
  entries: readonly Entry[],
  columns: readonly (Item | undefined)[],
  make: (column: number) => Entry,
  read: (list: Entry[]) => Entry[] = list => list.filter(isRecord),
): Entry[] {
  const added = new Map<number, Entry | undefined>();
  const newest = new Map<number, unknown>();
  const winner = table._map.get(name);
  for (let lost = winner?.left; lost && added.size < columns.length - entries.length; lost = lost.left) {
    const { client } = lost.id;
    if (client === winner?.id.client) continue;
    const written: unknown = lost.content.getContent().at(-1);
    if (!newest.has(client)) newest.set(client, written);
    // Others have only changed an entry.
    if (lengthOf(written) <= lengthOf(valueBefore(lost) ?? written)) continue;
    const own = columns.filter((cell, i) => cell?.id.client === client && !added.has(i));
    const cell = own.sort((a, b) => b!.id.clock - a!.id.clock)[0];
    const list = newest.get(client);
    if (!cell || !Array.isArray(list)) continue;
    const known = [...entries, ...added.values()];
    const entry = read(list).find(other => !known.some(kept => deepEqual(kept, other)));
    added.set(columns.indexOf(cell), entry);
  }
  const waiting = [...entries];
  return columns.map((_, i) => (added.has(i) ? added.get(i) : waiting.shift()) ?? make(i));
}

/**
 * A shared table as a whole grid. When one adds a row while another adds a column, a row comes out short:
 * every page fills it up for itself, in the same way, and writes nothing of it until somebody uses the cell.
 */
export function squareTable(element: XmlElement, table: Node, mapping: Mapping): Node {
  const { fillers } = mapping;
  const rows = table.content.content;
  const bare = rows.map(row => {
    const cells = row.content.content.filter(cell => !fillers.has(cell));
    return cells.length === row.childCount ? row : row.copy(Fragment.from(cells));
  });
  const { width, problems } = TableMap.get(table.copy(Fragment.from(bare)));
  const missing = new Map<number, number>();
  for (const problem of problems ?? []) if (problem.type === 'missing') missing.set(problem.row, problem.n);
  const rowElements = mapping.shownChildren(element) as XmlElement[];
  const widest = bare.findIndex(row => row.childCount === width);
  const { td, p } = table.type.schema.nodes;
  const squared = rows.map((row, i) => {
    const count = bare[i].childCount + (missing.get(i) ?? 0);
    if (count === row.childCount) return row;
    const cells = [...bare[i].content.content];
    while (cells.length < count) {
      const typeInfo = bare[widest]?.maybeChild(cells.length)?.attrs.typeInfo;
      const filler = td.create(typeInfo && { typeInfo }, p.create());
      fillers.add(filler);
      cells.push(filler);
    }
    const filled = row.copy(Fragment.from(cells));
    if (rowElements[i]) mapping.set(rowElements[i], filled);
    return filled;
  });

  const cells = rowElements[widest] ? mapping.shownChildren(rowElements[widest]) : [];
  const columns = Array.from({ length: width }, (_, i) => cells[i]?._item ?? undefined);
  const attrs = { ...table.attrs };
  const { cols, headInfos } = attrs;
  if (cols?.length && cols.length !== width)
    attrs.cols = forEachColumn(element, 'cols', cols, columns, () => cols.at(-1));
  if (headInfos?.length) {
    const known = headsByColumn(element);
    const heads =
      known?.length === width
        ? readHeadInfos(known)
        : forEachColumn<HeadInfo>(element, 'headInfos', headInfos, columns, newHeadInfo, readHeadInfos);
    if (!deepEqual(heads, headInfos)) attrs.headInfos = heads;
  }
  return table.type.create(attrs, squared);
}
