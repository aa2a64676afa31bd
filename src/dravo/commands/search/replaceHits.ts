import { removeWithWrappers } from '../../base/dom/changeNodes';
import { replaceLetters } from '../../base/dom/changeText';
import { isEmptyContent } from '../../base/dom/emptiness';
import { isTextNode } from '../../base/dom/nodeKinds';
import { blockAncestor, nextNode } from '../../base/dom/walkNodes';
import type { MatchLocation } from './findInElement';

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
  for (const { startNode, startOffset, endNode, endOffset } of [...hits].reverse())
    for (let at: Node | null = startNode; at; at = at === endNode ? null : nextNode(at)) {
      if (!isTextNode(at)) continue;
      const from = at === startNode ? startOffset : 0;
      const count = (at === endNode ? endOffset : at.length) - from;
      replaceLetters(at, from, count, at === startNode ? replacement : '');
      changed.add(at);
    }
  for (const text of changed) if (!text.length) removeEmptied(text);
}
