import { flattenElement, wrap } from '../../base/dom/changeNodes';
import { createElement } from '../../base/dom/createElement';
import {
  isBlockNode,
  isEditorElement,
  isElementNode,
  isInlineStyleNode,
  matches,
  newerCard,
} from '../../base/dom/nodeKinds';
import { blockAncestor, closest, textsIn } from '../../base/dom/walkNodes';
import { getNodeStyle, type NodeStyle } from '../../base/styles/nodeStyle';

/** What a block, a card or a date of the newer editor is stands in its style. Of a mere paragraph that says only its margins. */
const newerElements = `[style*="--vq-"]:not([style*="--vq-paragraph"]), [style*="--vq-summary"], ${newerCard}`;

/** What says more than how text looks keeps its style, and so do the measures of tables. */
const isKept = (element: HTMLElement) =>
  element.matches(
    '.vq-crypt *, .vq-richlink *, vq-table, vq-table > *, vq-adornments *, table, colgroup, col, tr, td, th',
  ) ||
  element.matches(newerElements) ||
  element.style?.display === 'none' ||
  isEditorElement(element);
const linkAttributes = ['href', 'rev'];
const simple = ['bold', 'italic', 'underline', 'strikethrough'];

/** The simple formats that the text has from the elements around it, up to the root. */
function simpleStyle(text: Node, root: Node): string {
  const style: NodeStyle = {};
  for (let at = text.parentNode; at; at = at.parentNode) {
    const own = getNodeStyle(at);
    for (const name of simple) if (own[name] !== undefined) style[name] ??= own[name];
    if (own.subscript || own.superscript) style.position ??= own.subscript ? 'sub' : 'super';
    if (at === root) break;
  }
  const lines = [style.underline && 'underline', style.strikethrough && 'line-through'].filter(Boolean);
  return [
    style.bold && 'font-weight: bold;',
    style.italic && 'font-style: italic;',
    lines.length && `text-decoration: ${lines.join(' ')};`,
    style.position && `vertical-align: ${style.position};`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** A blank that only the browser made a no-break one, between two words of a line, is a plain one again. */
function loosenBlanks(texts: Text[]): void {
  for (const [at, text] of texts.entries()) {
    if (!text.data.includes('\u00a0')) continue;
    const inLine = (other?: Text) =>
      other && blockAncestor(other) === blockAncestor(text) ? other.data : '';
    const around = (inLine(texts[at - 1]).at(-1) ?? ' ') + text.data + (inLine(texts[at + 1])[0] ?? ' ');
    text.data = around.replace(/(\S)\u00a0(?=\S)/g, '$1 ').slice(1, -1);
  }
}

function strip(element: HTMLElement): void {
  if (isKept(element)) return;
  const isFormatting: boolean = isInlineStyleNode(element);
  if (isFormatting) flattenElement(element);
  else if (element.matches('a')) {
    for (const name of element.getAttributeNames())
      if (!linkAttributes.includes(name)) element.removeAttribute(name);
  } else if (isBlockNode(element)) {
    element.removeAttribute('style');
    element.removeAttribute('align');
  }
}

function stripAll(node: Node, isMeant: (element: HTMLElement) => boolean): Node[] {
  if (!isElementNode(node)) return [node];
  for (const element of [...node.querySelectorAll<HTMLElement>('*')].filter(isMeant).reverse())
    strip(element);
  if (!isMeant(node)) return [node];
  const result = isInlineStyleNode(node) && !isKept(node) ? [...node.childNodes] : [node];
  strip(node);
  return result;
}

/** A card becomes a link that shows its address. One that a person has written in keeps their text. */
function removeRichLinkFormat(card: HTMLElement): HTMLElement {
  const href = card.getAttribute('href');
  if (!href || (card.matches('a') && card.textContent !== card.dataset.line1)) return card;
  const link = createElement('a', { href, rev: card.getAttribute('rev') ?? '' }, href);
  card.replaceWith(link);
  return link;
}

/** Takes the looks from all that the node holds, and tells what stands in its place. */
export function removeFormatting(node: Node): Node[] {
  if (matches(node, '.vq-richlink')) return [removeRichLinkFormat(node)];
  if (isElementNode(node))
    for (const card of node.querySelectorAll<HTMLElement>('.vq-richlink')) removeRichLinkFormat(card);
  return stripAll(node, () => true);
}

const isSpanOf = (style: string, node: Node | null): node is HTMLElement =>
  matches(node, 'span') && node.getAttribute('style') === style;

/** The element around a text that is as it would be made anew. */
function simpleSpan(text: Text, style: string): HTMLElement | undefined {
  const { parentElement: span } = text;
  const isSimple =
    isSpanOf(style, span) &&
    span.attributes.length === 1 &&
    span.childNodes.length === 1 &&
    !isInlineStyleNode(span.parentNode) &&
    !isSpanOf(style, span.previousSibling);
  return isSimple ? span : undefined;
}

/** Leaves bold, italic, lines and raised or lowered text, and nothing else. Code stays as it is. */
export function simplifyFormatting(node: Node): Node[] {
  const isText = (inner: Node) => !closest(inner, '.vq-crypt, .vq-code, .vq-richlink');
  const texts = textsIn(node).filter(text => text.length && isText(text));
  const styles = texts.map(text => simpleStyle(text, node));
  // Made anew, the same would be a step to take back.
  const simple = new Set(texts.flatMap((text, at) => simpleSpan(text, styles[at]) ?? []));
  const isMeant = (inner: HTMLElement) => isText(inner) && !simple.has(inner);
  const result = stripAll(node, isMeant);
  loosenBlanks(texts);
  const spans = new Map<Node, Node>();
  for (const [at, text] of texts.entries()) {
    const style = styles[at];
    if (!style || simple.has(text.parentElement!)) continue;
    const before = text.previousSibling;
    if (isSpanOf(style, before)) before.append(text);
    else wrap(text, createElement('span', { style }));
    spans.set(text, text.parentNode!);
  }
  return result.map(each => spans.get(each) ?? each);
}
