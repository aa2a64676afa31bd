import type { Node, ResolvedPos } from 'prosemirror-model';
import { hasRole } from '../schema/nodeRoles';

export interface TableInfo {
  /** The position before the table. */
  pos: number;
  node: Node;
}

function findOfType(type: string, $pos: ResolvedPos | null | undefined, atNode: boolean): TableInfo | null {
  if (!$pos) return null;
  const next = atNode ? $pos.nodeAfter : null;
  if (next?.type.name === type) return { pos: $pos.pos, node: next };
  for (let depth = $pos.depth; depth > 0; depth--) {
    const node = $pos.node(depth);
    if (node.type.name === type) return { pos: $pos.before(depth), node };
  }
  return null;
}

/** The innermost plain table around a position; with `atNode`, one right after it goes first. */
export const findTable = ($pos: ResolvedPos | null | undefined, atNode = false): TableInfo | null =>
  findOfType('table', $pos, atNode);

export const findSmartTable = ($pos: ResolvedPos | null | undefined, atNode = false): TableInfo | null =>
  findOfType('smarttable', $pos, atNode);

export const isInTable = ($pos: ResolvedPos | null | undefined, atNode = false): boolean =>
  findTable($pos, atNode) !== null;

export const isInSmartTable = ($pos: ResolvedPos | null | undefined, atNode = false): boolean =>
  findSmartTable($pos, atNode) !== null;

export const isTableCell = (node: Node | null | undefined): boolean => hasRole(node, 'cell');

/** The innermost `td` around a position; header cells aren't found. */
export const findDataCell = ($pos: ResolvedPos | null | undefined, atNode = false): TableInfo | null =>
  findOfType('td', $pos, atNode);

/** The innermost cell of any kind around a position. */
export function findAnyCell($pos: ResolvedPos | null | undefined, atNode = false): TableInfo | null {
  if (!$pos) return null;
  if (atNode && isTableCell($pos.nodeAfter)) return { pos: $pos.pos, node: $pos.nodeAfter! };
  for (let depth = $pos.depth; depth > 0; depth--)
    if (isTableCell($pos.node(depth))) return { pos: $pos.before(depth), node: $pos.node(depth) };
  return null;
}

/** Where the cell with this block identifier stands: it keeps that wherever it goes. */
export function findCellById(doc: Node, blockId: string): number | undefined {
  let found: number | undefined;
  doc.descendants((node, pos) => {
    if (found === undefined && isTableCell(node) && node.attrs.blockId === blockId) found = pos;
    return found === undefined && !node.isTextblock;
  });
  return found;
}

/** The innermost table of either kind. */
export function findAnyTable($pos: ResolvedPos | null | undefined, atNode = false): TableInfo | null {
  const [plain, smart] = [findTable($pos, atNode), findSmartTable($pos, atNode)];
  return plain && smart ? (plain.pos > smart.pos ? plain : smart) : (plain ?? smart);
}

/** The cell of a table around a position, which may lie in another table in that cell. */
export function findCellOf({ pos }: TableInfo, $pos: ResolvedPos): TableInfo | null {
  for (let depth = 1; depth + 2 <= $pos.depth; depth++)
    if ($pos.before(depth) === pos) return { pos: $pos.before(depth + 2), node: $pos.node(depth + 2) };
  return null;
}
