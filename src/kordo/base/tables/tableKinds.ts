import type { Node } from 'prosemirror-model';

/** Plain and smart tables work alike; here is what differs in their measures. */
export interface TableKind {
  readonly type: 'table' | 'smarttable';
  readonly tag: 'VQ-TABLE' | 'VQ-SMARTTABLE';
  /** The width of a new column, and of one that has none. */
  readonly columnWidth: number;
  readonly leastWidth: number;
}

export const tableKinds: { readonly [type: string]: TableKind } = {
  table: { type: 'table', tag: 'VQ-TABLE', columnWidth: 130, leastWidth: 48 },
  smarttable: { type: 'smarttable', tag: 'VQ-SMARTTABLE', columnWidth: 190, leastWidth: 64 },
};

export const kindOf = (table: Node): TableKind => tableKinds[table.type.name] ?? tableKinds.table;
