/*
 * Works out the values of CSS counters for generated content by walking the document in order and
 * applying resets, increments and sets on the way. The walk is a generator that moves on only when
 * somebody asks for an element not yet recorded. Open counters are stacks by name that the whole
 * walk shares, and copies of them are kept just for pseudo-elements whose content uses counters.
 * The walk never goes back, so a later change to what it has passed isn't seen.
 */
import { computedStyleOf, getAttribute, isElement, nodeName, shownChildren, topElementOf } from '../page/dom';
import type { PseudoElement } from './RuleIndex';

/** The values of each counter, from the outermost of its nested ones in. */
export type CounterValues = ReadonlyMap<string, readonly number[]>;

interface Counter {
  value: number;
  /** It ends with this element. */
  scope: Element | undefined;
}

/** "a b -2" as names with their numbers. */
function entriesOf(written: string | undefined, otherwise: number): Map<string, number> {
  const entries = new Map<string, number>();
  // With 1 as the other value, "a b -2" gives a = 1 and b = -2.
  for (const [, name, number] of (written ?? '').matchAll(/(\S+)(?:\s+([-+]?\d+))?/g))
    if (name !== 'none') entries.set(name, number === undefined ? otherwise : Number(number));
  return entries;
}

const isList = (element: Element) => /^(?:ol|ul|menu)$/i.test(nodeName(element));
/**
 * NaN when the attribute is missing or no number, which the callers test for.
 */
const numberIn = (element: Element, name: string) => Number.parseInt(getAttribute(element, name) ?? '', 10);

/**
 * The page's counters, which no view tells. What stands outside the clip counts too, so this follows the
 * whole document, though only as far as somebody asks.
 */
export class Counters {
  readonly #open = new Map<string, Counter[]>();
  readonly #shown = { before: new Map<Element, CounterValues>(), after: new Map<Element, CounterValues>() };
  readonly #walk: Generator<void, void>;

  constructor(document: Document) {
    this.#walk = this.#follow(topElementOf(document));
  }

  valuesAt(element: Element, which: PseudoElement): CounterValues {
    const shown = this.#shown[which];
    // An element that never gets a record, such as a hidden one, makes the walk run to its end and
    // then gives an empty map.
    while (!shown.has(element)) if (this.#walk.next().done) break;
    return shown.get(element) ?? new Map();
  }

  *#follow(top: Element): Generator<void, void> {
    const path: { element?: Element; rest: Element[] }[] = [{ rest: [top] }];
    while (path.length > 0) {
      const { element: parent, rest } = path[path.length - 1];
      const element = rest.pop();
      if (element) {
        const style = computedStyleOf(element);
        // A hidden element counts nothing, and neither does anything in it.
        if (style.display === 'none') continue;
        this.#count(style, parent, element);
        this.#generate(element, 'before');
        // Reversed, because pop() takes from the end and the children must come in document order.
        path.push({ element, rest: Array.from(shownChildren(element)).filter(isElement).reverse() });
      } else {
        path.pop();
        if (parent) this.#generate(parent, 'after');
        // Counters begun among the children end with their parent, but only after its ::after,
        // which still sees them.
        for (const nested of this.#open.values())
          while (nested.length > 0 && nested[nested.length - 1].scope === parent) nested.pop();
      }
      yield;
    }
  }

  #generate(element: Element, which: PseudoElement): void {
    const style = computedStyleOf(element, which);
    // Without content there is no pseudo-element, so its counter properties have no effect.
    if (/^(?:none|normal|)$/.test(style.content) || style.display === 'none') return;
    // Passing the element as parent makes the pseudo-element count like a child of it.
    this.#count(style, element);
    if (!style.content.includes('counter')) return;
    // The numbers are copied, as the counters go on changing.
    const values = Array.from(
      this.#open,
      ([name, nested]) => [name, nested.map(({ value }) => value)] as const,
    );
    this.#shown[which].set(element, new Map(values));
  }

  #count(style: CSSStyleDeclaration, parent: Element | undefined, element?: Element): void {
    const resets = entriesOf(style.counterReset, 0);
    const increments = entriesOf(style.counterIncrement, 1);
    const sets = entriesOf(style.counterSet, 0);
    const list = element && isList(element) ? element : undefined;
    // Lists count their items without being told.
    if (list && !resets.has('list-item')) {
      const start = numberIn(list, 'start');
      // The first item adds 1 itself: start="4" resets to 3, and that item reads 4.
      resets.set('list-item', Number.isNaN(start) ? 0 : start - 1);
    }
    if (element && style.display.includes('list-item')) {
      if (!increments.has('list-item')) increments.set('list-item', 1);
      // Sets apply after increments, so the item has exactly its value attribute.
      if (!Number.isNaN(numberIn(element, 'value'))) sets.set('list-item', numberIn(element, 'value'));
    }

    for (const [name, value] of resets) {
      const nested = this.#nested(name);
      // A counter lasts for the siblings that follow, until one of them starts it anew.
      if (nested.length > 0 && nested[nested.length - 1].scope === parent) nested.pop();
      // An inner list's counter ends with that list, so the outer numbering goes on behind it.
      nested.push({ value, scope: list && nested.length > 0 ? list : parent });
    }
    for (const [name, step] of increments) this.#innermost(name, parent).value += step;
    for (const [name, value] of sets) this.#innermost(name, parent).value = value;
  }

  #nested(name: string): Counter[] {
    const nested = this.#open.get(name) ?? [];
    this.#open.set(name, nested);
    return nested;
  }

  #innermost(name: string, scope: Element | undefined): Counter {
    const nested = this.#nested(name);
    // A counter that is counted without a reset begins at 0 here.
    if (nested.length === 0) nested.push({ value: 0, scope });
    return nested[nested.length - 1];
  }
}
