import type { Node, NodeType } from 'prosemirror-model';

/** What kind of thing a node is. Its spec says so, and code asks here in place of keeping names of types. */
export type NodeRole =
  | 'note'
  /** A paragraph or a heading. */
  | 'line'
  | 'list'
  | 'item'
  /** Paragraphs in a frame of their own: a quote, a callout. Its feature brings a `BoxKind`. */
  | 'box'
  | 'code'
  | 'table'
  | 'row'
  | 'cell'
  /** A resource of the note: a picture, a file, a recording. */
  | 'attachment'
  /** A picture that is only an address. */
  | 'picture'
  | 'card'
  | 'rule'
  /** Markup that the editor shows and keeps, but doesn't understand. */
  | 'foreign'
  | 'inline';

export function hasRole(of: Node | NodeType | null | undefined, ...roles: NodeRole[]): boolean {
  return !!of && roles.includes(('spec' in of ? of : of.type).spec.role);
}

/** A line, a list, or a box that reads as part of the text around it. */
export const isRunningText = (node: Node): boolean =>
  hasRole(node, 'line', 'list') || node.type.spec.runningText === true;

/** A box that stands in the text as an object of its own. */
export const isClosedBox = (node: Node): boolean => hasRole(node, 'box') && !isRunningText(node);
