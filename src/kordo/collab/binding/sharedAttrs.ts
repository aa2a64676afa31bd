/*
 * Decides which of a node's attributes go into the shared document, gathers them together with the
 * formats of an inline node, and compares two such sets by value.
 */
import type { Node } from 'prosemirror-model';
import type { Attrs, KordoNodeSpec } from '../../base/schema/specTypes';
import { formatsOfElement } from './sharedMarks';

/** Whether an attribute is part of the shared document at all. */
export const isSharedAttr = ({ type }: Node, name: string): boolean =>
  name !== 'ychange' && !(type.spec as KordoNodeSpec).attrs?.[name]?.yPrivate;

/** What a node's attributes are in the shared document. */
export function sharedNodeAttrs(node: Node): Attrs {
  const result: Attrs = formatsOfElement(node);
  for (const name in node.attrs) {
    const value = node.attrs[name];
    if (value !== null && value !== undefined && isSharedAttr(node, name)) result[name] = value;
  }
  return result;
}

export function sameAttrs(a: Attrs, b: Attrs): boolean {
  // Null counts as missing here, so a set with a = 1 and b = null equals one with a = 1 alone.
  // Once the counts agree, looking up the names of one side is enough.
  const names = Object.keys(a).filter(name => a[name] !== null);
  return (
    names.length === Object.keys(b).filter(name => b[name] !== null).length &&
    names.every(
      name =>
        name === 'ychange' ||
        a[name] === b[name] ||
        (typeof a[name] === 'object' &&
          typeof b[name] === 'object' &&
          b[name] !== null &&
          sameAttrs(a[name], b[name])),
    )
  );
}
