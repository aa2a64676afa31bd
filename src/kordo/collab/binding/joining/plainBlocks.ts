import { Fragment, type Node } from 'prosemirror-model';
import { getVQML } from '../../../base/vqml/vqmlWriter';
import { sharedNodeAttrs } from '../sharedAttrs';
import { sharedAttrsOf } from '../sharedMarks';

/** What each page makes up for itself, or is told by its host: two that read one note differ in these. */
export const ownAttributes = 'reference filename filesize mime type uploadstate'.split(' ');

export const namesOfBlocks = ['blockId', ...ownAttributes];

/** The blocks as every page reads them, without what is said of them. */
export function plainBlocks(blocks: readonly Node[]): Node[] {
  let count = 0;
  const plain = (node: Node): Node => {
    const marks = node.marks
      .filter(({ type }) => type.name !== 'comment')
      .map(mark => (mark.attrs.guid ? mark.type.create({ ...mark.attrs, guid: null }) : mark));
    if (node.isText) return node.mark(marks);
    const attrs = { ...node.attrs };
    for (const name of ownAttributes) if (name in attrs) attrs[name] = null;
    if ('blockId' in attrs) attrs.blockId = String(++count);
    return node.type.create(attrs, node.children.map(plain), marks);
  };
  return blocks.map(plain);
}

/** All that the shared document says of a node. */
export const sharedForm = (node: Node): unknown[] => [
  node.type.name,
  node.isText ? sharedAttrsOf(node) : sharedNodeAttrs(node),
  node.text ?? node.children.map(sharedForm),
];

/** How a block is stored: one page may have read it from older markup, which says the same. */
export const formOf = (block: Node): string =>
  getVQML(Fragment.from(plainBlocks([block])), block.type.schema);
