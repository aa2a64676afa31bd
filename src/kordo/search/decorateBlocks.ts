import type { Node } from 'prosemirror-model';
import { type Decoration, DecorationSet } from 'prosemirror-view';

/**
 * The set of decorations that stand in their order in the note. The framework would compare each of them with each
 * block, so it is shown only the blocks that have some.
 */
export function decorateBlocks(doc: Node, decorations: Decoration[]): DecorationSet {
  const decorated: [block: Node, offset: number, index: number][] = [];
  let next = 0;
  doc.forEach((block, offset, index) => {
    const end = offset + block.nodeSize;
    if (decorations[next]?.from < end) decorated.push([block, offset, index]);
    while (decorations[next]?.from < end) next++;
  });
  const forEach: Node['forEach'] = visit => {
    for (const child of decorated) visit(...child);
  };
  return DecorationSet.create({ content: doc.content, forEach } as Node, decorations);
}
