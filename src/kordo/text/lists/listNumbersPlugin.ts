import { isHistoryTransaction } from 'prosemirror-history';
import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, Plugin, type Transaction } from 'prosemirror-state';
import { Mapping } from 'prosemirror-transform';
import { changedRanges } from '../../base/document/selectionRanges';
import { showsShared } from '../../base/editor/sharedMetas';
import { isList } from '../../base/lists/lists';

const isNumbered = (node: Node | null | undefined): node is Node => isList(node, ['ol']);

/** The numbered lists that begin in what has changed, and go on behind it; and those in which that stands. */
function changedLists(
  transactions: readonly Transaction[],
  doc: Node,
): { opened: number[]; written: number[] } {
  const opened = new Set<number>();
  const written = new Set<number>();
  transactions.forEach((made, i) => {
    const later = new Mapping(transactions.slice(i + 1).flatMap(({ mapping }) => mapping.maps));
    for (const { from, to } of changedRanges(made)) {
      const [$start, $end] = [doc.resolve(later.map(from, -1)), doc.resolve(later.map(to, 1))];
      for (let { depth } = $end; depth > 0 && $end.before(depth) >= $start.pos; depth--)
        if (isNumbered($end.node(depth))) opened.add($end.before(depth));
      for (let { depth } = $start; depth > 0; depth--)
        if (isNumbered($start.node(depth))) written.add($start.before(depth));
    }
  });
  return { opened: [...opened], written: [...written] };
}

const isText = ({ type }: Node) => ['p', 'h', 'li'].includes(type.name);

/** Whether more than text stands between the two, which may be at any depth: lines, headings, items of the list around. */
function isPartedByBlock($above: ResolvedPos, $below: ResolvedPos): boolean {
  const shared = $above.sharedDepth($below.pos);
  const between = $above.node(shared).children.slice($above.index(shared) + 1, $below.index(shared));
  return !between.every(isText);
}

/** The number behind a list's last item. */
const nextNumber = ({ attrs, children }: Node): number =>
  children.reduce(
    (next, { type, attrs: { value } }) => (type.name === 'li' ? (Number(value) || next) + 1 : next),
    Number(attrs.start ?? 1),
  );

/** Items have come or gone above a picture: the list that went on with the numbers below it still does. */
function countOnBelow(tr: Transaction, pos: number, before: Node | null): void {
  const $pos = tr.doc.resolve(pos);
  let above = $pos.nodeAfter!;
  if (!isNumbered(before) || nextNumber(before) === nextNumber(above)) return;
  let known = nextNumber(before);
  let at = pos + above.nodeSize;
  let between: Node[] = [];
  for (const next of $pos.parent.children.slice($pos.index() + 1)) {
    if (isNumbered(next)) {
      const isEnded = between.length > 0 && between.every(isText);
      if (isEnded || Number(next.attrs.start) !== known) return;
      known = nextNumber(next);
      tr.setNodeAttribute(at, 'start', nextNumber(above));
      above = tr.doc.nodeAt(at)!;
      between = [];
    } else between.push(next);
    at += next.nodeSize;
  }
}

function goOnCounting(
  transactions: readonly Transaction[],
  before: EditorState,
  { doc, tr }: EditorState,
): Transaction | null {
  if (transactions.some(made => isHistoryTransaction(made) || showsShared(made))) return null;
  const { opened, written } = changedLists(transactions, doc);
  if (!opened.length && !written.length) return null;
  const steps = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps));
  const back = steps.invert();
  for (const pos of opened.sort((a, b) => a - b)) {
    // Its end is still that of the list that has been parted.
    const $end = before.doc.resolve(back.map(pos + doc.nodeAt(pos)!.nodeSize, -1));
    const parted = $end.nodeBefore;
    if (!isNumbered(parted)) continue;
    const { pos: start, deletedAfter } = steps.mapResult($end.pos - parted.nodeSize);
    const above = tr.doc.nodeAt(start);
    if (!deletedAfter && start < pos && isNumbered(above)) {
      const next = isPartedByBlock(doc.resolve(start), doc.resolve(pos)) ? nextNumber(above) : null;
      if (next !== doc.nodeAt(pos)!.attrs.start) tr.setNodeAttribute(pos, 'start', next);
    }
    countOnBelow(tr, pos, parted);
  }
  for (const pos of written) countOnBelow(tr, pos, before.doc.nodeAt(back.map(pos)));
  return tr.docChanged ? tr : null;
}

/**
 * A picture, table, card or box that is put amid a numbered list parts it: the rest goes on with its numbers. Text ends
 * a list, and what follows counts from 1.
 */
export const listNumbersPlugin = () =>
  new Plugin({
    appendTransaction: (transactions, before, state) =>
      transactions.some(({ docChanged }) => docChanged) ? goOnCounting(transactions, before, state) : null,
  });
