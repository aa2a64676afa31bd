import type { Node } from 'prosemirror-model';

/** The node that starts at a position which a host or a block's toolbar gives. */
export const nodeAt = (doc: Node, pos: unknown): Node | null =>
  typeof pos === 'number' && pos >= 0 && pos < doc.content.size ? doc.resolve(pos).nodeAfter : null;
