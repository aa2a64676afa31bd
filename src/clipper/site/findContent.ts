import { computedStyleOf } from '../page/dom';
import { isLargePicture, isPictureToCome } from '../serializer/attributeText';
import { anyOf, leadsAway, namesOf, type Patterns } from './furniture';
import { elementAround, isWithin, partsOf, shownElements } from './shownTree';
import { isSite } from './sites';

/** Shorter ones are labels, dates and buttons. */
const leastText = 25;
const leastParagraph = 80;
const pictureWorth = 100;

/** What holds parts of a page. Anything else, such as a list or a table, belongs to the text around it. */
const boxes = /^(?:div|section|article|aside|main|header|footer|form|.*-.*)$/;

/** The numbers of columns are widths: what stands at an article's side has another one. */
const column = /^(?:\w+:)?(?:w-|(?:col|span|grid|large|medium|small)[a-z_-]*)\d/i;

const isColumn = (name: string) => column.test(name);

/** What many builders of pages add to tell one box from another. */
const isSerial = (name: string) => /\d[a-z]/i.test(name);

const columnsOf = ({ classList }: Element) => [...classList].filter(isColumn).join(' ');

const kindsOf = ({ classList }: Element) =>
  [...classList].filter(name => !isColumn(name) && !isSerial(name)).map(name => name.replace(/\d+/g, ''));

/** Boxes of one name, but for their numbers, hold parts of one text. Some have another name besides. */
function isKin(one: Element, other: Element): boolean {
  const [some, more] = [kindsOf(one), kindsOf(other)].sort((a, b) => a.length - b.length);
  return (
    one.localName === other.localName &&
    some.length > 0 === more.length > 0 &&
    some.every(name => more.includes(name))
  );
}

/** What an element shows, counted in letters. */
interface Content {
  element: Element;
  /** Its place in the order of the page. */
  at: number;
  /** Its own lines: all of them, and what of them is in links. */
  length: number;
  linked: number;
  pictures: number;
  /** All of its text, and what of that is in links. */
  size: number;
  links: number;
  /** It names another page, or has the reader fill something in. */
  leadsOn: boolean;
  /** How much more of an article than of menus it holds. */
  worth: number;
  /** Its worth beside that of other boxes. */
  weight: number;
  /** Its first heading. */
  heading?: Element;
  hasTitle: boolean;
  /** What isn't in its own lines. */
  inner: Content[];
}

const isBox = ({ element }: Content) => boxes.test(element.localName);

const isTeaser = ({ heading }: Content) => heading !== undefined && leadsAway(heading);

/** Whether it shows by itself that it belongs to the site, whatever stands beside it. */
const isForeign = ({ size, links, leadsOn, weight, worth }: Content) =>
  leadsOn || links * 4 > size || weight < worth;

const leadsOnItself = (element: Element) =>
  element.matches('aside, footer, input, textarea') ||
  (/^h\d$/.test(element.localName) && leadsAway(element));

/** Headings and data say much in few letters. */
const isTerse = (element: Element) => /^(?:h\d|t[dh]|d[td])$/.test(element.localName);

function worthOfLines({ element, length, linked, pictures }: Content): number {
  if (linked * 2 > length) return -linked;
  return (length >= leastText || isTerse(element) ? length : 0) + pictures * pictureWorth;
}

/** Whether there are paragraphs around the parts. Those of the page itself may be a notice. */
function hasParagraphs(inner: Content[], isRoot: boolean): boolean {
  const paragraphs = inner.filter(
    ({ element, worth }) => element.localName === 'p' && worth >= leastParagraph,
  );
  const length = paragraphs.reduce((sum, { worth }) => sum + worth, 0);
  return paragraphs.length > 1 && (!isRoot || inner.every(({ worth }) => worth < length * 3));
}

/** Whether the page shows one beside the other, not above or below it. */
function isBeside(one: Element, other: Element): boolean {
  const [a, b] = [one, other].map(element => element.getBoundingClientRect());
  return a.bottom > b.top + 1 && b.bottom > a.top + 1;
}

/**
 * The parts of a box that don't belong to the greatest: a column at the side, a notice before the title, or what
 * follows the article. The article's own are as long, named alike, or stand among those; so is what comes between
 * its title and the end of the box around both, such as what a recipe takes.
 */
function strangersIn(outer: Element, inner: Content[], isText: boolean, titleAt: number): Content[] {
  const parts = inner.filter(isBox);
  if (isText || parts.length === 0) return parts.filter(isTeaser);
  const main = parts.reduce((best, part) => (best.weight >= part.weight ? best : part));
  const isTitled = titleAt >= 0 && titleAt < main.at;
  const isUnderTitle = (part: Content) => isTitled && titleAt < part.at && !isForeign(part);
  const isApart = (part: Content) =>
    columnsOf(part.element) !== columnsOf(main.element) ||
    (isTeaser(part) && !isTeaser(main)) ||
    (isBeside(part.element, main.element) && !isKin(part.element, main.element) && !isUnderTitle(part));
  const own = inner.map(part => {
    if (part === main || !isBox(part)) return part === main || part.worth >= leastParagraph;
    const isOwn = isKin(part.element, main.element) || part.worth * 3 > main.worth || isUnderTitle(part);
    return isOwn && !isApart(part);
  });
  const start = main.hasTitle ? own.indexOf(true) : inner.findIndex(({ hasTitle }) => hasTitle);
  const end = outer.localName === 'article' ? inner.length : own.lastIndexOf(true);
  return inner.filter(
    (part, i) => isBox(part) && part.size > 0 && !own[i] && (i < start || i > end || isApart(part)),
  );
}

