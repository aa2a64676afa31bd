import { flattenElement, wrap } from '../../base/dom/changeNodes';
import { createElement } from '../../base/dom/createElement';
import { isInlineStyleNode, isTextNode, isVqnote, matches } from '../../base/dom/nodeKinds';
import { blockAncestor, closest, getNodeLeaves, index } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { nodesIn } from '../../base/range/nodesIn';
import { alignments, isAlignment } from './alignments';
import { canBeMarked, cutOutTexts, markableTexts } from './markTexts';

/** From so many texts on, the browser's commands are too slow: they lay the note out anew for each one. */
const many = 100;

/** A format that text has or hasn't. */
interface Toggle {
  /** The first is the one that is written. */
  tags: string[];
  property: string;
  /** The values of the property that give the format. */
  on: RegExp;
  /** Of an inherited property: the value that takes it away again. */
  off?: string;
  excludes?: string;
}

const toggles: Record<string, Toggle> = {
  bold: { tags: ['b', 'strong'], property: 'font-weight', on: /bold|[6-9]00/, off: 'normal' },
  italic: { tags: ['i', 'em'], property: 'font-style', on: /italic|oblique/, off: 'normal' },
  underline: { tags: ['u', 'ins'], property: 'text-decoration-line', on: /underline/ },
  strikethrough: { tags: ['strike', 's', 'del'], property: 'text-decoration-line', on: /line-through/ },
  subscript: { tags: ['sub'], property: 'vertical-align', on: /sub/, excludes: 'superscript' },
  superscript: { tags: ['sup'], property: 'vertical-align', on: /super/, excludes: 'subscript' },
};

/** The formats that have a value: how a `font` element says it, and how a style does. */
const settings: Record<string, [attribute: string, property: string]> = {
  fontname: ['face', 'font-family'],
  fontSize: ['size', 'font-size'],
  foreColor: ['color', 'color'],
};

/** What takes the looks of the text around it. */
const isLeaf = (node: Node) =>
  isTextNode(node)
    ? node.length > 0 && canBeMarked(node)
    : matches(node, 'br, img') && !node.matches('.tasklist') && !closest(node, '[contenteditable="false"]');

/** Neighbours share a wrapper. */
function wrapAll(leaves: Node[], tag: string, attributes: Record<string, string> = {}): void {
  let wrapper: HTMLElement | undefined;
  for (const leaf of leaves)
    if (wrapper && leaf.previousSibling === wrapper) wrapper.append(leaf);
    else wrapper = wrap(leaf, createElement(tag as 'span', attributes));
}

function tidy(element: HTMLElement): void {
  if (!element.getAttribute('style')) element.removeAttribute('style');
  if (element.matches('span, font') && !element.hasAttributes()) flattenElement(element);
}

/** The elements around the leaf that give it the format. */
function carriersOf(leaf: Node, { tags, property, on }: Toggle): HTMLElement[] {
  const found: HTMLElement[] = [];
  for (let at = leaf.parentElement; at && !isVqnote(at); at = (at as HTMLElement).parentElement)
    if (tags.includes(at.localName) || on.test(at.style.getPropertyValue(property))) found.push(at);
  return found;
}

const shows = (leaf: Node, toggle: Toggle) =>
  toggle.off
    ? toggle.on.test(getComputedStyle(leaf.parentElement!).getPropertyValue(toggle.property))
    : carriersOf(leaf, toggle).length > 0;

