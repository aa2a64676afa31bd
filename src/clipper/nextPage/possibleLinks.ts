import type { ExploreRecord } from '../detect/ExploreRecord';
import { levenshteinDistance, stripTags, textLength } from '../detect/measures';
import { getAttribute, innerHTML, linkAddress } from '../page/dom';
import type { NextPageComponent, PossibleLink } from './NextPageComponent';

const splitAddress = /^([^/]*\/\/[^/]*)(\/.*)?$/s;

/** Scheme, host and port. */
export const getURLDomain = (address: string): string => splitAddress.exec(address)?.[1] ?? address;
/** Path, query and fragment. */
export const getURLPath = (address: string): string => splitAddress.exec(address)?.[2] ?? '';

const encode = (text: string): string =>
  text.toLowerCase().replace(/[\u0080-\uffff]/g, unit => `&#${unit.charCodeAt(0)};`);

/** What a link says, in the form that the keywords have. */
export function captionOf(markup: string): string {
  const text = stripTags(markup).replace(/&[^&;\s]{1,10};/g, '');
  return encode(text.replace(/\s+/g, ' ').replace(/^ /, '').replace(/ $/, ''));
}

/** Comparing long addresses takes its time: so many steps are enough for any real page. */
const mostSteps = 30_000_000;

/** The links that may lead to another page of the article at `pageAddress`, nearest address first. */
export function possibleLinks(
  pageAddress: string,
  taken: readonly string[],
  links: readonly ExploreRecord[],
  factor: number,
): PossibleLink[] {
  const domain = getURLDomain(pageAddress);
  const path = getURLPath(pageAddress);
  const possible: PossibleLink[] = [];
  let steps = 0;
  for (const { __node: node } of links) {
    const address = linkAddress(node);
    if (!address || pageAddress.length > address.length || getURLDomain(address) !== domain) continue;
    if (address[pageAddress.length] === '#' || taken.includes(address)) continue;
    const linkPath = getURLPath(address);
    const farthest = Math.ceil(factor * linkPath.length);
    // The difference in length is the least that the distance can be.
    if (linkPath.length - path.length > farthest) continue;
    steps += path.length * linkPath.length;
    if (steps > mostSteps) break;
    const distance = levenshteinDistance(path, linkPath);
    if (distance > farthest) continue;
    possible.push({
      _node: node,
      _href: address,
      _title: encode(getAttribute(node, 'title') ?? ''),
      _caption: captionOf(innerHTML(node)),
      _distance: distance,
    });
  }
  return possible.sort((a, b) => a._distance - b._distance);
}

type Keywords = NextPageComponent['parseOptions'];

/** The first link that says little more than "next"; none when it speaks of a next article. */
function byKeyword(
  links: readonly PossibleLink[],
  textOf: (link: PossibleLink) => string,
  keywords: Keywords,
): PossibleLink | undefined {
  for (const link of links) {
    const text = textOf(link);
    for (const keyword of keywords._next_page_keywords) {
      if (!text.includes(keyword) || text.length > keyword.length * 2) continue;
      return keywords._next_page_keywords_not.some(other => text.includes(other)) ? undefined : link;
    }
  }
}

export function chooseNextLink(
  links: readonly PossibleLink[],
  page: number,
  keywords: Keywords,
): PossibleLink | undefined {
  return (
    byKeyword(links, link => link._caption, keywords) ??
    links.find(link => link._caption === String(page)) ??
    byKeyword(
      links.filter(link => link._title && textLength(link._caption) <= 2),
      link => link._title,
      keywords,
    )
  );
}
