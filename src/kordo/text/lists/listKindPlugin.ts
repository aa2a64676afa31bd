import { isHistoryTransaction } from 'prosemirror-history';
import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, Plugin, Selection, type Transaction } from 'prosemirror-state';
import { Mapping } from 'prosemirror-transform';
import { isAtEnd } from '../../base/document/places';
import { showsShared } from '../../base/editor/sharedMetas';
import { isLi } from '../../base/lists/listItems';
import { innermostList, isList } from '../../base/lists/lists';

/** The items below the position's own, each with its list. What is left of its own is known by the next line. */
function itemsBelow($pos: ResolvedPos): Map<Node, Node> {
  const lists = new Map<Node, Node>();
  for (let depth = $pos.depth; depth > 0; depth--) {
    const list = $pos.node(depth);
    if (!isList(list)) continue;
    const line = isLi($pos.node(depth + 1)) && $pos.node(depth + 1).maybeChild($pos.index(depth + 1) + 1);
    if (line) lists.set(line, list);
    for (const item of list.children.slice($pos.index(depth) + 1)) lists.set(item, list);
  }
  return lists;
}

/** The end of what a deletion reached: of the selection, or behind a line's end where the next one begins. */
function reachOf({ selection: { $from, $to, empty } }: EditorState): ResolvedPos {
  if (!empty || !$to.parent.isTextblock || !isAtEnd($from)) return $to;
  return Selection.findFrom($to.doc.resolve($to.after()), 1, true)?.$from ?? $to;
}

function partFromOther(
  transactions: readonly Transaction[],
  before: EditorState,
  { doc, tr }: EditorState,
): Transaction | null {
  const { $from } = before.selection;
  const $to = reachOf(before);
  const [first, second] = [innermostList($from), innermostList($to)];
  if (!first || !second || first === second) return null;
  if (transactions.some(made => isHistoryTransaction(made) || showsShared(made))) return null;
  const mapping = new Mapping(transactions.flatMap(made => made.mapping.maps));
  // A command that changes the lists' kind leaves the text.
  if (!mapping.mapResult($to.pos, -1).deletedBefore) return null;
  const below = itemsBelow($to);
  const listOf = (item: Node) => below.get(item) ?? (isLi(item) ? below.get(item.firstChild!) : undefined);
  const $now = doc.resolve(mapping.map($to.pos));
  for (let depth = $now.depth; depth > 0; depth--) {
    const list = $now.node(depth);
    if (!isList(list)) continue;
    // What was nested where the selection ended comes first.
    const next = list.children.findIndex((item, i) => i > $now.index(depth) && listOf(item));
    const own = next > 0 && listOf(list.child(next));
    if (own && own.type !== list.type) tr.split(tr.mapping.map($now.posAtIndex(next, depth)), 1, [own]);
  }
  return tr.docChanged ? tr : null;
}

/**
 * Deleting from one list into another joins the two. The items behind the selection stay of their kind all the same:
 * ticks would show as bullets.
 */
export const listKindPlugin = () =>
  new Plugin({
    appendTransaction: (transactions, before, state) =>
      transactions.some(({ docChanged }) => docChanged) ? partFromOther(transactions, before, state) : null,
  });
