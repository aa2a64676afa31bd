import { computedStyleOf, documentOf, topElementOf } from '../page/dom';
import type { StyleMap } from './cascade';
import type { PseudoElement } from './RuleIndex';

/** Where the clip has no such place, values that refer to the page are worked out in the page. */
export function settleAll(map: StyleMap, element: Element, pseudo?: PseudoElement): void {
  for (const entry of map.values()) entry.value = settle(entry.value, element, pseudo);
}

function settle(value: string, element: Element, pseudo?: PseudoElement): string {
  let settled = value;
  if (settled.includes('var(')) settled = withVariables(computedStyleOf(element, pseudo), settled);
  if (/\drem\b/.test(settled)) {
    const size = Number.parseFloat(computedStyleOf(topElementOf(documentOf(element))).fontSize) || 16;
    settled = settled.replace(
      /(^|[^\w.#-])(-?(?:\d+(?:\.\d*)?|\.\d+))rem\b/g,
      (_, before, number) => `${before}${Math.round(Number(number) * size * 100) / 100}px`,
    );
  }
  return settled;
}

/** Puts the element's values in place of its custom properties; a property without one takes the fall-back. */
function withVariables(style: CSSStyleDeclaration, value: string): string {
  let text = value;
  for (let rounds = 0; rounds < 20; rounds++) {
    // The innermost ones first: fall-backs hold others.
    const next = text.replace(
      /var\(\s*(--[^\s,()]+)\s*(?:,((?:[^()]|\((?:[^()]|\([^()]*\))*\))*))?\)/g,
      (_, name, other) => (style.getPropertyValue(name).trim() || other || '').trim(),
    );
    if (next === text) break;
    text = next;
  }
  return text;
}
