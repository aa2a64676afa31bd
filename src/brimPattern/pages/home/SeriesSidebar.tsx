/*
 * Offers the series as buttons and keeps the choice in the gallery's state, not in the component.
 * A click runs `selectSeries` and then reports it; the sidebar reads the stored id back, and
 * `chosenOf` turns it into the record that is marked as current.
 */
import { cleanSearchText, setActiveSubseriesId, updateSelectedSeriesId } from '../../gallery/galleryActions';
import { useGalleryState } from '../../gallery/galleryState';
import type { SeriesRecord } from '../../store/catalogue/catalogueTypes';
import { ListPlaceholder } from '../loading/placeholders';
import { chosenOf } from '../series/SeriesContent';
import classes from './home.module.css';
import { SeriesIcon, trackSeries } from './SeriesIconGrid';

export function selectSeries({ seriesId }: SeriesRecord): void {
  cleanSearchText();
  updateSelectedSeriesId(seriesId);
  // The former subseries belongs to the series that is being left, so its id isn't kept.
  setActiveSubseriesId(-1);
  document.getElementById('scrollWrapper')?.scrollTo(0, 0);
}

/** All series, beside the one that is open. */
export function SeriesSidebar({ seriesInfo, isLoading }: { seriesInfo: SeriesRecord[]; isLoading: boolean }) {
  // The buttons compare records by identity, so this has to be an element of `seriesInfo` itself,
  // not a copy.
  const active = chosenOf(
    seriesInfo,
    useGalleryState(({ sidebar }) => sidebar.currentSelectedSeriesId),
  );
  return (
    <nav className={classes.sidebar}>
      {isLoading && <ListPlaceholder />}
      {seriesInfo.map(series => (
        <button
          key={series.seriesId}
          type="button"
          aria-current={series === active}
          onClick={() => {
            selectSeries(series);
            trackSeries(series);
          }}
        >
          <SeriesIcon series={series} />
          {series.name}
        </button>
      ))}
    </nav>
  );
}
