import { computedStyleOf, linkAddress, matches, queryAll, textContent, titleOf } from '../page/dom';
import { leadsAway } from '../page/leadsAway';
import { sumOf } from '../page/sumOf';
import { isPictureToCome, shareOfPicture } from '../utils/waitingPicture';
import { partsOf } from './shownTree';

/** Shorter ones are labels, dates and buttons. */
export const leastText = 25;
export const leastParagraph = 80;
const pictureWorth = 100;
export const leastChapter = 200;
const leastVerses = 8;

/** What an element shows, counted in letters. */
export interface Content {
  element: Element;
  /** Its place in the order of the page. */
  at: number;
  /** Its own lines: all of them, and what of them leads to other pages of the site. */
  length: number;
  linked: number;
  pictures: number;
  /** All of its text. */
  all: number;
  /** What of it belongs together, and what of that leads to other pages. */
  size: number;
  away: number;
  /** What stands under headings that name other pages. */
  teased: number;
  /** How much more of an article than of menus it holds. */
  worth: number;
  /** Its worth beside that of other boxes. */
  weight: number;
  hasHeading: boolean;
  hasOwnHeading: boolean;
  hasTitle: boolean;
  /** It stands beside a text by its kind or name, or has the reader fill something in. */
  isAside: boolean;
  /** It lies over the page, such as what a site asks before one reads. */
  isOver: boolean;
  /** What isn't in its own lines. */
  inner: Content[];
}

export const isHeading = (element: Element) => /^h[1-6]$/.test(element.localName);

/** Where the site has its own name in the first heading, the article's is the one that the page is named after. */
function namesPage(heading: Element): boolean {
  const text = heading.textContent?.trim() ?? '';
  return text !== '' && titleOf(document).trim().startsWith(text);
}

const isTitle = (element: Element) =>
  isHeading(element) && (element.localName === 'h1' || namesPage(element)) && !leadsAway(element);

const lettersOf = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '');

/** Whether the line says most of the page's name, or all but the site's part of it. */
function saysName(line: Element, name: string): boolean {
  const text = lettersOf(line.textContent ?? '');
  return text.length * 2 > name.length && name.includes(text);
}

const isLine = (element: Element) => !element.querySelector(':not(a, b, br, em, font, i, span, strong, wbr)');

export const sizeOf = (line: Element) => Number.parseFloat(computedStyleOf(line).fontSize);

/**
 * The headings that are the article's title. Without any it is the largest line that says what the page's name says,
 * and on a page that has the site's name, the largest heading.
 */
export function titlesIn(elements: readonly Element[]): ReadonlySet<Element> {
  const titles = elements.filter(isTitle);
  const naming = titles.filter(namesPage);
  if (titles.length > 0) return new Set(naming.length > 0 ? naming : titles);
  const name = lettersOf(titleOf(document));
  const own = elements.filter(element => !leadsAway(element));
  const named = own.filter(element => isLine(element) && saysName(element, name));
  const lines = named.length > 0 ? named : own.filter(({ localName }) => localName === 'h2');
  const size = Math.max(...lines.map(sizeOf));
  return new Set(lines.filter(line => sizeOf(line) === size).slice(0, 1));
}

export const isTeaser = ({ size, teased }: Content) => teased * 2 > size;

/** What many countries put before their own letters, such as "co.uk" and "com.br": sites have their names before it. */
const isShared = /^(?:ac|com?|edu?|gob|gouv|gov?|net?|org?)\.[a-z]{2}$/;

export function siteOf(host: string): string {
  const labels = host.split('.');
  const last = labels.slice(-2).join('.');
  return isShared.test(last) ? labels.slice(-3).join('.') : last;
}

/** Links to other sites are an article's sources, and those to its own parts their list. */
function leadsOn(element: Element): boolean {
  // A drawing's link doesn't tell the parts of its address.
  if (!matches(element, 'a[href]') || !linkAddress(element)) return false;
  const { hostname, pathname, hash } = element as HTMLAnchorElement;
  const isWithinPage = hash.length > 1 && pathname === location.pathname;
  return !isWithinPage && siteOf(hostname) === siteOf(location.hostname);
}

/** Headings and data say much in few letters. */
const isTerse = (element: Element) => /^(?:h\d|t[dh]|d[td])$/.test(element.localName);

/** A table names clubs, towns or people by links to their pages, and is no menu for it. */
const isDatum = ({ element, length }: Content) =>
  /^(?:t[dh]|d[td])$/.test(element.localName) && length < leastParagraph;

