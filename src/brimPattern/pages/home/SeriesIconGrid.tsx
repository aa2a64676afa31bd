/*
 * Draws the buttons that open a series and reports each opening to analytics. The grid puts the
 * series in order, drops the first and hands each click to `afterTaps` as a callback that opens
 * the series and then reports it. The icon and the reporting are exported, so that the sidebar
 * shares them.
 */
import { isTablet } from '../../gallery/deviceKind';
import { sendGalleryAnalytics } from '../../gallery/hostBridge';
import { defaultSeriesIcon } from '../../looks/pictures';
import { inOrder, type SeriesRecord } from '../../store/catalogue/catalogueTypes';
import { classNames } from '../controls/classNames';
import { FetchedImage } from '../controls/FetchedImage';
import { afterTaps, openSeries } from '../controls/openPage';
import classes from './home.module.css';

export function trackSeries({ seriesId }: SeriesRecord): void {
  // The id travels as text, 7 as '7'; the second event carries no id.
  sendGalleryAnalytics('click_button_primary_classification', String(seriesId));
  sendGalleryAnalytics('show_series');
}

/**
 * The empty `alt` keeps the picture silent for screen readers, as the buttons print the series'
 * name beside it.
 */
export const SeriesIcon = ({ series: { iconUrl } }: { series: SeriesRecord }) => (
  <FetchedImage className={classes.seriesIcon} src={iconUrl} fallback={defaultSeriesIcon} alt="" />
);

/** The way to every series but the first, which the home page shows itself. */
export function SeriesIconGrid({ seriesInfo }: { seriesInfo: SeriesRecord[] }) {
  const open = (series: SeriesRecord) => {
    openSeries(series);
    trackSeries(series);
  };
  return (
    <ul className={classNames(classes.seriesGrid, isTablet && classes.tablet)}>
      {inOrder(seriesInfo)
        .slice(1)
        .map(series => (
          <li key={series.seriesId}>
            <button type="button" onClick={() => afterTaps(() => open(series))}>
              <SeriesIcon series={series} />
              {series.name}
            </button>
          </li>
        ))}
    </ul>
  );
}
