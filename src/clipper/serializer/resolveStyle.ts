import { computedStyleOf, documentOf, getAttribute, isElement, nodeName, parentNode } from '../page/dom';
import { hasOwn } from '../page/hasOwn';
import { escapeXML } from '../utils/escaping';
import { type DeclarationMap, objectifyCssRule, parseCssText, reconstituteUrl, replaceUrls } from './cssText';
import { type Counters, generatedContent, updateCounters } from './generatedContent';
import type { DeclaringRule, MatchedRule, RuleIndex } from './RuleIndex';
import { settle } from './settle';
import { strippableProperties } from './strippableProperties';

export interface StyleEntry {
  value: string;
  /** None for what the element's own style attribute declares. */
  score?: number;
}
export type StyleMap = Map<string, StyleEntry>;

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
  counters: Counters;
  rules: RuleIndex;
}

const importantWeight = 256 ** 3;
/** Farther apart than any two specificities. */
const layerDistance = 2 ** 26;
const mostLayers = 10_000;

const sides = ['top', 'right', 'bottom', 'left'];
const sidesOf = (name: string) => sides.map(side => `${name}-${side}`);
const borderParts = (name: string) => ['width', 'style', 'color'].map(part => `${name}-${part}`);

/** The longhands that a shorthand takes the place of. */
const overridden: Record<string, readonly string[] | undefined> = {
  padding: sidesOf('padding'),
  margin: sidesOf('margin'),
  background: [
    ...'color position size repeat origin clip attachment image'.split(' ').map(part => `background-${part}`),
    'background-position-x',
    'background-position-y',
    'background-repeat-x',
    'background-repeat-y',
  ],
  'background-position': ['background-position-x', 'background-position-y'],
  'background-repeat': ['background-repeat-x', 'background-repeat-y'],
  border: [...borderParts('border'), ...sidesOf('border').flatMap(borderParts)],
};
for (const side of sidesOf('border')) overridden[side] = borderParts(side);

function clearOverridden(name: string, map: StyleMap): void {
  if (hasOwn(overridden, name)) for (const longhand of overridden[name] ?? []) map.delete(longhand);
}

/** Whether the page's text may be selected is no matter of the note. */
const userSelect = ['-webkit-', '-moz-', '-ms-', ''].flatMap(prefix => [
  `${prefix}user-select`,
  `${prefix}user-modify`,
]);

function fixUserSelect(map: StyleMap): void {
  for (const name of userSelect) map.delete(name);
}

const camelCase = (name: string) =>
  name.replace(/^-/, '').replace(/-([a-z])/g, (_, letter: string) => letter.toUpperCase());

interface Declaration {
  name: string;
  value: string;
  important: boolean;
}

const declarations = new WeakMap<CSSStyleDeclaration, { map: DeclarationMap; list: Declaration[] }>();

/** What a rule declares and the engine knows; worked out once, since one rule matches many elements. */
function declarationsOf(rule: DeclaringRule) {
  const known = declarations.get(rule.style);
  if (known) return known;
  const map = objectifyCssRule(rule);
  const engine = rule.style as unknown as Record<string, string | undefined>;
  const list: Declaration[] = [];
  for (const [name, written] of map) {
    if (name === 'counter-increment' || name === 'counter-reset' || !engine[camelCase(name)]) continue;
    const value = written.replace(/\s*!important\s*$/i, '');
    list.push({ name, value, important: value !== written });
  }
  const parsed = { map, list };
  declarations.set(rule.style, parsed);
  return parsed;
}

/** Layers count less than rules outside them, later layers more; for !important it is the other way. */
function scoreOf({ score, layer }: MatchedRule, important: boolean): number {
  const distance = layer && (mostLayers - layer) * layerDistance;
  return important ? score + importantWeight + distance : score - distance;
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
    const colour = getAttribute(element, attribute);
    if (colour && CSS.supports(property, colour)) own.set(property, colour);
  }
  return own;
}

const runsScript = /(?:java|vb)script\s*:|expression\s*\(|^behavior$|-moz-binding/i;

function fixHeight(element: Element, map: StyleMap): void {
  const height = map.get('height');
  const parent = parentNode(element);
  if (!height?.value.endsWith('%') || !isElement(parent)) return;
  if (computedStyleOf(element).position !== 'fixed' && !computedStyleOf(parent).height) height.value = 'auto';
}

/** Tables don't inherit fonts in old documents; the clip is one. */
function fixQuirksModeTableInheritance(element: Element, map: StyleMap): void {
  if (!/^(?:table|caption)$/i.test(nodeName(element)) || documentOf(element).compatMode === 'BackCompat')
    return;
  for (const name of ['font-size', 'font-weight', 'font-style', 'font-variant']) {
    map.set(name, { value: 'inherit', score: 0 });
  }
}

function resolve(element: Element, context: StyleContext, strip: readonly string[]): StyleResolution {
  const own = convertHTMLAttributesToCSSAttributes(element);
  const map: StyleMap = new Map();
  fixQuirksModeTableInheritance(element, map);

  const matched = context.rules.getCss(element);
  for (const match of matched) {
    if (match.pseudo) continue;
    const rule = declarationsOf(match.rule);
    updateCounters(context.counters, rule.map);
    for (const { name, value, important } of rule.list) {
      const score = scoreOf(match, important);
      if (score < (map.get(name)?.score ?? Number.NEGATIVE_INFINITY)) continue;
      clearOverridden(name, map);
      map.set(name, { value: settle(element, value), score });
    }
  }
  const before = generatedContent(element, 'before', matched, map, context.counters);
  const after = generatedContent(element, 'after', matched, map, context.counters);

  const stripped = element === context.element ? strippableProperties : strip;
  for (const name of stripped) map.delete(name);
  // A page that fades in may be clipped before it does.
  if (stripped.length > 0 && Number(map.get('opacity')?.value) === 0) map.delete('opacity');
  fixHeight(element, map);
  fixUserSelect(map);
  for (const [name, value] of own) {
    const absolute = replaceUrls(value, address => reconstituteUrl(context.baseAddress, address));
    map.set(name, { value: settle(element, absolute) });
  }
  for (const name of map.keys()) if (/^--|^counter-(?:re)?(?:set|increment)$/.test(name)) map.delete(name);
  for (const [name, { value }] of map) if (runsScript.test(name) || runsScript.test(value)) map.delete(name);
  return { style: writeStyle(map), before, after, map };
}

export function writeStyle(map: StyleMap): string {
  let text = '';
  for (const [name, { value }] of map) text += `${name}:${value};`;
  return text && ` style="${escapeXML(text)}"`;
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
