import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, NodeSelection, Selection, type Transaction } from 'prosemirror-state';
import { ReplaceStep } from 'prosemirror-transform';
import { removeEmptiedLine } from '../document/deleteText';
import { changedRanges } from '../document/selectionRanges';
import { markerRecord } from '../schema/markerGroupFinder';
import { hasRole } from '../schema/nodeRoles';
import { placeBelow } from '../writer/placeBelow';

/** Nothing is left of a line, or of its item, that was empty or selected whole. An empty box isn't taken away. */
function replaceSelection(tr: Transaction, block: Node): void {
  const { from, $from } = tr.selection;
  const around = $from.node(-1);
  const isEmptyBox = hasRole(around, 'box') && around.content.size === 2;
  const { length } = tr.steps;
  tr.replaceSelectionWith(block, false);
  if (!isEmptyBox) removeEmptiedLine(tr, tr.mapping.slice(length).map(from, -1));
}

/**
 * Puts a block in the place of the selection, between the text around a caret or below the line that ends
 * there, unless a place is given, and answers the place behind it.
 */
export function insertBlock(tr: Transaction, state: EditorState, block: Node, place?: number): ResolvedPos {
  const below = place ?? placeBelow(state, tr, block);
  if (below === undefined) replaceSelection(tr, block);
  else tr.insert(below, block);
  let behind = tr.selection.to;
  for (const { from, to } of changedRanges(tr)) {
    tr.doc.nodesBetween(from, to, (node, pos) => {
      if (node === block) behind = pos + node.nodeSize;
      return node !== block && !node.isTextblock;
    });
  }
  return tr.doc.resolve(behind);
}

/** Put in at an empty line or at the end of one, a block has parted the list or box around: an empty line stands below. */
const isParted = ({ steps }: Transaction, { nodeAfter }: ResolvedPos, line: Node): boolean =>
  !line.childCount &&
  hasRole(nodeAfter, 'list', 'box') &&
  steps.some(step => step instanceof ReplaceStep && step.slice.openEnd > 0);

/**
 * Where one writes on below what was put in: in the text that follows, or in a line made for it. A selected block would
 * give way to the next letter, or to the next file, and the next passage of a book isn't meant, nor a table or code.
 */
export function textBelow(tr: Transaction, $below: ResolvedPos, inOwnLine = false): Selection {
  const { pos, nodeAfter } = $below;
  const next = Selection.near(tr.doc.resolve(pos), 1);
  const isText = !!nodeAfter && !(next instanceof NodeSelection) && !markerRecord(next.$from.parent);
  const needsLine = inOwnLine || hasRole(nodeAfter, 'table', 'code');
  if (isText && (!needsLine || isParted(tr, $below, next.$from.parent))) return next;
  tr.insert(pos, tr.doc.type.schema.nodes.p.create());
  return Selection.near(tr.doc.resolve(pos + 1));
}
