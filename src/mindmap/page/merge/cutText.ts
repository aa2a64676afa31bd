/*
 * Finds the letters of a node's text and cuts the text in two at one of them. Name and markup are
 * cut by the same count, in which white space is left out, so blanks that differ between them
 * don't shift the seam.
 */
import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { markupOf } from '../../outline/tree/nodeText';

export type Text = Pick<MindMapNode, 'name' | 'html'>;
/**
 * `Text` alone would mean the type above, not the DOM's text node.
 */
export type Place = [text: globalThis.Text, offset: number];

export const lettersOf = (name = ''): string => name.replace(/\s/g, '');

/** Where each letter stands. White space isn't counted. */
export function lettersIn(markup: Node): Place[] {
  const texts = inertDocument.createTreeWalker(markup, NodeFilter.SHOW_TEXT);
  const places: Place[] = [];
  while (texts.nextNode()) {
    const text = texts.currentNode as globalThis.Text;
    // Offsets count UTF-16 units, as a range does, so they can be handed to `setStart` and
    // `setEnd` unchanged.
    for (const { index } of text.data.matchAll(/\S/g)) places.push([text, index]);
  }
  return places;
}

/** Of a node's text the first so many letters, and the rest. */
export function cutText(node: MindMapNode, letters: number): [Text, Text] {
  const { name = '' } = node;
  const seam = [...name.matchAll(/\S/g)][letters]?.index ?? name.length;
  const markup = parseInert(markupOf(node, false));
  const places = lettersIn(markup);

  const part = (trim: (range: Range) => void) => {
    const range = inertDocument.createRange();
    range.selectNodeContents(markup);
    trim(range);
    const container = inertDocument.createElement('div');
    container.append(range.cloneContents());
    return container.innerHTML;
  };
  // For '<b>ab</b>cd' and 1 letter, both are in 'ab', and the parts are '<b>a</b>' and
  // '<b>b</b>cd'. With 0 letters `last` is undefined, and so is the first part's html.
  const [last, next] = [places[letters - 1]?.[0], places[letters]];
  // A line that begins at the seam leaves nothing before it.
  const end = last === next?.[0] ? next?.[1] : last?.length;
  return [
    { name: name.slice(0, seam), html: last && part(range => range.setEnd(last, end ?? 0)) },
    { name: name.slice(seam), html: next && part(range => range.setStart(...next)) },
  ];
}
