import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { changedBlocks } from '../../base/document/changedBlocks';
import { showsShared } from '../../base/editor/sharedMetas';

/** The part of a text that another one, made of it, no longer has. */
function withoutKept(text: string, kept: string): string {
  let start = 0;
  while (start < text.length && text[start] === kept[start]) start++;
  let end = text.length;
  while (end > start && text[end - 1] === kept[kept.length - 1 - (text.length - end)]) end--;
  return text.slice(start, end);
}

/**
 * Others don't know which blocks an answer grows in. What somebody makes of one, by Enter or as another kind of
 * block, stays the assistant's, which would write it a second time otherwise.
 */
export function claimReshapedBlocks(
  transactions: readonly Transaction[],
  { doc: before }: EditorState,
  after: EditorState,
): Transaction | null {
  const isPersons = (tr: Transaction) => showsShared(tr) || tr.getMeta('addToHistory') !== false;
  if (before === after.doc || !transactions.some(isPersons)) return null;
  const { olds, news, start } = changedBlocks(before, after.doc);
  const changed = olds.filter(({ attrs }) => attrs.aiRequestId);
  if (!changed.length) return null;
  const left = new Map(news.map((node): [unknown, Node] => [node.attrs.aiBlockId, node]));
  const moved = changed
    .map(({ attrs, textContent }) => ({
      attrs,
      text: withoutKept(textContent, left.get(attrs.aiBlockId)?.textContent ?? '').trim(),
    }))
    .filter(({ text }) => text);
  const { tr } = after;
  after.doc.forEach((node, pos, i) => {
    if (node.attrs.aiRequestId !== '' || olds.includes(node) || i < start || i >= start + news.length) return;
    const text = node.textContent.trim();
    const source = text && moved.findLast(({ text: gone }) => text.includes(gone) || gone.includes(text));
    if (!source) return;
    const { aiBlockId, aiRequestId } = source.attrs;
    tr.setNodeAttribute(pos, 'aiBlockId', aiBlockId).setNodeAttribute(pos, 'aiRequestId', aiRequestId);
  });
  return tr.docChanged ? tr : null;
}
