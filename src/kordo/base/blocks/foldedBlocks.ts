import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { storeSelectors } from '../store/storeSelectors';
import { SetAttrsStep } from '../views/SetAttrsStep';

/** The `opened` of a heading or code block; anything but 0 counts as open. */
export const FoldState = { Close: 0, Open: 1 } as const;

export const isFolded = (node: Node): boolean => node.attrs.opened === FoldState.Close;

const folds = (node: Node) => 'opened' in node.attrs;

/** Ids of the folded headings and code blocks, in document order. */
export function foldedBlockIds({ doc }: { doc: Node }): string[] {
  return doc.children.filter(node => isFolded(node) && node.attrs.blockId).map(({ attrs }) => attrs.blockId);
}

/** Folds, or opens, the blocks with these ids. */
export function applyFoldedBlocks(
  tr: Transaction,
  ids: readonly string[] | null | undefined = storeSelectors.getFoldedBlocks(),
  opened: number = FoldState.Close,
): Transaction {
  if (!Array.isArray(ids) || !ids.length) return tr;
  tr.doc.forEach((node, pos) => {
    if (folds(node) && ids.includes(node.attrs.blockId) && node.attrs.opened !== opened) {
      tr.step(new SetAttrsStep(pos, { ...node.attrs, opened }));
    }
  });
  return tr;
}

/** A freshly built document with those blocks closed that the host remembers as folded. */
export function closeFoldedBlocks(doc: Node, ids = storeSelectors.getFoldedBlocks()): Node {
  if (!Array.isArray(ids) || !ids.length) return doc;
  const children = doc.children.map(node =>
    folds(node) && ids.includes(node.attrs.blockId)
      ? node.type.create({ ...node.attrs, opened: FoldState.Close }, node.content, node.marks)
      : node,
  );
  return doc.type.create(doc.attrs, children);
}
