import { computedStyleOf } from '../page/dom';
import type { QZClipperBridge } from './QZClipperBridge';
import { isSite } from './sites';

type Patterns = Pick<
  QZClipperBridge,
  | 'unlikelyCandidatesPattern'
  | 'okMaybeItsACandidatePattern'
  | 'positivePattern'
  | 'negativePattern'
  | 'nodeReservePattern'
  | 'unlikelyCandidatesForZhihuPattern'
  | 'okMaybeItsACandidateForZhihuPattern'
  | 'positiveForZhihuPattern'
>;

const blocks = 'p, pre, td, blockquote, section, div, li';
const leastText = 25;
const leastParagraph = 80;

const anyOf = (...patterns: string[]) => new RegExp(patterns.filter(Boolean).join('|') || '(?!)', 'i');
const namesOf = (element: Element) => `${element.getAttribute('class') ?? ''} ${element.id}`;

function linkShare(element: Element, length: number): number {
  let linked = 0;
  for (const link of element.querySelectorAll('a')) linked += link.textContent?.length ?? 0;
  return length ? Math.min(1, linked / length) : 0;
}

/** Text that stands in the block itself, not in blocks inside it. */
function ownText(block: Element): string {
  let text = '';
  for (const child of block.childNodes) {
    if (child.nodeType === 3 || !(child as Element).matches?.(blocks)) text += child.textContent ?? '';
  }
  return text.trim();
}

/** Tells by its class and id what is likely no part of an article: comments, menus, recommendations. */
export function unlikelyTest(patterns: Patterns): (element: Element) => boolean {
  const zhihu = isSite('zhihu');
  const unlikely = anyOf(
    patterns.unlikelyCandidatesPattern(),
    zhihu ? patterns.unlikelyCandidatesForZhihuPattern() : '',
  );
  const maybe = anyOf(
    patterns.okMaybeItsACandidatePattern(),
    patterns.nodeReservePattern(),
    zhihu ? patterns.okMaybeItsACandidateForZhihuPattern() : '',
  );
  return element => {
    const names = namesOf(element);
    return unlikely.test(names) && !maybe.test(names);
  };
}

/** Boxes of one name, but for their numbers, hold parts of one text. */
const kindOf = (element: Element) =>
  `${element.localName} ${(element.getAttribute('class') ?? '').replace(/\d+/g, '')}`;

// biome-ignore lint/performance/useDomNodeTextContent: pages hide as much as they show.
const lengthOf = (element: Element) => (element as HTMLElement).innerText?.length ?? 0;

/** The box that holds all parts and little else; without one, the greatest part. */
function boxAround(best: Element, parts: ReadonlySet<Element>, root: Element): Element {
  const isWithinPart = (part: Element) => {
    let outer = part.parentElement;
    while (outer && outer !== root && !parts.has(outer)) outer = outer.parentElement;
    return outer !== null && outer !== root;
  };
  let length = 0;
  for (const part of parts) if (!isWithinPart(part)) length += lengthOf(part);
  const all = [...parts];
  let box: Element | null = best;
  while (box && box !== root && !all.every(part => box?.contains(part))) box = box.parentElement;
  return box && box !== root && length * 2 > lengthOf(box) ? box : best;
}

/** Some pages fold an article behind its first paragraphs: the box of the rest is not all of it. */
function withBeginning(rest: Element, root: Element, isSkipped: (element: Element) => boolean): Element {
  let length = lengthOf(rest);
  for (let inner = rest; inner !== root; ) {
    const outer = inner.parentElement;
    if (!outer || outer === root) break;
    let found = 0;
    for (let before = inner.previousElementSibling; before; before = before.previousElementSibling) {
      if (before.localName !== 'p' || isSkipped(before) || lengthOf(before) < leastParagraph) continue;
      length += lengthOf(before);
      found++;
    }
    // A single one may be a notice.
    if (found > 1) return length * 2 > lengthOf(outer) ? outer : rest;
    inner = outer;
  }
  return rest;
}

/** The block that holds the article, told by its texts and by what the site calls its parts. */
export function findContent(root: Element, patterns: Patterns, isUnlikely = unlikelyTest(patterns)): Element {
  const positive = anyOf(
    patterns.positivePattern(),
    isSite('zhihu') ? patterns.positiveForZhihuPattern() : '',
  );
  const negative = anyOf(patterns.negativePattern());
  const skipped = new Map<Element, boolean>();
  const isSkipped = (element: Element): boolean => {
    let known = skipped.get(element);
    if (known === undefined) {
      const parent = element.parentElement;
      known =
        element !== root &&
        (isUnlikely(element) ||
          computedStyleOf(element).display === 'none' ||
          (parent !== null && isSkipped(parent)));
      skipped.set(element, known);
    }
    return known;
  };

  const scores = new Map<Element, number>();
  const add = (element: Element | null, points: number) => {
    if (!element || (element !== root && !root.contains(element))) return;
    let score = scores.get(element);
    if (score === undefined) {
      const names = namesOf(element);
      score = (positive.test(names) ? 25 : 0) - (negative.test(names) ? 25 : 0);
    }
    scores.set(element, score + points);
  };
  for (const block of root.querySelectorAll(blocks)) {
    const text = ownText(block);
    if (text.length < leastText || isSkipped(block)) continue;
    const points = 1 + text.split(/[,，、]/).length + Math.min(3, Math.floor(text.length / 100));
    add(block.parentElement, points);
    add(block.parentElement?.parentElement ?? null, points / 2);
  }

  let best = root;
  let most = 0;
  for (const [element, score] of scores) {
    const total = score * (1 - linkShare(element, element.textContent?.length ?? 0));
    if (total > most) {
      best = element;
      most = total;
    }
  }
  const kind = kindOf(best);
  const leastPart = lengthOf(best) / 5;
  // A reply's or a newsletter's box may have the same name.
  const parts = [...scores.keys()].filter(
    element =>
      element.className && kindOf(element) === kind && !isSkipped(element) && lengthOf(element) > leastPart,
  );
  return withBeginning(boxAround(best, new Set([best, ...parts]), root), root, isSkipped);
}
