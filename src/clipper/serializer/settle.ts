import { computedStyleOf, documentOf, topElementOf } from '../page/dom';
import type { StyleMap } from './cascade';
import type { PseudoElement } from './RuleIndex';

/** Where the clip has no such place, values that refer to the page are worked out in the page. */
export function settleAll(map: StyleMap, element: Element, pseudo?: PseudoElement): void {
  for (const [name, entry] of map) {
    const isMeasure = name === 'font-size' && !pseudo && element === topElementOf(documentOf(element));
    // The page's own size is what "rem" stands for everywhere else.
    if (isMeasure && /\drem\b/.test(entry.value)) entry.value = computedStyleOf(element).fontSize;
    else entry.value = settle(entry.value, element, pseudo);
  }
}

function settle(value: string, element: Element, pseudo?: PseudoElement): string {
  let settled = value;
  if (settled.includes('var(')) settled = withVariables(element, pseudo, settled);
  if (/\drem\b/.test(settled)) {
    const size = Number.parseFloat(computedStyleOf(topElementOf(documentOf(element))).fontSize) || 16;
    settled = settled.replace(
      /(^|[^\w.#-])(-?(?:\d+(?:\.\d*)?|\.\d+))rem\b/g,
      (_, before, number) => `${before}${Math.round(Number(number) * size * 100) / 100}px`,
    );
  }
  return settled;
}

/** Stands for a custom property that nobody has set: it makes the whole value invalid, unless it is a fall-back. */
const unset = '\0';

/** One that was set to nothing is nothing, and the value around it stays valid. */
const isSet = (element: Element, name: string) =>
  typeof element.computedStyleMap !== 'function' || element.computedStyleMap().has(name);

/** Puts the element's values in place of its custom properties; a property without one takes the fall-back. */
function withVariables(element: Element, pseudo: PseudoElement | undefined, value: string): string {
  const style = computedStyleOf(element, pseudo);
  let text = value;
  for (let rounds = 0; rounds < 20; rounds++) {
    // The innermost ones first: fall-backs hold others.
    const next = text.replace(
      /var\(\s*(--[^\s,()]+)\s*(?:,((?:[^()]|\((?:[^()]|\([^()]*\))*\))*))?\)/g,
      (_, name, other) =>
        style.getPropertyValue(name).trim() || (other?.trim() ?? (isSet(element, name) ? '' : unset)),
    );
    if (next === text) break;
    text = next;
  }
  return text.trim() === '' || text.includes(unset) ? 'unset' : text;
}
