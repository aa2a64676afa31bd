/*
 * Tells whether a selection range starts in a paragraph or has one anywhere between its ends.
 */
import type { SelectionRange } from 'prosemirror-state';

export function touchesParagraph({ $from, $to }: SelectionRange): boolean {
  let found = $from.parent.type.name === 'p';
  if (!found) {
    $from.doc.nodesBetween($from.pos, $to.pos, node => {
      found ||= node.type.name === 'p';
      return !found;
    });
  }
  return found;
}
