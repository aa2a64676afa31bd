import type { MatchLocation } from './findInElement';

/** Puts the text in the place of each hit; it takes the looks of the hit's first letter. */
export function replaceHits(hits: MatchLocation[], replacement: string): void {
  // From the last on: the places of those before stay right.
  for (const { startNode, startOffset, endNode, endOffset } of [...hits].reverse()) {
    if (startNode !== endNode) {
      const inner = document.createRange();
      inner.setStartAfter(startNode);
      inner.setEnd(endNode, 0);
      const walker = document.createTreeWalker(inner.commonAncestorContainer, NodeFilter.SHOW_TEXT);
      while (walker.nextNode()) {
        const text = walker.currentNode as Text;
        if (text !== startNode && text !== endNode && inner.intersectsNode(text)) text.data = '';
      }
      endNode.deleteData(0, endOffset);
    }
    const end = startNode === endNode ? endOffset : startNode.length;
    startNode.replaceData(startOffset, end - startOffset, replacement);
  }
}
