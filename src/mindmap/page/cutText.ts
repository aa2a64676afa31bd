/*
 * Cuts a node's text in two after a number of letters, once in the plain name and once in its
 * markup. Both cuts count only what isn't white space, so they meet at the same letter even where
 * the two hold different blanks.
 */
import { inertDocument, parseInert } from '../../common/dom/inertDocument';
import type { MindMapNode } from '../base/tree/treeRecord';
import { markupOf } from '../outline/tree/nodeText';

type Text = Pick<MindMapNode, 'name' | 'html'>;

/** Of a node's text the first so many letters, and the rest. White space isn't counted. */
export function cutText(node: MindMapNode, letters: number): [Text, Text] {
  const { name = '' } = node;
  // With 'a b c' and 2 letters, the third match is at 4, which gives 'a b ' and 'c'. Where there
  // are no more letters, the second name is empty.
  const seam = [...name.matchAll(/\S/g)][letters]?.index ?? name.length;
  const markup = parseInert(markupOf(node, false));
  const texts = inertDocument.createTreeWalker(markup, NodeFilter.SHOW_TEXT);
  const places: [text: Node, offset: number][] = [];
  while (texts.nextNode())
    for (const { index } of texts.currentNode.nodeValue!.matchAll(/\S/g))
      places.push([texts.currentNode, index]);

  const part = (trim: (range: Range) => void) => {
    const range = inertDocument.createRange();
    range.selectNodeContents(markup);
    trim(range);
    const container = inertDocument.createElement('div');
    container.append(range.cloneContents());
    return container.innerHTML;
  };
  const [last, next] = [places[letters - 1]?.[0], places[letters]];
  // A line that begins at the seam leaves nothing before it.
  const end = last === next?.[0] ? next?.[1] : last?.nodeValue?.length;
  return [
    { name: name.slice(0, seam), html: last && part(range => range.setEnd(last, end ?? 0)) },
    { name: name.slice(seam), html: next && part(range => range.setStart(...next)) },
  ];
}
