import type { Node } from 'prosemirror-model';

/** The ids that a block of an answer has, and its lines: one keeps them as another kind of block. */
export const idsIn = ({ attrs, children }: Node): string[] => [
  ...(attrs.aiBlockId ? [attrs.aiBlockId] : []),
  ...children.flatMap(idsIn),
];
