import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { nameOf } from '../../base/tree/nameOf';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { asParagraphs } from '../../outline/tree/nodeText';

/** A node's text, or a remark: that has no name. */
export type NodeText = Pick<MindMapNode, 'name' | 'html'>;

export interface Letter {
  /** One character; "\n" begins a line, and "\r" is a break within one. */
  char: string;
  /** The elements around it: its line with those around that, and its formats. */
  lines: Element[];
  formats: Element[];
  look: string;
  text: SpeltText;
  at: number;
}

export interface SpeltText {
  id: string;
  source: NodeText;
  /** The first one is empty: the place before the text. */
  letters: Letter[];
}

const lineTags = 'p, h1, h2, h3, li';
const isLine = (element: Element) => element.matches(`ul, ol, blockquote, ${lineTags}`);
/** A quote holds lines, or is one. */
const beginsLine = (element: Element) =>
  element.matches(lineTags) || (element.matches('blockquote') && !element.querySelector(lineTags));
const withoutBlanks = (text: string | null) => text?.replace(/\s/g, '');

export function readLetters(id: string, source: NodeText): SpeltText {
  const { name, html = '' } = source;
  let markup = parseInert(html);
  // A name and its markup may be of different ages.
  if (name !== undefined && (!html || withoutBlanks(markup.textContent) !== withoutBlanks(name)))
    markup = parseInert(asParagraphs(name));
  const text: SpeltText = { id, source, letters: [] };
  const add = (part: Node, chars: Iterable<string>) => {
    const around: Element[] = [];
    for (let at: Node = part; at !== markup; at = at.parentNode!)
      if (at instanceof Element) around.unshift(at);
    const look = around.map(element => (element.cloneNode() as Element).outerHTML).join('');
    const [lines, formats] = [around.filter(isLine), around.filter(element => !isLine(element))];
    for (const char of chars)
      text.letters.push({ char, lines, formats, look, text, at: text.letters.length });
  };
  add(markup, ['']);
  const parts = inertDocument.createTreeWalker(markup, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  // A remark that joins another one begins with a line of its own.
  let isFirst = name !== undefined;
  while (parts.nextNode()) {
    const part = parts.currentNode;
    if (!(part instanceof Element)) add(part, part.nodeValue!.replace(/[^\S\u00a0]/g, ' '));
    else if (part.matches('br')) {
      // An empty line holds one that breaks nothing.
      if (part.parentNode!.textContent) add(part.parentNode!, '\r');
    } else if (beginsLine(part)) {
      if (!isFirst) add(part, '\n');
      isFirst = false;
    }
  }
  return text;
}

/** The last element within another if it is such a one, or a new one. */
function within(parent: Element, element: Element, isNew = false): Element {
  const [last, copy] = [parent.lastChild?.cloneNode(), element.cloneNode() as Element];
  return !isNew && last?.isEqualNode(copy) ? parent.lastElementChild! : parent.appendChild(copy);
}

/** The text that letters of several others make, each with its formats. */
export function textOf(letters: Letter[]): NodeText {
  const markup = inertDocument.createElement('div');
  let line: Element | undefined;
  for (const { char, lines, formats } of letters) {
    if (!line || char === '\n')
      line = lines.reduce((parent, each) => within(parent, each, each === lines.at(-1)), markup as Element);
    if (char === '\n') continue;
    const parent = formats.reduce((around, each) => within(around, each), line);
    parent.append(char === '\r' ? inertDocument.createElement('br') : char);
  }
  return { name: nameOf(letters.map(({ char }) => char).join('')), html: markup.innerHTML };
}
