import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, NodeSelection, Selection, type Transaction } from 'prosemirror-state';
import { ReplaceStep } from 'prosemirror-transform';
import { removeEmptiedLine } from '../document/deleteText';
import { changedRanges } from '../document/selectionRanges';
import { isList } from '../lists/lists';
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

/** Whether what was put in has parted the blocks around it. */
const hasParted = ({ steps }: Transaction): boolean =>
  steps.some(step => step instanceof ReplaceStep && step.slice.openEnd > 0);

/** Numbered lists that the block has parted go on with their numbers below it. */
function goOnCounting(tr: Transaction, $behind: ResolvedPos): void {
  if (!hasParted(tr)) return;
  let above = $behind.parent.maybeChild($behind.index() - 2);
  let below = $behind.nodeAfter;
  // Of another kind it was a list of its own before, of which the block has taken the first item.
  for (let { pos } = $behind; isList(above) && isList(below) && above.type === below.type; pos++) {
    const count = above.children.filter(({ type }) => type.name === 'li').length;
    if (below.type.name === 'ol') tr.setNodeAttribute(pos, 'start', Number(above.attrs.start ?? 1) + count);
    above = above.lastChild;
    below = below.firstChild;
  }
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
  goOnCounting(tr, tr.doc.resolve(behind));
  return tr.doc.resolve(behind);
}

/** Put in at an empty line or at the end of one, a block has parted the list or box around: an empty line stands below. */
const isParted = (tr: Transaction, { nodeAfter }: ResolvedPos, line: Node): boolean =>
  !line.childCount && hasRole(nodeAfter, 'list', 'box') && hasParted(tr);

/**
 * Where one writes on below what was put in: in the text that follows, or in a line made for it. A selected block would
 * give way to the next letter, or to the next file, and the next passage of a book isn't meant.
 */
export function textBelow(tr: Transaction, $below: ResolvedPos, inOwnLine = false): Selection {
  const { pos, nodeAfter } = $below;
  const next = Selection.near(tr.doc.resolve(pos), 1);
  const isText = !!nodeAfter && !(next instanceof NodeSelection) && !markerRecord(next.$from.parent);
  if (isText && (!inOwnLine || isParted(tr, $below, next.$from.parent))) return next;
  tr.insert(pos, tr.doc.type.schema.nodes.p.create());
  return Selection.near(tr.doc.resolve(pos + 1));
}
