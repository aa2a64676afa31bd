import { isElement, matches, queryAll, queryFirst, textContent } from '../page/dom';
import { leadsAway } from '../page/leadsAway';
import { sumOf } from '../page/sumOf';
import { hasPicture } from '../utils/waitingPicture';
import {
  type Content,
  headings,
  isHeading,
  isTeaser,
  leastChapter,
  leastParagraph,
  namesOwner,
} from './Content';
import { partsOf } from './shownTree';

/** What holds parts of a page. Anything else, such as a list or a table, belongs to the text around it. */
const boxes = /^(?:div|section|article|aside|main|header|footer|form|center|.*-.*)$/;

/** Old pages are laid out in tables. */
const isBoxIn = (isPage: boolean) => (part: Content) =>
  boxes.test(part.element.localName) || (isPage && part.element.localName === 'table');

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

const isNamed = (element: Element) => kindsOf(element).length > 0;

/** Sites go on with their next article, in a box of the same name and under a title that leads to it. */
function isNext(box: Element, titled: Element): boolean {
  const title = box.querySelector(headings);
  return (
    title !== null &&
    title.localName === titled.querySelector(headings)?.localName &&
    leadsAway(title) &&
    (isNamed(box) || box.localName === 'article') &&
    isKin(box, titled)
  );
}

/** Menus and teasers. A list that says something of each name it links is neither. */
export const isAway = ({ size, away }: Content) => away * 5 > size * 3;

/** Whether it shows by itself that it belongs to the site, whatever stands beside it. */
export const isForeign = (content: Content) => content.isAside || isAway(content);

/**
 * Whether it lies over the page, and isn't one of the article's pictures and videos that stay in sight as one reads on:
 * those stand before some of the text.
 */
export const isNotice = ({ element, at, isOver }: Content, inner: readonly Content[], titleAt: number) =>
  isOver &&
  !(
    at > titleAt &&
    inner.some(part => part.at > at && part.worth >= leastParagraph) &&
    (hasPicture(element) || element.querySelector('video'))
  );

const isParagraph = ({ element, worth }: Content) => element.localName === 'p' && worth >= leastParagraph;

/** Whether there are paragraphs around the parts. Those of the page itself may be a notice. */
function hasParagraphs(inner: readonly Content[], isPage: boolean): boolean {
  const paragraphs = inner.filter(isParagraph);
  const length = sumOf(paragraphs, ({ worth }) => worth);
  return paragraphs.length > 1 && (!isPage || inner.every(({ worth }) => worth < length * 3));
}

const introduces = ({ element }: Content) =>
  isHeading(element) || /[:：]\s*$/.test(textContent(element) ?? '');

const longestOffer = 500;

/** Sites offer their next articles by letter. */
const asksForAddress = ({ element, size }: Content) =>
  size < longestOffer && element.querySelector('input[type=email]') !== null;

/** Amid the paragraphs, links to other articles interrupt the text, unless it announces them. */
function interrupts(part: Content, inner: readonly Content[]): boolean {
  const at = inner.indexOf(part);
  return (
    (isAway(part) || asksForAddress(part)) &&
    inner.slice(0, at).some(isParagraph) &&
    inner.slice(at).some(isParagraph) &&
    !introduces(inner[at - 1]) &&
    !hasPicture(part.element)
  );
}

const longestName = 30;

/** Chinese and Japanese say with one letter what others say with two or three. */
const terseLetters = /[\u3040-\u30ff\u4e00-\u9fff]/g;

const widthOf = ({ element, size }: Content) =>
  size + (textContent(element)?.match(terseLetters)?.length ?? 0);

const saysWord = /[\p{L},;،、，]/u;

/** What it says, but for its links. */
const besideLinks = (node: Node): string =>
  isElement(node)
    ? matches(node, 'a, script, style')
      ? ''
      : partsOf(node).map(besideLinks).join('')
    : (node.nodeValue ?? '');

/** The names of authors and players have words or commas between them, and are shorter than those of other articles. */
function namesSome(part: Content): boolean {
  const links = part.element.querySelectorAll('a').length;
  return widthOf(part) < links * longestName && saysWord.test(besideLinks(part.element));
}

const shortestHeadline = 15;

/** Who plays on which day, or the words that mean the same, in boxes of one name and each under its own heading. */
export function listsNames(part: Content, beside: readonly Content[]): boolean {
  const { element, inner } = part;
  return (
    isNamed(element) &&
    inner.some(line => isHeading(line.element) && line.hasOwnHeading) &&
    widthOf(part) < queryAll(element, 'a').length * shortestHeadline &&
    beside.some(other => other.element !== element && isKin(other.element, element))
  );
}

const followsText = ({ at }: Content, inner: readonly Content[]) =>
  inner.some(part => part.at < at && part.worth >= leastParagraph);

/** Links of which nothing is said lead on, but for those between the title and the text: they may say who wrote it. */
export function isMenu(part: Content, { inner }: Content, titleAt: number): boolean {
  const { element, at, hasTitle } = part;
  if (!boxes.test(element.localName) || hasTitle || !isAway(part) || hasPicture(element)) return false;
  const isBehind = followsText(part, inner) && !introduces(inner[inner.indexOf(part) - 1]);
  return (
    (isBehind || at < titleAt) &&
    element.querySelectorAll('a').length > 2 &&
    !saysWord.test(besideLinks(element))
  );
}

