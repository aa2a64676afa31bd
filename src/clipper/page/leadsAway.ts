import { closest, headOf, linkAddress, queryFirst, textContent } from './dom';

export const textLength = (element: Element) => textContent(element)?.trim().length ?? 0;

const partsOf = (search: string) => search.slice(1).split('&').filter(Boolean);

/** What the page calls its own address: it may be shown at another, such as that of the site for phones. */
function isOwnAddress({ href, pathname }: HTMLAnchorElement): boolean {
  const head = headOf(document);
  const own = head && queryFirst<HTMLLinkElement>(head, 'link[rel="canonical" i]');
  return pathname !== '/' && own?.href === href.split('#', 1)[0];
}

/** Whether the link names this page. The address that one came by may say more, such as who sent one here. */
function isHere(link: HTMLAnchorElement): boolean {
  if (isOwnAddress(link)) return true;
  const { host, pathname, search } = link;
  if (host !== location.host || pathname !== location.pathname) return false;
  if (pathname === '/') return search === location.search;
  const known = partsOf(location.search);
  return partsOf(search).every(part => known.includes(part));
}

/** Whether the heading is only the name of another page, such as that of a teaser or the site's first one. */
export function leadsAway(heading: Element): boolean {
  const link = (closest(heading, 'a') ?? queryFirst(heading, 'a')) as HTMLAnchorElement | null;
  if (!link || !linkAddress(link) || textLength(link) * 2 < textLength(heading)) return false;
  return !isHere(link);
}
