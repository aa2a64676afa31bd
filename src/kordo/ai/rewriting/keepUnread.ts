import type { Fragment, Node } from 'prosemirror-model';
import type { Selection, Transaction } from 'prosemirror-state';
import { hasRole } from '../../base/schema/nodeRoles';

/**
 * Files, pictures, cards, dates and locked text: the assistant has read nothing of them. Of a smart table it has read some
 * words, and nothing of its columns, people, options and ticks. Some have their place in the answer already.
 */
export function unreadIn(doc: Node, { from, to }: Pick<Selection, 'from' | 'to'>, answer: Fragment): Node[] {
  const found: Node[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    const isWhole = from <= pos && pos + node.nodeSize <= to;
    const isUnread =
      isWhole && (node.isAtom ? !!node.type.spec.selectOnDelete : node.type.name === 'smarttable');
    if (isUnread) found.push(node);
    return !isUnread;
  });
  const kept = new Set<Node>();
  if (found.length)
    answer.descendants(node => {
      kept.add(node);
    });
  return found.filter(node => !kept.has(node));
}

/** Puts them behind the answer: chips into its last line, blocks below that. */
export function keepUnread(tr: Transaction, end: number, nodes: readonly Node[]): void {
  const { schema } = tr.doc.type;
  const chips = nodes.filter(({ isInline }) => isInline);
  const blocks = nodes.filter(({ isInline }) => !isInline);
  const $end = tr.doc.resolve(end);
  const isInLine = hasRole($end.parent, 'line');
  if (chips.length && !isInLine) blocks.unshift(schema.nodes.p.create(null, chips));
  let { depth } = $end;
  while (depth && !hasRole($end.node(depth), 'cell')) depth--;
  if (blocks.length) tr.insert($end.depth > depth ? $end.after(depth + 1) : end, blocks);
  if (chips.length && isInLine) tr.insert(end, $end.parentOffset ? [schema.text(' '), ...chips] : chips);
}
