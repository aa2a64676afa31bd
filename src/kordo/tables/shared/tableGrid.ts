import type { Node } from 'prosemirror-model';

const gridAttributes = ['colspan', 'rowspan', 'colwidth'];

const hasSameSpans = (a: Node, b: Node) =>
  a.type === b.type && (a.attrs === b.attrs || gridAttributes.every(name => a.attrs[name] === b.attrs[name]));

/**
 * Whether two states of a table differ only in what its cells hold, so that all that is known of its rows and
 * columns still holds. Rows that are the same are passed over: typing costs the row that it happens in.
 */
export function hasSameGrid(a: Node, b: Node): boolean {
  if (a === b) return true;
  if (a.type !== b.type || a.childCount !== b.childCount) return false;
  for (let row = 0; row < a.childCount; row++) {
    const [was, is] = [a.child(row), b.child(row)];
    if (was === is) continue;
    if (was.childCount !== is.childCount) return false;
    for (let cell = 0; cell < was.childCount; cell++)
      if (!hasSameSpans(was.child(cell), is.child(cell))) return false;
  }
  return true;
}