function switchOff(leaves: Node[], toggle: Toggle): void {
  const { tags, property, on, off } = toggle;
  const selected = new Set(leaves);
  const carriers = [...new Set(leaves.flatMap(leaf => carriersOf(leaf, toggle)))];
  const others = [...new Set(carriers.flatMap(carrier => getNodeLeaves(carrier)))].filter(
    leaf => !selected.has(leaf) && isLeaf(leaf) && shows(leaf, toggle),
  );
  for (const carrier of carriers) {
    const { style, localName, attributes } = carrier;
    const rest = off ? '' : style.getPropertyValue(property).replace(on, '').trim();
    if (property === 'text-decoration-line') style.removeProperty('text-decoration');
    style.setProperty(property === 'text-decoration-line' ? 'text-decoration' : property, rest);
    if (!tags.includes(localName)) tidy(carrier);
    else {
      const span = createElement('span', {}, ...carrier.childNodes);
      for (const { name, value } of attributes) span.setAttribute(name, value);
      carrier.replaceWith(span);
      tidy(span);
    }
  }
  wrapAll(others, tags[0]);
  // A heading is bold by itself.
  const stubborn = leaves.filter(leaf => shows(leaf, toggle));
  wrapAll(stubborn, 'span', { style: `${property}: ${off};` });
}

function switchOn(leaves: Node[], toggle: Toggle): void {
  if (toggle.excludes) switchOff(leaves, toggles[toggle.excludes]);
  const lacking = leaves.filter(leaf => !shows(leaf, toggle));
  wrapAll(lacking, toggle.tags[0]);
}

function setValue(leaves: Node[], [attribute, property]: [string, string], value: string): void {
  const selected = new Set(leaves);
  const around = new Set<HTMLElement>();
  for (const leaf of leaves)
    for (let at = leaf.parentElement; isInlineStyleNode(at); at = at.parentElement) around.add(at);
  // Else each choice would add an element around the same text.
  for (const element of around) {
    if (!getNodeLeaves(element).every(leaf => selected.has(leaf))) continue;
    element.removeAttribute(attribute);
    element.style.removeProperty(property);
    element.style.removeProperty(`--light-${property}`);
    tidy(element);
  }
  wrapAll(leaves, 'font', { [attribute]: value });
}

/** False: some text stands in no paragraph, and the browser has to make one. */
function align(leaves: Node[], alignment: string): boolean {
  const lines = [...new Set(leaves.map(leaf => blockAncestor(leaf)!))];
  if (lines.some(isVqnote)) return false;
  const others = lines.filter(line => {
    const { textAlign, direction } = getComputedStyle(line);
    return (textAlign === 'start' && direction === 'ltr' ? 'left' : textAlign) !== alignment;
  });
  for (const line of others) line.style.textAlign = alignment;
  return true;
}

/** The leaves of the selection, in order; its outermost texts are parted from what isn't selected of them. */
function cutOutLeaves(range: Range): Node[] {
  const [first] = markableTexts(range);
  const nodes = nodesIn(range);
  const texts = cutOutTexts(range);
  const selected = new Set<Node>(texts);
  return nodes
    .map(node => (node === first ? texts[0] : node))
    .filter(node => (isTextNode(node) ? selected.has(node) : isLeaf(node)));
}

/** Does what the browser's command of that name does, in one pass. False: it is left to the browser. */
export function formatLongSelection(editor: Editor, command: string, value = ''): boolean {
  const range = editor.getRange();
  if (!range || range.collapsed || !editor.field.contains(range.commonAncestorContainer)) return false;
  const texts = markableTexts(range);
  // In text that has both lines the browser takes one for the other, however short it is.
  const isLine = toggles[command]?.property === 'text-decoration-line';
  if (texts.length < (isLine ? 1 : many)) return false;
  if (isAlignment(command))
    return align(
      [...texts, ...nodesIn(range).filter(node => !isTextNode(node) && isLeaf(node))],
      alignments[command],
    );
  if (!toggles[command] && !value) return false;
  const isOn = document.queryCommandState(command);
  const leaves = cutOutLeaves(range);
  if (!toggles[command]) setValue(leaves, settings[command], value);
  else (isOn ? switchOff : switchOn)(leaves, toggles[command]);
  const [first, last] = [leaves[0], leaves.at(-1)!];
  const start: [Node, number] = isTextNode(first) ? [first, 0] : [first.parentNode!, index(first)];
  const end: [Node, number] = isTextNode(last) ? [last, last.length] : [last.parentNode!, index(last) + 1];
  editor.select(...start, ...end);
  return true;
}
