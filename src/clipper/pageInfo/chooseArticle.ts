import type { DetectResult } from '../detect/DetectComponent';
import { articleInDialog } from '../page/articleInDialog';
import type { PageClipInterface } from '../page/clipperWindow';
import {
  appendChild,
  bodyOf,
  closest,
  computedStyleOf,
  contains,
  createElement,
  firstChild,
  insertBefore,
  isElement,
  nextSibling,
  nodeName,
  outerNode,
  parentNode,
  queryAll,
  queryFirst,
  textContent,
  topElementOf,
} from '../page/dom';
import { hasOwn } from '../page/hasOwn';
import { leadsAway, textLength } from '../page/leadsAway';
import { mailList } from '../page/mailList';
import { sumOf } from '../page/sumOf';
import { isLargePicture } from '../utils/waitingPicture';
import type { SearchEngine } from './searchEngines';
import { hostWithoutWww, specialCases, specialCasesInsertBox } from './siteTables';

export interface ArticleChoice {
  article: Element;
  /** The frame whose document is the article, on a page of frames. */
  frame?: HTMLFrameElement;
  documentIsFrameset: boolean;
}

/** Gathers the site's parts in a new box that takes the place of the last one. */
function buildBox(host: string): Element | undefined {
  const site = hasOwn(specialCasesInsertBox, host) ? specialCasesInsertBox[host] : undefined;
  const container = site && queryFirst(document, site.container);
  if (!container) return;
  const parts: Element[] = [];
  for (const part of queryAll(container, site.include)) {
    // A part inside another one comes along with it.
    if (!parts.length || !contains(parts[parts.length - 1], part)) parts.push(part);
  }
  const last = parts[parts.length - 1];
  if (!last) return;
  const parent = parentNode(last) as Node;
  let following = nextSibling(last);
  while (following && !isElement(following)) following = nextSibling(following);
  const box = createElement(document, 'div');
  for (const part of parts) appendChild(box, part);
  return insertBefore(parent, box, following);
}

/** The image that is drawn largest. */
function findImage(): HTMLImageElement | null {
  let best: HTMLImageElement | null = null;
  let largest = 0;
  for (const image of queryAll<HTMLImageElement>(document, 'img')) {
    const style = computedStyleOf(image);
    const area = Number.parseInt(style.width, 10) * Number.parseInt(style.height, 10);
    if (area > largest) {
      best = image;
      largest = area;
    }
  }
  return best;
}

function findBiggestFrame(page: Document): HTMLFrameElement | null {
  let best: HTMLFrameElement | null = null;
  let largest = 0;
  for (const frame of queryAll<HTMLFrameElement>(page, 'frame')) {
    const area = frame.offsetWidth * frame.offsetHeight;
    if (area > largest) {
      best = frame;
      largest = area;
    }
  }
  return best;
}

function getAncestors(node: Node): Node[] {
  const path: Node[] = [];
  for (let current: Node | null = node; current; current = outerNode(current)) path.push(current);
  return path.reverse();
}

/** The last node that two paths from the root have in common. */
function getDeepestCommonNode(nodeList1: readonly Node[], nodeList2: readonly Node[]): Node | null {
  let common: Node | null = null;
  for (let i = 0; i < nodeList1.length && nodeList1[i] === nodeList2[i]; i++) common = nodeList1[i];
  return common;
}

/** The deepest node that is, or holds, every node of the list. */
export function getCommonAncestor(nodes: readonly Node[]): Node | null {
  let common: Node | null = nodes[0] ?? null;
  for (const node of nodes.slice(1)) {
    common = common && getDeepestCommonNode(getAncestors(common), getAncestors(node));
  }
  return common;
}

const letters = (node: Node) => (textContent(node) ?? '').replace(/\s+/g, '').length;

const menus = () => `nav, footer, [role=navigation], [role=contentinfo], ${mailList(document)}`;
/** Mail in the browser has a folder or another mail for each, or another conversation. */
const links = 'a, [role=treeitem], [role=option], [role=row]';
const mostLinksInArticle = 4;
const leastSentence = 40;

/** Whether the box holds the menu or the foot of the whole site: those of an article name its chapters or topics. */
const holdsSite = (box: Element, article: Element, mostLinks = mostLinksInArticle) =>
  [...queryAll(box, menus())].some(
    part =>
      !contains(article, part) && !closest(part, 'article, main') && queryAll(part, links).length > mostLinks,
  );

const precedes = (one: Element, other: Element) =>
  one.compareDocumentPosition(other) === Node.DOCUMENT_POSITION_FOLLOWING;

/** Whether more than the site's menu stands between the title and the article, such as what that is about. */
function introduces(box: Element, title: Element, article: Element): boolean {
  const others = `${menus()}, script, style`;
  return [...queryAll(box, '*')].some(
    part =>
      precedes(title, part) &&
      precedes(part, article) &&
      !closest(part, others) &&
      !queryFirst(part, others) &&
      (isLargePicture(part) || letters(part) >= leastSentence),
  );
}

/** The page's first heading that is seen, and isn't the site's name. */
const findTitle = () =>
  [...queryAll<HTMLElement>(document, 'h1')].find(heading => heading.offsetHeight > 0 && !leadsAway(heading));

/**
 * The article with the page's title, and with what stands between the two, such as who wrote it and its key points.
 * Detection passes over short titles and those far above the text. A box that holds more besides isn't the article's.
 */
