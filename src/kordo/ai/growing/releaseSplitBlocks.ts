import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';

/** Makes a block the user's: the assistant neither rewrites nor removes it any more. */
const releaseBlock = (tr: Transaction, pos: number): Transaction =>
  tr.setNodeAttribute(pos, 'aiBlockId', '').setNodeAttribute(pos, 'aiRequestId', '');

/** A split gives both halves the ids of the assistant's block. A new line that is empty is the user's. */
export function releaseSplitBlocks(
  _transactions: readonly Transaction[],
  before: EditorState,
  after: EditorState,
): Transaction | null {
  const { doc } = after;
  if (doc.childCount <= before.doc.childCount) return null;
  let tr: Transaction | null = null;
  const firsts = new Map<string, { node: Node; pos: number }>();
  doc.forEach((node, pos) => {
    const { aiBlockId } = node.attrs;
    const first = aiBlockId && firsts.get(aiBlockId);
    // Enter at the block's start makes the new line in front of it.
    const isOriginal =
      !first || (first.node.isTextblock && !first.node.content.size && node.content.size > 0);
    if (aiBlockId && isOriginal) firsts.set(aiBlockId, { node, pos });
    if (first && (isOriginal || !node.content.size))
      tr = releaseBlock(tr ?? after.tr, isOriginal ? first.pos : pos);
  });
  return tr;
}
