/*
 * Finds the series that the page info names in the list from `useSeries` and draws it under a
 * header whose back button asks the host to close the page. The kind `baidu` gets one subseries at
 * a time, other kinds get their sections.
 */
import { useGallery } from '../../shell/galleryContext';
import { notifyHost } from '../../shell/hostBridge';
import { SeriesKind } from '../../store/catalogue/catalogueTypes';
import { SubseriesSections } from '../cards/SubseriesSections';
import { PageHeader } from '../controls/PageHeader';
import { SeriesContent } from './SeriesContent';
import { useSeries } from './useSeries';

/** One series with all its subseries. */
export function SubseriesPage() {
  const { pageInfo } = useGallery();
  // The list is empty until the first load, so the header falls back to the page info's title and
  // nothing is drawn below it.
  const series = useSeries().find(({ seriesId }) => seriesId === pageInfo.currentSelectedSeriesId);
  return (
    <>
      <PageHeader
        title={series?.name ?? pageInfo.title ?? ''}
        onBack={() => notifyHost('closeWebview', { hash: '#/subseries', pagename: 'subseries' })}
      />
      {series &&
        (series.type === SeriesKind.baidu ? (
          <SeriesContent series={series} />
        ) : (
          <SubseriesSections series={series} />
        ))}
    </>
  );
}