/** Each line of a song may lead to a note on it; those of a menu have no words beside them. */
const isSong = ({ element, length, linked }: Content) =>
  linked * 2 > length && length - linked >= leastText && element.querySelectorAll('br').length >= leastVerses;

const leadingAway = (content: Content) => (isDatum(content) || isSong(content) ? 0 : content.linked);

/** The line that names the owner stands on each page of a site. An article may be about copyright. */
export const namesOwner = (element: Element) =>
  /©|copyright (?:\(c\) ?)?\d{4}|all rights reserved|版权所有/i.test(textContent(element) ?? '');

function worthOfLines(content: Content): number {
  const { element, length, linked, pictures } = content;
  if (linked * 2 > length && !isSong(content)) return -leadingAway(content);
  const says = length >= leastText ? length >= leastChapter || !namesOwner(element) : isTerse(element);
  return (says ? length : 0) + pictures * pictureWorth;
}

/** What it shows by itself, when what is in it has been counted. */
export function linesOf(
  element: Element,
  at: number,
  hasTitle: boolean,
  counted: ReadonlyMap<Element, Content>,
): Content {
  const heads = isHeading(element);
  const content: Content = {
    element,
    at,
    length: 0,
    linked: 0,
    pictures: isPictureToCome(element) ? 1 : shareOfPicture(element),
    all: 0,
    size: 0,
    away: 0,
    teased: 0,
    worth: 0,
    weight: 0,
    hasHeading: heads,
    hasOwnHeading: heads && !leadsAway(element),
    hasTitle,
    isAside: matches(element, 'aside, footer, input, textarea'),
    isOver: false,
    inner: [],
  };
  for (const child of partsOf(element)) {
    if (child.nodeType === 3) content.length += child.nodeValue?.trim().length ?? 0;
    const inner = counted.get(child as Element);
    if (!inner) continue;
    content.hasTitle ||= inner.hasTitle;
    content.isAside ||= inner.isAside;
    if (inner.inner.length === 0 && /^inline/.test(computedStyleOf(inner.element).display)) {
      content.length += inner.length;
      content.linked += inner.linked;
      content.pictures += inner.pictures;
      content.hasHeading ||= inner.hasHeading;
      content.hasOwnHeading ||= inner.hasOwnHeading;
    } else content.inner.push(inner);
  }
  const { length, inner } = content;
  const holdsOnlyOver = length === 0 && inner.length > 0 && inner.every(({ isOver }) => isOver);
  content.isOver = !content.hasTitle && (holdsOnlyOver || computedStyleOf(element).position === 'fixed');
  return content;
}

export const headings = 'h1, h2, h3, h4, h5, h6';

/** Lists of places, books or tools tell of each under a name that leads to it; a teaser says less. */
const tells = (size: number, chapters = 1) => size >= leastChapter * Math.max(chapters, 1);

/** Adds up the lines and the parts, but for the strangers among these. */
export function addUp(content: Content, strangers: ReadonlySet<Content>): void {
  content.all = content.size = content.length;
  content.away = leadingAway(content);
  content.worth = worthOfLines(content);
  let linked = content.away;
  /** What stands under a heading that names another page. */
  let chapter: Content[] | undefined;
  const endChapter = () => {
    const size = sumOf(chapter ?? [], part => part.size);
    for (const part of chapter ?? []) {
      content.teased += tells(size) ? 0 : part.size;
      content.away += tells(size) ? part.away : part.size;
    }
  };
  for (const part of content.inner) {
    content.all += part.all;
    if (strangers.has(part)) continue;
    if (isHeading(part.element)) {
      endChapter();
      chapter = isTeaser(part) ? [] : undefined;
    }
    content.hasHeading ||= part.hasHeading;
    content.hasOwnHeading ||= part.hasOwnHeading;
    content.size += part.size;
    linked += part.away;
    if (chapter) chapter.push(part);
    else {
      content.teased += part.teased;
      content.away += part.away;
    }
    content.worth += part.worth;
  }
  endChapter();
  const { size, element } = content;
  if (content.hasHeading && !content.hasOwnHeading) {
    const isTold = tells(size, queryAll(element, headings).length);
    content.teased = isTold ? 0 : size;
    content.away = isTold ? linked : size;
  }
  if (!leadsOn(element)) return;
  Object.assign(content, { length: size, linked: size, away: size, worth: -size, pictures: 0, inner: [] });
}
