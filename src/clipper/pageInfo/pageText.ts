/*
 * Collects the text below a node by walking its children in depth and passing the text so far from
 * call to call. Without an engine, text counts unless it stands in scripts, styles or the
 * clipper's own panels. With one, it counts only inside the engine's allowed elements, and each
 * piece goes through a cleaning first. That cleaning can leave a mark on the element, so the
 * pieces of a title must come in document order.
 */
import { isElement, matches, nodeType, parentNode, queryFirst, textContent } from '../page/dom';
import { removePunctuation } from '../utils/escaping';
import type { SearchEngine } from './searchEngines';

export interface TextOptions {
  maxLen: number;
  removePunc: boolean;
  engine?: { name: string; rules: SearchEngine };
}

/** What result titles of well-known sites add after a divider. */
const siteTitles: [word: string, title: RegExp][] = [
  ['wikipedia', /^([\s\S]+)[-|\u2013\u2014]/],
  ['youtube', /^([\s\S]+)[-|\u2013\u2014]/],
  ['facebook', /^([\s\S]+)\|/],
  ['wiktionary', /^([\s\S]+)-\sWiktionary/],
  ['stumbleupon', /^([\s\S]+)\|\sStumbleUpon\.com/],
];

const boilerplate = [
  /\d{1,15}(?:\slikes|\s+talking\s+about\s+this)/g,
  /Definition from Wiktionary, the free dictionary\. Jump to: navigation, search/g,
];

function resultAddress(engine: string, topNode: Element): string {
  const parent = parentNode(topNode) as Element | null;
  if (engine === 'Baidu') {
    // Baidu's address is read as text from the result's .g line, looked up from the grandparent.
    const outer = parent && (parentNode(parent) as Element | null);
    const line = outer && queryFirst(outer, '.g');
    return (line && textContent(line)) ?? '';
  }
  const link = engine.startsWith('Yandex')
    ? parent && queryFirst(parent, '.b-serp-item__title-link, .serp-item__title-link')
    : topNode;
  return (link as HTMLAnchorElement | null)?.href ?? '';
}

/** A text of a result page without what the engine and the result's site put into it. */
function cleanSearchEngineText(node: Node, topNode: Element | undefined, engine?: string): string {
  const text = textContent(node) ?? '';
  if (!engine) return text;
  const address = topNode ? resultAddress(engine, topNode) : '';
  for (const [word, title] of siteTitles) {
    if (!topNode || !address.includes(word)) continue;
    // The match is greedy, so the last divider counts: 'Ebb - Flow - Wikipedia' keeps 'Ebb - Flow
    // '.
    const kept = title.exec(text)?.[1];
    if (kept !== undefined) {
      topNode.setAttribute('sawdivider', 'true');
      return kept;
    }
    // The rest of a title whose end is cut already.
    if (topNode.hasAttribute('sawdivider')) return '';
  }
  for (const phrase of boilerplate) {
    const cleaned = text.replace(phrase, ' ');
    if (cleaned !== text) return cleaned;
  }
  return text;
}

const withoutText = /^(?:script|noscript|style)$/i;
const clipperPanel = /^corvanta.+Tools$/;

/** Appends the node's text, each piece after one space, until there is more than `maxLen`. */
export function getText(
  node: Node,
  soFar: string,
  options: TextOptions,
  keepText = false,
  topNode?: Element,
): string {
  const { engine, maxLen, removePunc } = options;
  if (nodeType(node) === 3) {
    if (!keepText && engine) return soFar;
    let text = cleanSearchEngineText(node, topNode, engine?.name).trim();
    if (removePunc) text = removePunctuation(text);
    text = text.replace(/\s+/g, ' ');
    return text === '' || text === ' ' ? soFar : `${soFar} ${text}`;
  }
  // A fragment isn't an element, but its children are still walked.
  const isFragment = nodeType(node) === 11;
  if (!isFragment && (!isElement(node) || withoutText.test(node.nodeName) || clipperPanel.test(node.id))) {
    return soFar;
  }

  // Once an element is allowed, what stands below it is too, unless banned. topNode stays the
  // outermost allowed one, so the pieces of one title share its mark.
  const allowed = engine && isElement(node) && (keepText || matches(node, engine.rules.allowedElements));
  let text = soFar;
  for (const child of node.childNodes) {
    const banned = engine?.rules.bannedSubelements;
    if (banned && isElement(child) && matches(child, banned)) continue;
    text = allowed
      ? getText(child, text, options, true, topNode ?? (node as Element))
      : getText(child, text, options);
    // Checked after a whole child, so the text can end longer than maxLen; no piece is cut in two.
    if (text.length > maxLen) break;
  }
  return text;
}
