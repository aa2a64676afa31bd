/*
 * Turns a caller's request into a detection component and, once its start method is called, finds
 * the article on the page and reports it. initDetect checks the request, then puts state and
 * methods on that same object, so the closures share its language, direction and title fields.
 * start samples the language first, because the scoring reads it, then runs findInPage, settles a
 * title and hands markup, title and page elements to callbacks.finished. A title is looked for in
 * the target, then in the markup above it, then in the document's title.
 */
import {
  bodyOf,
  computedStyleOf,
  getAttribute,
  innerHTML,
  nodeName,
  parentNode,
  previousSibling,
  queryAll,
  queryFirst,
  titleOf,
  topElementOf,
} from '../page/dom';
import { buildMarkup } from './buildMarkup';
import type { DetectComponent, DetectRequest } from './DetectComponent';
import { debugTools } from './debugTools';
import { type Exploration, explore } from './explore';
import { findInPage, type PageSearch } from './findInPage';
import { isNodeHidden } from './isNodeHidden';
import {
  escapeHtml,
  escapeText,
  firstFragment,
  levenshteinDistance,
  stripTags,
  textLength,
  textStart,
  wordCount,
} from './measures';
import { parseOptions } from './parseOptions';
import {
  adjust,
  detailsFirst,
  detailsSecond,
  pointsFirst,
  pointsSecond,
  pointsThird,
  rankFirst,
  rankSecond,
} from './score';
import {
  balanceDivsAtStart,
  countOccurrences,
  hasIsolatedTitle,
  isolatedTitle,
  isolateTitle,
  titleEnd,
  titleStart,
} from './title';

const line = 65;

function readsRightToLeft(element: Element | null): boolean {
  if (!element) return false;
  return (
    getAttribute(element, 'dir') === 'rtl' ||
    computedStyleOf(element).direction === 'rtl' ||
    ['he', 'he-il', 'ar', 'ur'].includes(getAttribute(element, 'lang') ?? '')
  );
}

/** Marks that only texts without blanks between their words use. */
const ideographicMarks = /[\u3000\u3001\u3002\u301c]/;
const sampledGroups = ['p', 'span', 'div:not([id^="corvanta_luzenta__"])', 'body'];
/**
 * Leaves U+3000 alone, which isWhiteSpace would count as blank: textStart would then turn it into
 * a plain space and ideographicMarks could not find it.
 */
const plainBlank = (code: number) => code === 32 || code === 9 || code === 10 || code === 13;

/**
 * Tests one sample made of the title and the text of randomly drawn elements. A single mark is
 * enough for 'cjk'; without one the language stays as it was.
 */
function detectLanguage(component: DetectComponent): void {
  let sample = titleOf(component.document);
  const texts = new Map<Element, string>();
  for (const group of sampledGroups) {
    // The limit is checked between groups, not inside one: a 40-character title and five
    // paragraphs of 150 give 40 + 5 * 151 = 795, so the later groups are skipped.
    if (sample.length > 500) continue;
    const elements = queryAll(component.document, group);
    // An empty group runs no round, so rand is not asked for a position in an empty list. Draws
    // may repeat, and a repeated element adds its text again from the map.
    for (let i = 0; i < Math.min(5, elements.length); i++) {
      const element = elements[component.rand(0, elements.length - 1)];
      const text = texts.get(element) ?? textStart(innerHTML(element), 150, plainBlank);
      texts.set(element, text);
      sample += ` ${text}`;
    }
  }
  if (ideographicMarks.test(sample)) component.language = 'cjk';
}

