import { isHistoryTransaction } from 'prosemirror-history';
import type { Node, ResolvedPos } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { changedRanges } from '../../base/document/selectionRanges';
import { showsShared } from '../../base/editor/sharedMetas';

/** The boxes at the start of lines that the change parted from it: what stood or now stands before them may be text. */
function boxesOfLines({ mapping, docs, doc }: Transaction): Node[] {
  const boxes: Node[] = [];
  mapping.maps.forEach((map, step) => {
    const after = docs[step + 1] ?? doc;
    map.forEach((start, end, from, to) => {
      const isParted = to > from && !after.resolve(from).sameParent(after.resolve(to));
      // Within less there is no start of a line.
      if (end - start < 2 && !isParted) return;
      const { content } = docs[step];
      docs[step].nodesBetween(start, Math.min(end + 1, content.size), (node, pos, _parent, index) => {
        if (node.type.name === 'todo' && !index && (pos > start || isParted)) boxes.push(node);
      });
    });
  });
  return boxes;
}

/** Stored, a box that begins a bulleted item makes its whole list a check list, whose items have boxes of their own. */
const beginsItem = ($box: ResolvedPos) =>
  $box.depth > 2 && $box.index(-1) === 0 && /^(?:ul|todolist)$/.test($box.node(-2).type.name);

/** A line that goes on behind the text of another, or as an item, leaves its box, which would stand amid the words. */
export function removeJoinedBoxes(
  transactions: readonly Transaction[],
  _before: EditorState,
  { doc, tr }: EditorState,
): Transaction | null {
  if (transactions.some(made => isHistoryTransaction(made) || showsShared(made))) return null;
  const boxes = new Set(transactions.flatMap(boxesOfLines));
  if (!boxes.size) return null;
  const amidWords = new Set<number>();
  transactions.forEach((made, i) => {
    const later = transactions.slice(i + 1);
    const now = (pos: number, side: number) => later.reduce((at, { mapping }) => mapping.map(at, side), pos);
    for (const { from, to } of changedRanges(made))
      doc.nodesBetween(
        now(from, -1),
        Math.min(now(to, 1) + 1, doc.content.size),
        (node, pos, _parent, index) => {
          if (boxes.has(node) && (index || beginsItem(doc.resolve(pos)))) amidWords.add(pos);
        },
      );
  });
  for (const pos of amidWords) {
    const $box = doc.resolve(pos);
    // An empty item that the task takes up has its tick.
    const isTicked = !$box.parentOffset && $box.nodeAfter?.attrs.checked;
    if (isTicked && $box.node(-2).type.name === 'todolist')
      tr.setNodeAttribute(tr.mapping.map($box.before(-1)), 'checked', true);
    tr.delete(tr.mapping.map(pos), tr.mapping.map(pos + 1));
  }
  return tr.docChanged ? tr : null;
}
