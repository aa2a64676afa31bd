import { closest, contains, getAttribute, matches, queryAll } from '../page/dom';
import { leadsAway, textLength } from '../page/leadsAway';
import { mailList } from '../page/mailList';
import { sumOf } from '../page/sumOf';
import { headings, leastParagraph, titlesIn } from './Content';
import type { QZClipperBridge } from './QZClipperBridge';
import { isSite } from './sites';

export type Patterns = Pick<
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

export const anyOf = (...patterns: string[]) => new RegExp(patterns.filter(Boolean).join('|') || '(?!)', 'i');

/** What they say of a text: what it tells of, or how large it is. */
const subjects = /foot(?:age|ball|wear)|extract|commentary|extra-?(?:large|small|wide)/gi;

const classOf = (element: Element) => (element.getAttribute('class') ?? '').replace(subjects, '');

const idOf = (element: Element) => getAttribute(element, 'id') ?? '';

export const namesOf = (element: Element) => `${classOf(element)} ${idOf(element).replace(subjects, '')}`;

/** Headings, paragraphs and code are named after what they say: a "comment" there is part of the article. */
const boxes = 'div, section, article, aside, nav, header, footer, form, ul, ol';

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '');

/** Manuals name each chapter after its heading: what it is about says nothing of what it is. */
function isNamedAfterHeading(box: Element): boolean {
  const id = lettersOf(idOf(box));
  return id !== '' && lettersOf(box.querySelector(headings)?.textContent ?? '').includes(id);
}

function isChapter(box: Element): boolean {
  const outer = box.parentElement;
  return (
    outer !== null &&
    isNamedAfterHeading(box) &&
    [outer, ...queryAll(outer, ':scope > *')].some(
      other => other !== box && other.localName === box.localName && isNamedAfterHeading(other),
    )
  );
}

/** Whether the page's title is in it, or one of its own. */
function hasTitle(box: Element, title: Element | undefined): boolean {
  const own = box.querySelector('h1');
  return (own !== null && !leadsAway(own)) || (title !== undefined && contains(box, title));
}

const isMostlyLinks = (box: Element) =>
  sumOf(Array.from(box.querySelectorAll('a, button')), textLength) * 2 >= textLength(box);

/** What stands in the head of an article with its title, such as who asks and what, is named after that. */
function isInHead(box: Element, title: Element | undefined): boolean {
  const head = box.parentElement && closest(box.parentElement, '[class*=header i]');
  // Boxes around the whole page are also named so.
  return Boolean(head && hasTitle(head, title) && !head.querySelector('nav'));
}

const follows = (box: Element, title: Element | undefined) =>
  title?.compareDocumentPosition(box) === Node.DOCUMENT_POSITION_FOLLOWING;

/** The page's foot may have many columns, but in one box. */
function hasLikeElsewhere({ className, ownerDocument }: Element, least = 2): boolean {
  const likes = ownerDocument.getElementsByClassName(className);
  return likes.length >= least && likes[0].parentElement !== likes[likes.length - 1].parentElement;
}

/**
 * A page has one head above the title, or one more for phones, and one foot: others are those of cards, letters and
 * other parts of a text.
 */
function namesWithin(box: Element, title: Element | undefined): string {
  const isPartsHead = follows(box, title) || isInHead(box, title) || hasLikeElsewhere(box, 3);
  const names = isPartsHead ? namesOf(box).replace(/header/gi, '') : namesOf(box);
  const isPartsFoot = /foot/i.test(names) && !isMostlyLinks(box) && hasLikeElsewhere(box);
  return isPartsFoot ? names.replace(/foot/gi, '') : names;
}

/** An article's notes, and boxes that hold its title or a heading, are named like the foot and the head of a page. */
function isPartOfText(box: Element, title: Element | undefined): boolean {
  const names = namesOf(box);
  if (/footnote/i.test(names)) return true;
  if (hasTitle(box, title)) return true;
  const heading = box.querySelector(headings);
  return /header/i.test(names) && heading !== null && textLength(heading) * 2 > textLength(box);
}

/** Boxes are also named after the column that stands in them, beside the text, and after the menu of a restaurant. */
function holdsArticle(box: Element): boolean {
  const names = namesOf(box);
  if (/menu/i.test(names)) return !isMostlyLinks(box);
  if (!/header|sidebar|extra|recommend/i.test(names)) return false;
  const paragraphs = [...box.querySelectorAll('p')].filter(part => textLength(part) >= leastParagraph);
  return paragraphs.some(({ parentElement }, i) => parentElement === paragraphs[i + 2]?.parentElement);
}

/** Tells by its class and id which box is likely no part of an article: comments, menus, recommendations. */
export function furnitureTest(patterns: Patterns, root: Element): (element: Element) => boolean {
  const [title] = titlesIn([...root.querySelectorAll('*')]);
  const zhihu = isSite('zhihu');
  const unlikely = anyOf(
    patterns.unlikelyCandidatesPattern(),
    'recommend',
    zhihu ? patterns.unlikelyCandidatesForZhihuPattern() : '',
  );
  const maybe = anyOf(
    patterns.okMaybeItsACandidatePattern(),
    patterns.nodeReservePattern(),
    zhihu ? patterns.okMaybeItsACandidateForZhihuPattern() : '',
  );
  const menus = `nav, [role=navigation], ${mailList(root)}`;
  return element => {
    if (matches(element, menus)) return true;
    if (!matches(element, boxes) || closest(element, 'pre, code')) return false;
    const isNamed = (names: string) => unlikely.test(names) && !maybe.test(names);
    if (!isNamed(namesWithin(element, title)) || isPartOfText(element, title) || holdsArticle(element))
      return false;
    return isNamed(classOf(element)) || !isChapter(element);
  };
}
