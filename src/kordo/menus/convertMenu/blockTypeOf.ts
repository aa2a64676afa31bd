import type { Node } from 'prosemirror-model';
import { markerKind } from '../../base/schema/markerGroupFinder';

/** A block's type as the menus and the host name it: headings by level, book passages by kind. */
export function blockTypeOf(node: Node): string {
  if (node.type.name === 'h') return `h${node.attrs.level}`;
  return markerKind(node) ?? node.type.name;
}