const mostLinksOfAuthor = 3;

/** Beside a post or a quote stands who wrote it, and when. The site's own lines lead home or name its owner. */
export function saysWho({ element, all, isAside, isOver }: Content): boolean {
  const links = [...queryAll<HTMLAnchorElement>(element, 'a[href]')];
  return (
    all > 0 &&
    all < leastParagraph &&
    !isAside &&
    !isOver &&
    !matches(element, 'ul, ol') &&
    !queryFirst(element, 'ul, ol') &&
    links.length <= mostLinksOfAuthor &&
    links.every(({ pathname }) => pathname !== '/') &&
    !namesOwner(element)
  );
}

/** Whether the page shows one beside the other, not above or below it. */
function isBeside(one: Element, other: Element): boolean {
  const [a, b] = [one, other].map(element => element.getBoundingClientRect());
  return a.bottom > b.top + 1 && b.bottom > a.top + 1;
}

const isShort = ({ length, inner }: Content): boolean => length < leastParagraph && inner.every(isShort);

/** Short lines that lead nowhere say when, where and how much. The site's own have texts or links, or name its owner. */
export const isFacts = (content: Content): boolean =>
  !isForeign(content) &&
  !content.isOver &&
  isShort(content) &&
  !namesOwner(content.element) &&
  besideLinks(content.element).replace(/\s+/g, '').length * 3 > content.size;

const areColumns = (one: Element, other: Element) =>
  (columnsOf(one) !== '' && columnsOf(other) !== '') || isBeside(one, other);

/** Beside a short article with many links, the line that names the page's owner can weigh most. */
function greatestOf(parts: readonly Content[]): Content {
  let [heaviest] = parts;
  for (const part of parts) if (part.weight > heaviest.weight) heaviest = part;
  const titled = parts.find(({ hasTitle }) => hasTitle);
  return titled && !heaviest.hasTitle && titled.size > heaviest.size ? titled : heaviest;
}

/**
 * The parts of a box that don't belong to the greatest: a column at the side, a notice before the title, or what
 * follows the article. The article's own are as long, named alike, or stand among those; so is what comes between
 * its title and the end of the box around both, such as what a recipe takes.
 */
export function strangersIn({ inner, length }: Content, isPage: boolean, titleAt: number) {
  const isBox = isBoxIn(isPage);
  const parts = inner.filter(isBox);
  const isText = hasParagraphs(inner, isPage);
  if (isText || parts.length === 0)
    return {
      isText,
      strangers: parts.filter(part => part.isOver || isTeaser(part) || interrupts(part, inner)),
    };
  const main = greatestOf(parts);
  if (isPage && main.worth < 0 && !main.hasTitle) {
    // All boxes are menus, and the text stands beside them, unless the page is a list of links.
    const hasText = length > 0 || inner.some(part => part.all > 0 && !isAway(part));
    return { isText, strangers: hasText ? parts.filter(isAway) : [] };
  }
  const isTitled = titleAt >= 0 && (titleAt < main.at || (main.hasTitle && !isPage));
  /** What follows something that isn't the article's, isn't either. */
  const next = parts.find(part => part.at > main.at && part.all >= leastParagraph && isForeign(part));
  const isUnderTitle = (part: Content) =>
    isTitled &&
    titleAt < part.at &&
    !isForeign(part) &&
    (!main.hasTitle || ((!next || part.at < next.at) && !isBeside(part.element, main.element)));
  const namesAuthors = (part: Content) =>
    titleAt >= 0 &&
    (part.hasTitle || (titleAt < part.at && (part.at < main.at || main.size < leastChapter))) &&
    namesSome(part);
  const titled = parts.find(({ hasTitle }) => hasTitle);
  /** Among posts, each under a name that leads to it, some say no more than a teaser does. */
  const isPost = ({ element, hasHeading, hasOwnHeading }: Content) =>
    hasHeading && !hasOwnHeading && isKin(element, main.element);
  const isApart = (part: Content) =>
    (titled !== undefined && isNext(part.element, titled.element)) ||
    columnsOf(part.element) !== columnsOf(main.element) ||
    (isAway(part) && !isAway(main) && !namesAuthors(part) && !(isPost(main) && isPost(part))) ||
    (part.isOver && !main.isOver) ||
    (isBeside(part.element, main.element) &&
      !part.hasTitle &&
      !(isNamed(part.element) && isKin(part.element, main.element)) &&
      !isUnderTitle(part));
  const own = inner.map(part => {
    if (part === main || !isBox(part)) return part === main || part.worth >= leastParagraph;
    if (titleAt >= 0 && isFacts(part) && areColumns(part.element, main.element)) return true;
    const isOwn =
      isKin(part.element, main.element) ||
      part.worth * 3 > Math.min(Math.abs(main.worth), main.size) ||
      isUnderTitle(part) ||
      namesAuthors(part);
    return isOwn && !isApart(part);
  });
  const start = main.hasTitle ? own.indexOf(true) : inner.findIndex(({ hasTitle }) => hasTitle);
  const end = own.lastIndexOf(true);
  const strangers = inner.filter(
    (part, i) => isBox(part) && part.all > 0 && !own[i] && (i < start || i > end || isApart(part)),
  );
  return { isText, strangers };
}
