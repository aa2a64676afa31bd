import { removeWithWrappers } from '../../base/dom/changeNodes';
import { replaceLetters } from '../../base/dom/changeText';
import { isEmptyContent } from '../../base/dom/emptiness';
import { isTextNode } from '../../base/dom/nodeKinds';
import { blockAncestor, closest, nextNode } from '../../base/dom/walkNodes';
import type { MatchLocation } from './findInElement';

/** The letters of a hit that one text holds. */
interface Piece {
  text: Text;
  from: number;
  count: number;
}

function piecesOf({ startNode, startOffset, endNode, endOffset }: MatchLocation): Piece[] {
  const pieces: Piece[] = [];
  for (let at: Node | null = startNode; at; at = at === endNode ? null : nextNode(at)) {
    if (!isTextNode(at)) continue;
    const from = at === startNode ? startOffset : 0;
    pieces.push({ text: at, from, count: (at === endNode ? endOffset : at.length) - from });
  }
  return pieces;
}

/** The first, unless a comment is on a further part alone: it would go with those words. */
function placeOfNew(pieces: Piece[]): Piece | undefined {
  const [first] = pieces;
  if (closest(first?.text, 'vq-comment')) return first;
  const isInEmptied = ({ text }: Piece) => {
    const marker = closest(text, 'vq-comment');
    const inside = pieces.filter(piece => marker?.contains(piece.text));
    return marker?.textContent?.length === inside.reduce((sum, { count }) => sum + count, 0);
  };
  return pieces.find(isInEmptied) ?? first;
}

/** The line of a text without letters stays open. */
function removeEmptied(text: Text): void {
  const line = blockAncestor(text);
  removeWithWrappers(text);
  if (line && isEmptyContent(line) && !line.querySelector('br')) line.append(document.createElement('br'));
}

/** Puts the text in the place of each hit; it takes the looks of the hit's first letter. */
export function replaceHits(hits: MatchLocation[], replacement: string): void {
  const changed = new Set<Text>();
  // From the last on: the places of those before stay right.
  for (const hit of [...hits].reverse()) {
    const pieces = piecesOf(hit);
    const place = placeOfNew(pieces);
    for (const piece of pieces) {
      const { text, from, count } = piece;
      replaceLetters(text, from, count, piece === place ? replacement : '');
      changed.add(text);
    }
  }
  for (const text of changed) if (!text.length) removeEmptied(text);
}