/** Collects what stands before the target until a title turns up or there is too much text. */
function markupAboveTarget(component: DetectComponent, search: PageSearch, documentTitle: string) {
  const target = search._targetCandidate.__node;
  const first = search._firstCandidate.__node;
  const nodes: Node[] = [];
  let html = '';
  let current: Node = target;
  // Walks backwards through the page: to the previous sibling, or up to the parent when there is
  // none. A parent is climbed through but not built, since it contains what was already passed.
  // Body or the first candidate ends the walk, but a target that is itself the first candidate can
  // be left.
  while (nodeName(current).toLowerCase() !== 'body' && (target === first || current !== first)) {
    const previous = previousSibling(current);
    if (!previous) {
      const parent = parentNode(current);
      if (!parent) break;
      current = parent;
      continue;
    }
    current = previous;
    component.debugOutline(current, 'target', 'add-above');
    const piece = buildMarkup(component, current, 'above-the-target', search.records);
    nodes.push(current);
    if (piece) {
      html = isolateTitle(component, piece + html, documentTitle);
      // Stops at a title or beyond 65 * 9 = 585 characters, white space not counted.
      if (hasIsolatedTitle(html) || textLength(stripTags(html)) > line * 9) break;
    }
  }
  const fewLinks = html.split('<a ').length <= 2;
  // Markup under 65 * 3 = 195 characters with at most one link is kept even without a title. When
  // the target is the first candidate, only a title justifies keeping what stands above.
  const short = target !== first && fewLinks && textLength(stripTags(html)) < line * 3;
  // The walk gathered the nodes from the target backwards; reversing puts them in document order.
  return hasIsolatedTitle(html) || short ? { html, nodes: nodes.reverse() } : undefined;
}

/** The longest part of the document's title, unless that is a single word. */
export function titleFromDocument(title: string): string {
  // 'Sea and sky | News' gives 'Sea and sky', while 'Harbour | News' comes back whole, since its
  // longest part has no white space. These separators need a space on both sides, so 'well-known'
  // is not split, and ': ' is tried only if none of them occurs.
  let parts = title.split(/ (?:--|-|>>|<<|\||\/) /);
  if (parts.length === 1) parts = title.split(': ');
  let [longest] = parts;
  for (const part of parts) if (part.length > longest.length) longest = part;
  return /\s/.test(longest) ? longest : title;
}

function start(component: DetectComponent): void {
  component.detectLanguage();
  const search = findInPage(component, component.window);
  const target = search._targetCandidate.__node;
  if (getAttribute(target, 'dir') === 'rtl' || computedStyleOf(target).direction === 'rtl')
    component.makeRTL();

  const documentTitle = titleOf(component.document);
  const fragment = firstFragment(search._html);
  let html = isolateTitle(component, search._html, documentTitle);
  let above: Node[] = [];
  component.articleTitle = isolatedTitle(html);
  component.debugRemember('TitleSource', 'target');

  if (!component.articleTitle) {
    const found = markupAboveTarget(component, search, documentTitle);
    // Short markup may come back without a title; it is put in front all the same, and the
    // document's title is tried next.
    if (found) {
      html = found.html + html;
      above = found.nodes;
    }
    component.articleTitle = isolatedTitle(html);
    component.debugRemember('TitleSource', 'above_HTML');
  }
  if (!component.articleTitle && documentTitle) {
    // The title becomes markup here, so '&', '<' and '>' have to be escaped; the markers around it
    // let isolatedTitle read it back.
    const title = escapeText(titleFromDocument(documentTitle));
    html = titleStart + title + titleEnd + html;
    component.articleTitle = isolatedTitle(html);
    component.debugRemember('TitleSource', 'document_title');
  }
  component.debugRemember('theTarget', target);
  component.debugRemember('firstCandidate', search._firstCandidate.__node);

  // The first fragment was taken before a title or other markup went in front, the second comes
  // from the finished markup, so the two can differ.
  component.nextPage__firstFragment__firstPage = fragment;
  component.nextPage__firstFragment__lastPage = firstFragment(html);
  component.nextPage__firstLinks = search._links;
  component.callbacks.finished({
    _html: html,
    _title: component.articleTitle,
    _language: component.language,
    _rtl: component.rtl,
    _rtl_maybe: component.maybeRTL,
    _elements: [...above, target],
  });
}

