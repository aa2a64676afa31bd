import { type Fragment, type Node, Slice } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { asParagraphs } from '../../base/clipboard/asParagraphs';
import { isAtEnd } from '../../base/document/places';
import { hasRole } from '../../base/schema/nodeRoles';
import { typeInfoOf } from '../../base/tables/cellTypeInfo';
import { findAnyCell, isInTable } from '../../base/tables/tableFinders';

/** The cell that is all of this content: three clicks select one as a whole. Below a merged one stand empty rows. */
function onlyCell({ content }: Slice | Node): Node | null {
  const [node, ...others] = content.content.filter(child => !hasRole(child, 'row') || child.childCount);
  if (!node || others.length) return null;
  if (hasRole(node, 'cell')) return node;
  return hasRole(node, 'table', 'row') ? onlyCell(node) : null;
}

/** Text that was selected within a cell goes on without that. A cell that is selected itself stays one. */
export function textOfCell(slice: Slice): Slice {
  const cell = onlyCell(slice);
  if (!cell) return slice;
  let depth = 1;
  for (let node = slice.content.firstChild!; node !== cell; node = node.firstChild!) depth++;
  const [openStart, openEnd] = [slice.openStart - depth, slice.openEnd - depth];
  return Math.min(openStart, openEnd) > 0 ? new Slice(cell.content, openStart, openEnd) : slice;
}

/** The line that is all of this content and open on both sides, whatever list or box it was in. */
function onlyLine({ content, openStart, openEnd }: Slice): Node | null {
  let node = content.childCount === 1 ? content.firstChild : null;
  let depth = 1;
  for (; node && !node.isTextblock; depth++) node = node.childCount === 1 ? node.firstChild : null;
  return hasRole(node, 'line', 'code') && Math.min(openStart, openEnd) >= depth ? node : null;
}

/** What follows the caret in a heading goes on with the last of several lines, and stays a heading. */
function withHeadingEnd(content: Fragment, { type, attrs }: Node): Fragment {
  const last = content.lastChild!;
  if (type.name !== 'h' || content.childCount < 2 || last.type.name !== 'p') return content;
  return content.replaceChild(content.childCount - 1, type.create({ ...attrs, blockId: null }, last.content));
}

/** A heading above other lines is an item's text as they are: it would take the place of the whole list. */
function withHeadingAsItem(content: Fragment, item: Node): Fragment {
  const first = content.firstChild!;
  if (first.type.name !== 'h' || !hasRole(item, 'item')) return content;
  return content.replaceChild(0, asParagraphs(first, first.type.schema)[0]);
}

/** What stands around the caret neither gives way to the content nor falls into it. */
export function fitToCaret(slice: Slice, { $from, $to }: Pick<Selection, '$from' | '$to'>): Slice {
  const line = $from.sameParent($to) && hasRole($to.parent, 'line') ? onlyLine(slice) : null;
  // Words before others: a paragraph becomes no heading, item or code like that from which they come. Words out of a
  // heading or code bring that along only on an empty line of its own: it would take the place of a list or box.
  const isLineOfOwn = $to.depth === 1 && $to.parent.type.name === 'p' && !$to.parent.childCount;
  if (line && (!isAtEnd($to) || (line.type.name !== 'p' && !isLineOfOwn)))
    return new Slice(line.content, 0, 0);
  const around = findAnyCell($from);
  const isForText = !!around && (isInTable($from) || typeInfoOf(around.node).type === 'text');
  const cell = isForText ? onlyCell(slice) : null;
  if (cell) return Slice.maxOpen(cell.content);
  if (hasRole($from.parent, 'code')) return slice;
  const { openStart, openEnd } = slice;
  const content = openStart ? withHeadingAsItem(slice.content, $from.node(-1)) : slice.content;
  // Where more comes with it, a quote or code stays apart from the caret's line; a table always does.
  const staysWhole = (node: Node | null) =>
    (!around && hasRole(node, 'table')) || (content.childCount > 1 && hasRole(node, 'box', 'code'));
  return new Slice(
    openEnd === 1 && !isAtEnd($to) ? withHeadingEnd(content, $to.parent) : content,
    staysWhole(content.firstChild) ? 0 : openStart,
    staysWhole(content.lastChild) ? 0 : openEnd,
  );
}