function withTitle(article: Element): Element {
  const body = bodyOf(document);
  const title = findTitle();
  if (!title || article === body || contains(article, title)) return article;
  const isAbove = title.compareDocumentPosition(article) === Node.DOCUMENT_POSITION_FOLLOWING;
  const both = isAbove && (getCommonAncestor([title, article]) as Element);
  if (!both || both === body) return article;
  if (holdsSite(both, article) && !introduces(both, title, article)) return article;
  return letters(both) < letters(article) * 2 ? both : article;
}

// biome-ignore lint/performance/useDomNodeTextContent: pages carry scripts and data in their body.
const shownLength = (element: Element) => (element as HTMLElement).innerText.length;

const leastMain = 100;

/** Some sites have only links in it, or a heading. */
const saysSomething = (main: Element) =>
  shownLength(main) - sumOf(Array.from(queryAll(main, 'a')), textLength) >= leastMain;

/** A list of other mails or conversations has no paragraphs, or short ones. */
const isLongerText = (article: Element, main: Element) =>
  sumOf(Array.from(queryAll(article, 'p')), textLength) > shownLength(main);

/** How much of the article stands neither in its main part nor in those of the site, such as what it asks first. */
function lengthBeside(article: Element, main: Element): number {
  const besides = `${menus()}, header, aside, [role=banner], [role=dialog]`;
  const parts = [...queryAll<HTMLElement>(article, besides)].filter(
    part => part.offsetHeight > 0 && !contains(part, main) && !contains(main, part),
  );
  const outermost = parts.filter(part => !parts.some(other => other !== part && contains(other, part)));
  return shownLength(article) - shownLength(main) - sumOf(outermost, shownLength);
}

/**
 * Detection knows no `main`: a text that stands right in it would have the site's menus and foot with it. A box without
 * those is the article's own, and what introduces the text above its `main` belongs to it.
 */
function withinMain(article: Element): Element {
  const [main, ...others] = queryAll<HTMLElement>(document, 'main, [role=main]');
  if (!main?.offsetHeight || others.some(other => !contains(main, other)) || contains(main, article))
    return article;
  // Beside a mail or a conversation stand the beginnings of all others, and are longer.
  if (!contains(article, main)) return saysSomething(main) && !isLongerText(article, main) ? main : article;
  if (article !== bodyOf(document) && !holdsSite(article, main, 0)) return article;
  const title = findTitle();
  if (title && introduces(article, title, main)) return article;
  return shownLength(main) > lengthBeside(article, main) ? main : article;
}

/** Whether the page's address asks the engine something. */
function isSearch({ searchBox }: SearchEngine): boolean {
  const field = /name=(\w+)/.exec(searchBox)?.[1];
  return new RegExp(`[?&#]${field}=`).test(location.href);
}

/** Nothing for another page at an engine's address, such as an article or a map that it shows. */
function searchResults(engine: SearchEngine): Element | undefined {
  const results = queryFirst(document, engine.content);
  if (results && (textContent(results) ?? '').trim()) return results;
  if (!results && !isSearch(engine)) return;
  // A search without results clips as nothing, not as the page around it.
  const body = bodyOf(document);
  return insertBefore(body, createElement(document, 'div'), firstChild(body));
}

function loneImage(address: string): Element | undefined {
  if (!/\.(?:jpg|jpeg|gif|png)$/.test(address)) return;
  const image = queryFirst(document, 'img');
  return image && parentNode(image) === bodyOf(document) ? image : undefined;
}

/** A drawing or a plain XML file has no body. */
export function isFrameset(page: Document): boolean {
  const body = bodyOf(page) as Element | null;
  return body !== null && nodeName(body).toLowerCase() === 'frameset';
}

/** The frame that holds the page's text, and may hold frames in its turn. */
function findTextFrame(page: Document): { frame: HTMLFrameElement; top: Element } {
  const frame = findBiggestFrame(page);
  const inner = frame?.contentDocument;
  // A clip of the menu beside it, or of nothing, would only look like one.
  if (!frame || !inner || !topElementOf(inner))
    throw new Error('The frame that holds the text can’t be read');
  return isFrameset(inner) ? findTextFrame(inner) : { frame, top: topElementOf(inner) };
}

/** Decides which element of the page is the article; the body when no rule finds a better one. */
export function chooseArticle(
  found: DetectResult | null,
  engine: SearchEngine | undefined,
  host: Pick<PageClipInterface, 'getImageSites'>,
): ArticleChoice {
  const site = location.host;
  let article: Element | null | undefined = buildBox(site);

  const imageSites: unknown = JSON.parse(host.getImageSites());
  const name = hostWithoutWww(site);
  const selectors = hasOwn(specialCases, name) ? specialCases[name] : undefined;
  if (!article && selectors) {
    for (const selector of selectors) article ??= queryFirst(document, selector);
  } else if (Array.isArray(imageSites) && imageSites.includes(site)) {
    article = findImage();
  }

  if (!article && engine) article = searchResults(engine);
  article ??= loneImage(location.href) ?? articleInDialog();

  if (!article && isFrameset(document)) {
    const { frame, top } = findTextFrame(document);
    return { article: top, frame, documentIsFrameset: true };
  }
  if (!article && found && found._elements.length > 0) {
    const common = getCommonAncestor(found._elements);
    article = (common && !isElement(common) ? outerNode(common) : common) as Element | null;
    article &&= withTitle(withinMain(article));
  }
  return { article: article ?? bodyOf(document), documentIsFrameset: false };
}
