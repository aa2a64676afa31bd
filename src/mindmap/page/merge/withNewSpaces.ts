import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { selectedIn } from '../../base/richText/writingPlace';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { markupOf } from '../../outline/tree/nodeText';
import { lettersIn, lettersOf, type Place, type Text } from './cutText';

const lines = 'p, h1, h2, h3, li';

/** What stands before each letter, and behind the last: spaces, and line breaks. */
function gapsOf(node: MindMapNode): string[] {
  const markup = parseInert(markupOf(node, false));
  const texts = [...markup.querySelectorAll(lines)].filter(line => !line.querySelector(lines));
  const text = (texts.length ? texts : [markup]).map(line => line.textContent).join('\n');
  return text.replace(/[^\S\n]/g, ' ').split(/\S/);
}

/** What has come into a gap, and whether something stood before it there. */
function newIn(gap: string, before: string): { added: string; isBehind: boolean } {
  let start = 0;
  while (start < before.length && gap[start] === before[start]) start++;
  let [end, last] = [gap.length, before.length];
  while (end > start && last > start && gap[end - 1] === before[last - 1]) {
    end--;
    last--;
  }
  return { added: gap.slice(start, end), isBehind: start > 0 };
}

/** The rest of the line becomes the next one. */
function breakLine(text: globalThis.Text, offset: number): void {
  const line = text.parentElement?.closest(lines);
  if (!line) return;
  const rest = inertDocument.createRange();
  rest.selectNodeContents(line);
  rest.setStart(text, offset);
  const next = line.cloneNode() as Element;
  next.append(rest.extractContents());
  line.after(next);
}

/**
 * Another's text with the spaces and line breaks that the user has written between the same letters: the next word
 * comes behind them.
 */
export function withNewSpaces(own: MindMapNode, before: MindMapNode, their: MindMapNode): Text {
  let { name = '', html } = their;
  if (own.name === before.name && own.html === before.html) return { name, html };
  const [gaps, former] = [own, before].map(gapsOf);
  // A name and its markup may be of different ages.
  if (gaps.length !== former.length) return { name, html };
  const [letters, other] = [before, their].map(({ name }) => lettersOf(name));
  const markup = parseInert(markupOf(their, false));
  for (const [i, gap] of [...gaps.entries()].reverse()) {
    const { added, isBehind } = newIn(gap, former[i]);
    if (!added) continue;
    const selected = { anchor: i, focus: i };
    const seam = selectedIn(other, { letters, selected, marks: null }).focus;
    const placeIn = <Letter>(letters: Letter[], behind: (letter: Letter) => Letter): Letter | undefined => {
      const [last, next] = [letters[seam - 1], letters[seam]];
      return last && !(isBehind && next) ? behind(last) : next;
    };
    const place = placeIn<Place>(lettersIn(markup), ([text, at]) => [text, isBehind ? text.length : at + 1]);
    if (!place) continue;
    // The last one first: each comes to stand before those that are there.
    for (const space of [...added].reverse())
      if (space === '\n') breakLine(...place);
      else place[0].insertData(place[1], space);
    html = markup.innerHTML;
    const inName = [...name.matchAll(/\S/g)].map(({ index }) => index);
    const at = placeIn(inName, index => (isBehind ? name.length : index + 1)) ?? name.length;
    name = name.slice(0, at) + added.replaceAll('\n', ' ') + name.slice(at);
  }
  return { name, html };
}
