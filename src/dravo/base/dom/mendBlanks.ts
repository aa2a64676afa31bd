import { isBlockNode, isBr, isTextNode, matches } from './nodeKinds';
import { getNodeLeaves } from './walkNodes';

/** The nearest thing beside the mark in its line. */
function neighbour(mark: Node, step: 'previousSibling' | 'nextSibling'): Node | null {
  for (let at: Node | null = mark; at && !isBlockNode(at); at = at.parentNode)
    for (let next = at[step]; next; next = next[step]) {
      if (isBlockNode(next)) return null;
      const leaves = next.firstChild ? getNodeLeaves(next) : [next];
      const shown = leaves.filter(leaf => (isTextNode(leaf) ? leaf.data : matches(leaf, 'img, br, embed')));
      const found = step === 'nextSibling' ? shown[0] : shown.at(-1);
      if (found) return isBr(found) ? null : found;
    }
  return null;
}

/** A blank shows only between two other things: elsewhere it has to be a no-break space, and only there. */
export function mendBlanks(seam: Node): void {
  const [before, after] = [neighbour(seam, 'previousSibling'), neighbour(seam, 'nextSibling')];
  const left = isTextNode(before) ? before.data : before && '\ufffc';
  const right = isTextNode(after) ? after.data : after && '\ufffc';
  const isApart = Boolean(left && right) && !(left!.endsWith(' ') && right!.startsWith(' '));
  if (isTextNode(before) && !after && before.data.endsWith(' '))
    before.replaceData(before.length - 1, 1, '\u00a0');
  else if (isTextNode(before) && /\S\u00a0$/.test(before.data) && /^\S/.test(right ?? ''))
    before.replaceData(before.length - 1, 1, ' ');
  if (isTextNode(after) && !isApart && after.data.startsWith(' ')) after.replaceData(0, 1, '\u00a0');
  else if (isTextNode(after) && /^\u00a0\S/.test(after.data) && /\S$/.test(left ?? ''))
    after.replaceData(0, 1, ' ');
}
