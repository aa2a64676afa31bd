/*
 * Builds a smart table node, two by two unless told otherwise, without inserting it. `headInfos`
 * and `cols` get one record for each column, matching the cells of every row. `create` doesn't
 * check content, so counts of zero aren't refused here.
 */
import type { Node, Schema } from 'prosemirror-model';
import { newHeadInfo } from './headInfos';
import { tableKinds } from './tableKinds';

/** A table of empty text cells, whose columns are numbered in their heads. */
export function createSmartTable({ nodes }: Schema, { rows = 2, columns = 2 } = {}): Node {
  const row = () =>
    nodes.tr.create(
      null,
      Array.from({ length: columns }, () => nodes.td.create(null, nodes.p.create())),
    );
  const headInfos = Array.from({ length: columns }, (_, column) => newHeadInfo(column));
  const { columnWidth } = tableKinds.smarttable;
  const cols = headInfos.map(() => ({ width: columnWidth }));
  return nodes.smarttable.create({ cols, headInfos }, Array.from({ length: rows }, row));
}
