import { createElement } from '../page/dom';
import { hasOwn } from '../page/hasOwn';
import { objectifyCssRule } from './cssText';
import type { DeclaringRule, MatchedRule } from './RuleIndex';

export interface StyleEntry {
  value: string;
  /** How strong the declaration is; what has none is weaker than all. */
  score?: number;
  /** Of two with the same score, the later one wins. */
  order?: number;
}
export type StyleMap = Map<string, StyleEntry>;

const importantWeight = 256 ** 3;
/** Farther apart than any two specificities. */
const layerDistance = 2 ** 26;
const mostLayers = 10_000;

const importance = /\s*!\s*important\s*$/i;

const sides = ['top', 'right', 'bottom', 'left'];
const sidesOf = (name: string) => sides.map(side => `${name}-${side}`);
const borderParts = (name: string) => ['width', 'style', 'color'].map(part => `${name}-${part}`);

/** The longhands that a shorthand takes the place of. */
const overridden: Record<string, readonly string[]> = {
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

const scoreOfEntry = (entry: StyleEntry | undefined) => entry?.score ?? -Number.MAX_SAFE_INTEGER;

function clearOverridden(name: string, map: StyleMap, score: number): void {
  for (const longhand of hasOwn(overridden, name) ? overridden[name] : [])
    if (scoreOfEntry(map.get(longhand)) <= score) map.delete(longhand);
}

const camelCase = (name: string) =>
  name.replace(/^-/, '').replace(/-([a-z])/g, (_, letter: string) => letter.toUpperCase());

interface Declaration {
  name: string;
  value: string;
  important: boolean;
}

const declarations = new WeakMap<CSSStyleDeclaration, Declaration[]>();

/** What a rule declares and the engine knows; worked out once, since one rule matches many elements. */
function declarationsOf(rule: DeclaringRule): Declaration[] {
  let list = declarations.get(rule.style);
  if (list) return list;
  list = [];
  const engine = rule.style as unknown as Record<string, string | undefined>;
  for (const [name, written] of objectifyCssRule(rule)) {
    const value = written.replace(importance, '');
    if (engine[camelCase(name)]) list.push({ name, value, important: value !== written });
  }
  declarations.set(rule.style, list);
  return list;
}

/** Layers count less than rules outside them, later layers more; for !important it is the other way. */
function scoreOf({ score, layer }: MatchedRule, important: boolean): number {
  const distance = layer && (mostLayers - layer) * layerDistance;
  return important ? score + importantWeight + distance : score - distance;
}

let nextOrder = 0;

export function applyRules(map: StyleMap, rules: readonly MatchedRule[]): void {
  for (const match of rules)
    for (const { name, value, important } of declarationsOf(match.rule)) {
      const score = scoreOf(match, important);
      if (score < scoreOfEntry(map.get(name))) continue;
      clearOverridden(name, map, score);
      map.set(name, { value, score, order: nextOrder++ });
    }
}

/** The element's own style gives way only to what a rule calls important, unless it does so itself. */
export function applyOwn(map: StyleMap, name: string, value: string): void {
  const score = importance.test(value) ? Number.MAX_SAFE_INTEGER : importantWeight - 1;
  if (score >= scoreOfEntry(map.get(name))) map.set(name, { value, score, order: nextOrder++ });
}

const longhands = new Map<string, string[]>();

function longhandsOf(name: string): string[] {
  let known = longhands.get(name);
  if (!known) {
    const { style } = createElement(document, 'div');
    style.setProperty(name, 'inherit');
    known = Array.from(style);
    longhands.set(name, known);
  }
  return known;
}

/** In one attribute the later declaration wins: those that set the same thing change places, weakest first. */
export function inCascadeOrder(map: StyleMap): [string, StyleEntry][] {
  const uses = new Map<string, number>();
  for (const name of map.keys())
    for (const part of longhandsOf(name)) uses.set(part, (uses.get(part) ?? 0) + 1);
  const competes = ([name]: [string, StyleEntry]) => longhandsOf(name).some(part => uses.get(part) !== 1);
  const entries = [...map];
  const rivals = entries
    .filter(competes)
    .sort(([, a], [, b]) => scoreOfEntry(a) - scoreOfEntry(b) || (a.order ?? 0) - (b.order ?? 0));
  return entries.map(entry => (competes(entry) ? (rivals.shift() ?? entry) : entry));
}
