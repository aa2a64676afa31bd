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

/** The numbers of columns are widths: what stands at an article's side has another one. */
const columns = /(?:^|[\s:-])(?:w-|(?:col|span|grid|large|medium|small)[a-z_-]*)\d/i;

/** Boxes of one name, but for their numbers, hold parts of one text. */
function kindOf(element: Element): string {
  const names = element.getAttribute('class') ?? '';
  return `${element.localName} ${columns.test(names) ? names : names.replace(/\d+/g, '')}`;
}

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

/**
 * Some pages fold an article behind its first paragraphs, and a long list, table or piece of code outweighs those
 * around it: its box is not all of the article.
 */
function withParagraphs(part: Element, root: Element, isSkipped: (element: Element) => boolean): Element {
  const length = lengthOf(part);
  for (let inner = part; inner !== root; ) {
    const outer = inner.parentElement;
    if (!outer) break;
    const found = [...outer.children].filter(
      other =>
        other !== inner && other.localName === 'p' && !isSkipped(other) && lengthOf(other) >= leastParagraph,
    );
    const before = found.filter(other => other.compareDocumentPosition(inner) & 4);
    const around = found.reduce((sum, other) => sum + lengthOf(other), 0);
    // A single one, or a few short ones, may be a notice.
    if ((before.length > 1 && outer !== root) || (found.length > 1 && around * 3 > length))
      return (length + around) * 2 > lengthOf(outer) ? outer : part;
    inner = outer;
  }
  return part;
}

/** The block that holds the article, told by its texts and by what the site calls its parts. */
export function findContent(root: Element, patterns: Patterns, isUnlikely = unlikelyTest(patterns)): Element {
  // Its texts stand so deep in boxes without names that each chapter would pass for the article.
  const weChatArticle = root.querySelector('.rich_media_content');
  if (weChatArticle?.textContent?.trim()) return weChatArticle;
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
  return withParagraphs(boxAround(best, new Set([best, ...parts]), root), root, isSkipped);
}
