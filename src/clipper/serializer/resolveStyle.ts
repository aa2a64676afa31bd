import { sourceRuns } from '../../common/trust/addresses';
import { computedStyleOf, documentOf, getAttribute, isElement, nodeName, parentNode } from '../page/dom';
import type { Counters } from './Counters';
import { applyOwn, applyRules, type StyleMap } from './cascade';
import { addressesIn, type DeclarationMap, parseCssText, reconstituteUrl, replaceUrls } from './cssText';
import { generatedContent } from './generatedContent';
import type { PageRules } from './PageRules';
import { settleAll } from './settle';
import { strippableProperties } from './strippableProperties';
import { styleAttribute } from './styleText';
import { isToCome, isUnseen } from './unseen';
import { keepWordsSeen } from './wordsOnPictures';

export interface StyleResolution {
  /** A blank and the whole `style` attribute, or the empty text. */
  style?: string;
  before?: string;
  after?: string;
  map?: StyleMap;
}

export interface StyleContext {
  /** The root of the clip. */
  element: Element;
  /** The document's address, or that of its `base` element. */
  baseAddress: string;
  /** Without them, elements keep only what they declare themselves. */
  page?: { rules: PageRules; counters: Counters };
  /** What the page shows for each node of a copy: outside the page nothing has a place or looks. */
  originals?: WeakMap<Node, Node>;
}

export const shownFor = <T extends Node>(node: T, { originals }: StyleContext): T =>
  (originals?.get(node) as T | undefined) ?? node;

/** Whether the page's text may be selected is no matter of the note. */
const userSelect = ['-webkit-', '-moz-', '-ms-', ''].flatMap(prefix => [
  `${prefix}user-select`,
  `${prefix}user-modify`,
]);

function fixUserSelect(map: StyleMap): void {
  for (const name of userSelect) map.delete(name);
}

/** Old attributes for colours and backgrounds count as part of the element's own style. */
function convertHTMLAttributesToCSSAttributes(element: Element): DeclarationMap {
  const own = parseCssText(getAttribute(element, 'style') ?? '');
  const background = getAttribute(element, 'background');
  if (background) own.set('background-image', `url(${background})`);
  for (const [attribute, property] of [
    ['bgcolor', 'background-color'],
    ['text', 'color'],
  ]) {
    // Old pages often leave out the "#".
    const colour = getAttribute(element, attribute)?.replace(/^(?=[\da-f]{6}$)/i, '#');
    if (colour && CSS.supports(property, colour)) own.set(property, colour);
  }
  return own;
}

function fixHeight(element: Element, map: StyleMap): void {
  const height = map.get('height');
  const parent = parentNode(element);
  if (!height?.value.endsWith('%') || !isElement(parent)) return;
  if (computedStyleOf(element).position !== 'fixed' && !computedStyleOf(parent).height) height.value = 'auto';
}

/** Encyclopedias put a button behind each heading, in its line; notes take a heading in a line for a word of it. */
function fixHeadingInLine(element: Element, map: StyleMap): void {
  if (/^h\d$/i.test(nodeName(element)) && map.get('display')?.value === 'inline') map.delete('display');
}

/** An animation may have shown what the rules leave unseen. */
function isSeen(element: Element): boolean {
  const { opacity, visibility } = computedStyleOf(element);
  return Number(opacity) > 0 && visibility === 'visible';
}

function fixOpacity(element: Element, map: StyleMap, isAround: boolean): void {
  if (!isUnseen(map)) return;
  const isTransparent = Number(map.get('opacity')?.value) === 0;
  if (!(isAround || isSeen(element) || isToCome(element, isTransparent))) return;
  map.delete('opacity');
  map.delete('visibility');
}

/** Tables don't inherit fonts in old documents; the clip is one. */
function fixQuirksModeTableInheritance(element: Element, map: StyleMap): void {
  if (!/^(?:table|caption)$/i.test(nodeName(element)) || documentOf(element).compatMode === 'BackCompat')
    return;
  for (const name of ['font-size', 'font-weight', 'font-style', 'font-variant']) {
    map.set(name, { value: 'inherit' });
  }
}

function resolve(element: Element, context: StyleContext, strip: readonly string[]): StyleResolution {
  const own = convertHTMLAttributesToCSSAttributes(element);
  const map: StyleMap = new Map();
  fixQuirksModeTableInheritance(element, map);

  const { page } = context;
  const matched = page?.rules.getCss(element) ?? [];
  applyRules(
    map,
    matched.filter(({ pseudo }) => !pseudo),
  );

  const stripped = element === context.element ? strippableProperties : strip;
  for (const name of stripped) map.delete(name);
  fixHeight(element, map);
  fixUserSelect(map);
  for (const [name, value] of own) {
    if (addressesIn(value).some(sourceRuns)) continue;
    applyOwn(
      map,
      name,
      replaceUrls(value, address => reconstituteUrl(context.baseAddress, address)),
    );
  }
  settleAll(map, shownFor(element, context));
  keepWordsSeen(shownFor(element, context), map);
  fixOpacity(element, map, stripped.length > 0);
  fixHeadingInLine(element, map);
  return {
    style: styleAttribute(map),
    before: page && generatedContent(element, 'before', matched, map, page.counters),
    after: page && generatedContent(element, 'after', matched, map, page.counters),
    map,
  };
}

/**
 * The declarations that the page's rules and the element's own attribute give it, written as one
 * attribute, with its generated content. Everything is absent when that fails.
 */
export function resolveStyle(
  element: Element,
  context: StyleContext,
  strip: readonly string[] = [],
): StyleResolution {
  try {
    return resolve(element, context, strip);
  } catch {
    return {};
  }
}