/** Completes the caller's object to the detection component, or says false when it lacks something. */
export function initDetect(request?: DetectRequest): DetectComponent | false {
  if (!request) return false;
  const { callbacks, window, queryLib } = request as Partial<DetectRequest>;
  const pageDocument = window?.document;
  const missing = [
    !callbacks,
    !callbacks?.finished,
    !window,
    !pageDocument,
    !(pageDocument && bodyOf(pageDocument)),
    !queryLib,
  ];
  if (missing.includes(true)) {
    if (request.debug) for (const lacks of missing) console.log(lacks);
    return false;
  }

  const component = request as DetectComponent;
  component.document = pageDocument as Document;
  component.$window = component.queryLib(component.window);
  component.$document = component.queryLib(component.document);
  component.language = 'general';
  component.parseOptions = parseOptions;
  component.debug = request.debug === true;
  component.debugRemembered = {};
  component.debugTimers = [];
  const records = (walk: Exploration) => ({ _candidates: walk._candidates, _links: walk._links });
  Object.assign(component, debugTools(component), {
    rtl: false,
    maybeRTL: false,
    articleTitleMarker__start: titleStart,
    articleTitleMarker__end: titleEnd,
    articleTitle: '',

    // The closures hold the component itself, so they work without being called on it, and the
    // scoring ones read the language at the time of the call.
    start: () => start(component),
    detectLanguage: () => detectLanguage(component),
    makeRTL: () => {
      component.rtl = true;
    },
    makeNotRTL: () => {
      component.rtl = false;
    },
    rand: (low, high) => low + Math.floor(Math.random() * (high - low + 1)),

    getContent__findInPage: pageWindow => findInPage(component, pageWindow),
    getContent__exploreNodeAndGetStuff: ((node: Node, justExploring?: boolean) => {
      const walk = explore(component, node, justExploring === true);
      return justExploring ? walk.root : records(walk);
    }) as DetectComponent['getContent__exploreNodeAndGetStuff'],
    getContent__buildHTMLForNode: (node, mode) => buildMarkup(component, node, mode),

    getContent__processCandidates__first: candidates => rankFirst(component, candidates),
    getContent__processCandidates__second: ranking => rankSecond(component, ranking),
    getContent__computeDetailsForCandidate__first: detailsFirst,
    getContent__computeDetailsForCandidate__second: detailsSecond,
    getContent__computePointsForCandidate__first: (candidate, reference) =>
      pointsFirst(candidate, reference, component.language),
    getContent__computePointsForCandidate__second: candidate => pointsSecond(candidate, component.language),
    getContent__computePointsForCandidate__third: pointsThird,
    getContent__computePointsForCandidate__do: adjust,

    getContent__find__hasIsolatedTitleInHTML: hasIsolatedTitle,
    getContent__find__isolateTitleInHTML: (html, title) => isolateTitle(component, html, title),
    getContent__find__getIsolatedTitleInHTML: isolatedTitle,
    getContent__find__isolateTitleInHTML__balanceDivsAtStart: balanceDivsAtStart,
    getContent__find__isolateTitleInHTML__balanceDivsAtStart__substrCount: countOccurrences,

    measureText__getTextLength: textLength,
    measureText__getWordCount: wordCount,
    levenshteinDistance,
    nextPage__getFirstFragment: firstFragment,
    isNodeHidden,
    escape_html: escapeHtml,
  } satisfies Partial<DetectComponent>);

  // Has to follow Object.assign, which sets rtl to false. start can still turn it on later, when
  // the target itself reads right to left.
  if (readsRightToLeft(topElementOf(component.document)) || readsRightToLeft(bodyOf(component.document))) {
    component.rtl = true;
  }
  if (!component.rtl) {
    // One marked block is enough for a maybe; none is looked for when the page as a whole already
    // reads right to left.
    const marked = queryFirst(component.document, 'div[dir="rtl"],table[dir="rtl"],td[dir="rtl"]');
    component.maybeRTL = marked !== null;
  }
  return component;
}