export interface FoundContent {
  place: Element;
  /** What is in it, but doesn't belong to the article. */
  strangers: ReadonlySet<Element>;
}

/** The block that holds the article, told by its texts and by what the site calls its parts. */
export function findContent(
  root: Element,
  patterns: Patterns,
  isLeftOut: (element: Element) => boolean,
): FoundContent {
  const positive = anyOf(
    patterns.positivePattern(),
    isSite('zhihu') ? patterns.positiveForZhihuPattern() : '',
  );
  const negative = anyOf(patterns.negativePattern());
  const contents = new Map<Element, Content>();
  const strangers = new Set<Element>();
  const elements = shownElements(root);
  const titleAt = elements.findIndex(
    element => element.localName === 'h1' && !leadsAway(element) && !isLeftOut(element),
  );

  const contentOf = (element: Element, at: number): Content => {
    const content: Content = {
      element,
      at,
      length: 0,
      linked: 0,
      pictures: Number(isLargePicture(element) || isPictureToCome(element)),
      size: 0,
      links: 0,
      leadsOn: leadsOnItself(element),
      worth: 0,
      weight: 0,
      heading: /^h\d$/.test(element.localName) ? element : undefined,
      hasTitle: element.localName === 'h1' && !leadsAway(element),
      inner: [],
    };
    for (const child of partsOf(element)) {
      const text = child.nodeType === 3 ? (child.nodeValue?.trim().length ?? 0) : 0;
      content.length += text;
      content.size += text;
      const inner = contents.get(child as Element);
      if (!inner) continue;
      content.size += inner.size;
      content.links += inner.links;
      content.leadsOn ||= inner.leadsOn;
      content.heading ??= inner.heading;
      content.hasTitle ||= inner.hasTitle;
      if (inner.inner.length === 0 && /^inline/.test(computedStyleOf(inner.element).display)) {
        content.length += inner.length;
        content.linked += inner.linked;
        content.pictures += inner.pictures;
      } else content.inner.push(inner);
    }
    if (element.matches('a[href]'))
      Object.assign(content, {
        length: content.size,
        linked: content.size,
        links: content.size,
        pictures: 0,
        inner: [],
      });
    const isAround = hasParagraphs(content.inner, element === root);
    // What stands within a text is part of it as a whole.
    if (isAround) for (const other of strangers) if (isWithin(other, element)) strangers.delete(other);
    const others = new Set(strangersIn(element, content.inner, isAround, titleAt));
    content.worth = worthOfLines(content);
    for (let i = content.inner.length - 1; i >= 0; i--) {
      const inner = content.inner[i];
      const headsOthers =
        /^h[2-6]$/.test(inner.element.localName) && strangers.has(content.inner[i + 1]?.element);
      if (headsOthers) others.add(inner);
      if (!others.has(inner)) content.worth += inner.worth;
      else if (headsOthers || inner.size >= leastParagraph) strangers.add(inner.element);
    }
    const names = namesOf(element).replace(/footnote/gi, '');
    const liking = 1 + (Number(positive.test(names)) - Number(negative.test(names))) / 4;
    // Teasers of other articles may together be longer than a short article.
    content.weight = content.worth * (isTeaser(content) ? 0.25 : liking);
    return content;
  };

  // What is inside has its worth before what is around it.
  for (let i = elements.length - 1; i >= 0; i--) {
    const element = elements[i];
    if (element === root || !isLeftOut(element)) contents.set(element, contentOf(element, i));
  }

  const title = elements[titleAt];
  const titled = title?.closest('article, main') ?? title?.parentElement;
  /** Links to sources and authors can make an article worth less than a part of it, which lacks its title. */
  const isPartOfTitled = (outer: Element, part: Element) =>
    title !== undefined &&
    titled &&
    outer !== root &&
    isWithin(outer, titled) &&
    isWithin(title, outer) &&
    !isWithin(title, part);
  /** Beside a short article with many links, the line that names the page's owner can be worth most. */
  const isLessThanTitled = (part: Content, parts: Content[]) =>
    !part.hasTitle && parts.some(({ hasTitle, size }) => hasTitle && size > part.size);

  let place = contents.get(root);
  let next = place;
  while (next) {
    const { worth, inner, element }: Content = next;
    place = next;
    next = inner.find(part => worth > 0 && part.worth >= worth && !strangers.has(part.element));
    if (next && (isPartOfTitled(element, next.element) || isLessThanTitled(next, inner))) break;
  }

  /** Side by side in a lesser part of the article, such as a row of it, are texts and no columns of the page. */
  const isInPart = (element: Element) => {
    // A heading goes with what it heads.
    const judged = contents.get((/^h\d$/.test(element.localName) && element.nextElementSibling) || element);
    if (!judged || isForeign(judged)) return false;
    for (let part = elementAround(element); part && part !== place?.element; part = elementAround(part)) {
      const around = elementAround(part);
      const outer = around && contents.get(around);
      if (outer && (contents.get(part)?.worth ?? 0) * 2 < outer.worth) return true;
    }
    return false;
  };
  for (const element of strangers) if (isInPart(element)) strangers.delete(element);
  return { place: place?.element ?? root, strangers };
}
