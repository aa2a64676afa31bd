/*
 * Decides what the main area shows. Without series it is a retry view or placeholders, depending
 * on whether the sync has finished. With search text it is the matching templates, and otherwise
 * the banners with the catalogue. Wide layouts open things within the page, narrow ones ask the
 * host for a separate view.
 */
import { useEffect } from 'react';
import { mayFetch } from '../../../common/trust/addresses';
import { isPhone, isTablet } from '../../gallery/deviceKind';
import { openTemplatePreview } from '../../gallery/galleryActions';
import { selectSearchText, useGalleryState } from '../../gallery/galleryState';
import { TemplateGalleryBridge } from '../../gallery/hostBridge';
import { SeriesKind, type TemplateRecord } from '../../store/catalogue/catalogueTypes';
import { RecommendRow } from '../cards/recommended';
import { TemplateGrid } from '../cards/TemplateGrid';
import { TemplateOperatorList } from '../cards/TemplateOperatorCard';
import { NoSearchResult } from '../controls/messages';
import { afterTaps, openPreview, openSeries } from '../controls/openPage';
import { useOnLine } from '../controls/useOnLine';
import { LoadingView } from '../loading/LoadingView';
import { BlockPlaceholder, SectionPlaceholder } from '../loading/placeholders';
import { chosenOf, SeriesContent } from '../series/SeriesContent';
import { FirstSeriesSections, splitSubseries } from '../series/SubseriesView';
import type { ShownCatalogue } from '../series/useCatalogue';
import { BannerCarousel } from './BannerCarousel';
import classes from './home.module.css';
import { templatesOf } from './openingLink';
import { SeriesIconGrid } from './SeriesIconGrid';
import { selectSeries } from './SeriesSidebar';
import { useRefresh } from './useRefresh';

/**
 * Also serves wide windows when nothing was found, as it holds the message for an empty result.
 */
function MobileFilteredTemplates({ searchedTemplates }: { searchedTemplates: TemplateRecord[] }) {
  if (searchedTemplates.length === 0) return <NoSearchResult />;
  return (
    <div className={isTablet ? classes.tabletResults : undefined}>
      <TemplateGrid templates={searchedTemplates} seriesType={SeriesKind.searchResult} orderBy="id" />
    </div>
  );
}

/** The catalogue, or what a search finds in it. */
export function SceneTemplates({
  seriesInfo,
  banners,
  isSynced,
  isWide,
}: ShownCatalogue & { isWide: boolean }) {
  // Trimmed and lowercased, so " Cal " finds "Calendar" and a text of spaces counts as no search.
  // The scroll to the top below depends on this form, so a trailing space doesn't move the page.
  const wanted = useGalleryState(selectSearchText).trim().toLowerCase();
  const currentSelectedSeriesId = useGalleryState(({ sidebar }) => sidebar.currentSelectedSeriesId);
  const activeSubseriesId = useGalleryState(({ subseriesNavbar }) => subseriesNavbar.activeSubseriesId);
  const isOnLine = useOnLine();
  const refresh = useRefresh();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is found begins at the top.
  useEffect(() => void document.getElementById('scrollWrapper')?.scrollTo(0, 0), [wanted]);

  // Stays below the hooks, which must run on each render. It also guarantees that the first series
  // exists for the code further down.
  if (seriesInfo.length === 0)
    return isSynced ? (
      <LoadingView extraClass={classes.failure} isRetry isCancelable onClick={refresh} />
    ) : (
      <>
        <BlockPlaceholder />
        <SectionPlaceholder />
        <SectionPlaceholder />
      </>
    );
  // Search and banners both look through this one list, whichever series is selected.
  const templates = templatesOf(seriesInfo);
  if (wanted) {
    // A template without a title never matches.
    const found = templates.filter(({ title }) => title?.toLowerCase().includes(wanted));
    // The operator list is kept for wide windows on devices that are neither phone nor tablet, and
    // only when there is something to list.
    if (!isWide || isPhone || isTablet || found.length === 0)
      return <MobileFilteredTemplates searchedTemplates={found} />;
    return <TemplateOperatorList templates={found} seriesType={SeriesKind.searchResult} />;
  }

  /** A banner names a template, a series or a page of the web. */
  const openBanner = (value: string) => {
    // A banner's value is text, so ids are turned into text before comparing. Templates are tried
    // before series: if both had the id 120, the value "120" would open the template.
    const template = templates.find(({ templateId }) => String(templateId) === value);
    const series = seriesInfo.find(({ seriesId }) => String(seriesId) === value);
    if (template) (isWide ? openTemplatePreview : openPreview)(template);
    else if (series) (isWide ? selectSeries : openSeries)(series);
    else if (mayFetch(value)) TemplateGalleryBridge.notify('openLink', { href: value });
  };
  // The narrow layout takes its recommended row from the first series.
  const { recommended } = splitSubseries(seriesInfo[0]);
  // In the wide layout the banners belong to the first series and vanish when another is chosen;
  // the narrow one has no chosen series and always shows them.
  const isFirst = !isWide || chosenOf(seriesInfo, currentSelectedSeriesId) === seriesInfo[0];
  return (
    <>
      {isFirst && (
        <BannerCarousel banners={banners} handleBannerClick={value => afterTaps(() => openBanner(value))} />
      )}
      {isWide ? (
        <SeriesContent {...{ seriesInfo, currentSelectedSeriesId, activeSubseriesId, isOnLine }} />
      ) : (
        <>
          <SeriesIconGrid seriesInfo={seriesInfo} />
          <RecommendRow recommendTemplates={recommended?.templates} recommendSeriesName={recommended?.name} />
          <FirstSeriesSections seriesInfo={seriesInfo} />
        </>
      )}
    </>
  );
}
