import { deepEqual } from '../../../common/data/deepEqual';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { walkTree } from '../../base/tree/walkTree';

type Fields = Record<string, unknown>;

/** What became of one record. It stays the same object, wherever in the tree it hangs. */
export interface RecordChange {
  record: MindMapNode;
  before: Fields;
  after: Fields;
}

/** Folding moves the same nodes from one list to the other: none of these is ever put back alone. */
const lists = ['children', '_children', 'isFolded'];

const copy = (value: unknown) => (Array.isArray(value) ? [...value] : value);

/** Nodes are compared as the objects that they are. The host sends each link and picture anew. */
const isSame = (one: unknown, other: unknown): boolean =>
  Array.isArray(one) && Array.isArray(other)
    ? one.length === other.length && one.every((item, i) => item === other[i])
    : deepEqual(one, other);

function copyOf(record: MindMapNode): Fields & MindMapNode {
  const fields: Fields & MindMapNode = { ...record };
  for (const name in fields) (fields as Fields)[name] = copy(fields[name]);
  return fields;
}

/** The records as they were, by what they are now. */
export type TreeMemory = ReadonlyMap<MindMapNode, Fields & MindMapNode>;

export function rememberTree(root: MindMapNode): TreeMemory {
  const memory = new Map<MindMapNode, Fields & MindMapNode>();
  for (const record of walkTree(root)) memory.set(record, copyOf(record));
  return memory;
}

function changeOf(record: MindMapNode, before: Fields, after: Fields): RecordChange | undefined {
  const names = new Set([...Object.keys(before), ...Object.keys(after)]);
  const changed = [...names].filter(name => !isSame(before[name], after[name]));
  if (changed.length === 0) return;
  const kept = changed.some(name => lists.includes(name)) ? [...new Set([...changed, ...lists])] : changed;
  const pick = (fields: Fields) => Object.fromEntries(kept.map(name => [name, copy(fields[name])]));
  return { record, before: pick(before), after: pick(after) };
}

/** How the remembered records differ now. New ones hang in the list of one of these. */
export function changesSince(memory: TreeMemory): RecordChange[] {
  const changes: RecordChange[] = [];
  for (const [record, before] of memory) {
    const change = changeOf(record, before, record as unknown as Fields);
    if (change) changes.push(change);
  }
  return changes;
}

/** Two steps as one; what the second took back isn't in it. */
export function joinChanges(first: readonly RecordChange[], second: readonly RecordChange[]): RecordChange[] {
  const joined = new Map(first.map(change => [change.record, change]));
  for (const change of second) {
    const { before = {}, after = {} } = joined.get(change.record) ?? {};
    const both = changeOf(change.record, { ...change.before, ...before }, { ...after, ...change.after });
    if (both) joined.set(change.record, both);
    else joined.delete(change.record);
  }
  return [...joined.values()];
}

export function applyChanges(changes: readonly RecordChange[], side: 'before' | 'after'): void {
  for (const { record, [side]: fields } of changes)
    for (const [name, value] of Object.entries(fields))
      if (value === undefined) delete record[name as keyof MindMapNode];
      else Object.assign(record, { [name]: copy(value) });
}
