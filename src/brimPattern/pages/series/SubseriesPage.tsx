/*
 * Shows the series that `pageInfo` names, with placeholders until the catalogue has it. A library
 * series goes to `SeriesContent`, which has tabs and needs to know whether the device is online;
 * other kinds go to `SubseriesView`, which shows the subseries in sections.
 */
import { useGallery } from '../../gallery/galleryContext';
import { useGalleryState } from '../../gallery/galleryState';
import { SeriesKind } from '../../store/catalogue/catalogueTypes';
import { useOnLine } from '../controls/useOnLine';
import { RecommendRowPlaceholder, SectionPlaceholder } from '../loading/placeholders';
import { SeriesContent } from './SeriesContent';
import { SubseriesView } from './SubseriesView';
import { useCatalogue } from './useCatalogue';

/** One series with all its subseries. The host names it above the page, beside its way back. */
export default function SubseriesPage() {
  const { currentSelectedSeriesId } = useGallery().pageInfo;
  const { seriesInfo } = useCatalogue();
  const activeSubseriesId = useGalleryState(({ subseriesNavbar }) => subseriesNavbar.activeSubseriesId);
  const isOnLine = useOnLine();
  // There is no fallback to the first series here: an unknown id keeps the placeholders, so the
  // first-entry rule of `chosenOf` doesn't pick another series.
  const series = seriesInfo.find(({ seriesId }) => seriesId === currentSelectedSeriesId);
  const chosen = { seriesInfo, currentSelectedSeriesId };
  return (
    <main id="scrollWrapper">
      {!series ? (
        <>
          <RecommendRowPlaceholder />
          <SectionPlaceholder />
        </>
      ) : series.type === SeriesKind.baidu ? (
        <SeriesContent {...chosen} activeSubseriesId={activeSubseriesId} isOnLine={isOnLine} />
      ) : (
        <SubseriesView {...chosen} />
      )}
    </main>
  );
}
