/*
 * Turns one text block into `p` nodes. Code gives one for each line, so "a\n\nb" makes three;
 * other blocks keep only attributes that `p` declares too.
 */
import type { Node, Schema } from 'prosemirror-model';

/** The lines of any block of text. */
export function asParagraphs(block: Node, { nodes: { p } }: Schema): Node[] {
  if (block.type === p) return [block];
  if (block.type.name === 'codeblock')
    return block.textContent.split('\n').map(line => p.create(null, line ? p.schema.text(line) : null));
  const shared = Object.entries(block.attrs).filter(([name]) => p.spec.attrs && name in p.spec.attrs);
  return [p.create(Object.fromEntries(shared), block.content)];
}
