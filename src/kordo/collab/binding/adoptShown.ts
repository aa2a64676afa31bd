import { Fragment, type Node } from 'prosemirror-model';
import { XmlText } from 'yjs';
import { getVQML } from '../../base/vqml/vqmlWriter';
import type { Mapping, SharedChild, SharedParent } from './sharedTypes';

/**
 * Takes over what plugins made of a shown document, such as the threads of a block or the width of a cell, so
 * that it isn't taken for this user's change. What has other content than the shared element is written with
 * the next change. Answers whether the node stands for the element now. In another `isCopy` of the note, cells have
 * other names.
 */
export function adoptShown(type: SharedParent, node: Node, mapping: Mapping, isCopy = false): boolean {
  const known = mapping.nodeOf(type);
  if (known === node) return true;
  if (known?.type !== node.type || known.nodeSize !== node.nodeSize) return false;
  // While changes that crossed are put right, the shared row may have its cells in another order already.
  const isCell = node.type.spec.tableRole === 'cell';
  if (isCell && !isCopy && known.attrs.blockId !== node.attrs.blockId) return false;
  const children = node.isLeaf ? [] : mapping.shownChildren(type);
  let isSame = node.inlineContent
    ? known.textContent === node.textContent
    : known.childCount === node.childCount;
  if (!isSame) return false;
  if (node.inlineContent) {
    let offset = 0;
    for (const child of children) {
      const length = child instanceof XmlText ? child.length : 1;
      const nodes = length ? node.content.cut(offset, offset + length).content : [];
      if (child instanceof XmlText) mapping.set(child, nodes);
      else isSame = adoptShown(child, nodes[0], mapping, isCopy) && isSame;
      offset += length;
    }
  } else
    node.forEach((inner, _offset, i) => {
      if (i < children.length)
        isSame = adoptShown(children[i] as SharedParent, inner, mapping, isCopy) && isSame;
      else if (mapping.fillers.has(known.child(i))) mapping.fillers.add(inner);
    });
  if (isSame) mapping.set(type, node);
  return isSame;
}

const stored = (block: Node) => getVQML(Fragment.from(block), block.type.schema);

/**
 * Blocks that are stored alike stand for each other, from both ends of the note, and so do the parts of those between
 * them: a short item of a list that has changed is still that one. `blocks` are what the shared ones hold.
 */
export function adoptEnds(parent: SharedParent, blocks: readonly Node[], note: Node, mapping: Mapping): void {
  const children = mapping.shownChildren(parent);
  const adopt = (old: number, now: number) =>
    (blocks[old] === note.child(now) || stored(blocks[old]) === stored(note.child(now))) &&
    adoptShown(children[old] as SharedParent, note.child(now), mapping, true);
  const most = Math.min(blocks.length, note.childCount);
  let [left, right] = [0, 0];
  while (left < most && adopt(left, left)) left++;
  while (left + right < most && adopt(blocks.length - 1 - right, note.childCount - 1 - right)) right++;
  if (blocks.length !== note.childCount) return;
  for (let i = left; i < most - right; i++) {
    const [old, now] = [blocks[i], note.child(i)];
    if (old.type === now.type && !now.inlineContent && !now.isLeaf && children[i])
      adoptEnds(children[i] as SharedParent, old.children, now, mapping);
  }
}

/** So do those between them. In a long note, lines would else be taken for their neighbours. */
export function adoptAlike(
  parent: SharedParent,
  blocks: readonly Node[],
  note: Node,
  mapping: Mapping,
): void {
  adoptEnds(parent, blocks, note, mapping);
  const adopted = new Set<unknown>(note.children);
  const free = new Map<string, SharedChild[]>();
  for (const [i, child] of mapping.shownChildren(parent).entries()) {
    if (adopted.has(mapping.get(child))) continue;
    const form = stored(blocks[i]);
    if (!free.get(form)?.push(child)) free.set(form, [child]);
  }
  for (const block of note.children) {
    const child = mapping.elementOf(block) ? undefined : free.get(stored(block))?.shift();
    if (child) adoptShown(child as SharedParent, block, mapping, true);
  }
}
