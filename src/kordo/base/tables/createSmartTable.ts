import type { Node, Schema } from 'prosemirror-model';
import { kordoL10n } from '../l10n/localizer';

const columnWidth = 190;

/** A table of empty text cells, whose columns are numbered in their heads. */
export function createSmartTable({ nodes }: Schema, { rows = 2, columns = 2 } = {}): Node {
  const row = () =>
    nodes.tr.create(
      null,
      Array.from({ length: columns }, () => nodes.td.create(null, nodes.p.create())),
    );
  const headInfos = Array.from({ length: columns }, (_, column) => ({
    style: {},
    text: `${kordoL10n.t('Column')}${column + 1}`,
    cellStyle: {},
    countType: 'count',
  }));
  const cols = headInfos.map(() => ({ width: columnWidth }));
  return nodes.smarttable.create({ cols, headInfos }, Array.from({ length: rows }, row));
}
