import type { PageInfo } from '../../gallery/galleryContext';
import { SeriesKind, type SeriesRecord, type TemplateRecord } from '../../store/catalogue/catalogueTypes';
import { openPreview, openSeries } from '../controls/openPage';
import type { Tab } from './navTabs';

const names = ['tab', 'templateId', 'subseriesId', 'seriesId'] as const;

/** What the page is asked to show when it opens; the empty text for what isn't given. */
type OpeningLink = Record<(typeof names)[number], string>;

export function openingLinkOf(
  { search, hash }: { search: string; hash: string },
  pageInfo: PageInfo,
): OpeningLink {
  const address = new URLSearchParams(`${search}&${hash.split('?')[1] ?? ''}`);
  // What names a page is that page's.
  const given = pageInfo.pagename ? {} : pageInfo;
  return Object.fromEntries(
    names.map(name => [name, String(given[name] ?? address.get(name) ?? '')]),
  ) as OpeningLink;
}

/** Every template that a series shows, once. */
export function templatesOf(seriesInfo: readonly SeriesRecord[]): TemplateRecord[] {
  const all = seriesInfo
    .filter(({ type }) => type !== SeriesKind.baidu)
    .flatMap(({ subseriesInfo }) => subseriesInfo.flatMap(({ templates }) => templates));
  return [...new Map(all.map(template => [template.templateId, template])).values()];
}

/** How to open the template, else the series of the subseries, else the series; nothing if it isn't there. */
function targetOf(seriesInfo: readonly SeriesRecord[], { templateId, subseriesId, seriesId }: OpeningLink) {
  if (templateId) {
    const template = templatesOf(seriesInfo).find(entry => entry.templateId === Number(templateId));
    return template && (() => openPreview(template));
  }
  const series = seriesInfo.find(entry =>
    subseriesId
      ? entry.subseriesInfo.some(inner => inner.seriesId === Number(subseriesId))
      : entry.seriesId === Number(seriesId),
  );
  return series && (() => openSeries(series));
}

/** Follows a page's link once only: the catalogue comes again with every sync. */
export function openingLinkRule() {
  let isHandled = false;
  return (
    seriesInfo: readonly SeriesRecord[],
    link: OpeningLink,
    isSynced: boolean,
    setTab: (tab: Tab) => void,
  ) => {
    if (isHandled) return;
    if (link.tab === 'my-templates' || link.tab === 'scene-templates') {
      isHandled = true;
      setTab(link.tab);
    } else if (link.templateId || link.subseriesId || link.seriesId) {
      const open = targetOf(seriesInfo, link);
      // The device's catalogue may be older than the link.
      if (!open && !(isSynced && seriesInfo.length > 0)) return;
      isHandled = true;
      setTab('scene-templates');
      open?.();
    }
  };
}
