import type { Node } from 'prosemirror-model';
import { XmlText } from 'yjs';
import type { Mapping, SharedParent } from './sharedTypes';

/**
 * Takes over what plugins made of a shown document, such as the threads of a block or the width of a cell, so
 * that it isn't taken for this user's change. What has other content than the shared element is written with
 * the next change. Answers whether the node stands for the element now.
 */
export function adoptShown(type: SharedParent, node: Node, mapping: Mapping): boolean {
  const known = mapping.nodeOf(type);
  if (known === node) return true;
  if (known?.type !== node.type || known.nodeSize !== node.nodeSize) return false;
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
      else isSame = adoptShown(child, nodes[0], mapping) && isSame;
      offset += length;
    }
  } else
    node.forEach((inner, _offset, i) => {
      if (i < children.length) isSame = adoptShown(children[i] as SharedParent, inner, mapping) && isSame;
      else if (mapping.fillers.has(known.child(i))) mapping.fillers.add(inner);
    });
  if (isSame) mapping.set(type, node);
  return isSame;
}
