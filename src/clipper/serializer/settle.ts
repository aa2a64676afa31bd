import { computedStyleOf, documentOf, topElementOf } from '../page/dom';

/** Where the clip has no such place, values that refer to the page are worked out in the page. */
export function settle(element: Element, value: string): string {
  let settled = value;
  if (settled.includes('var(')) settled = withVariables(element, settled);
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
function withVariables(element: Element, value: string): string {
  const style = computedStyleOf(element);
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
