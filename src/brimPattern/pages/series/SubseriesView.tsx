/*
 * Lays out a series in two parts, what it recommends and sections for the rest. `splitSubseries`
 * makes the two groups; the home page's variant takes the first series and leaves its
 * recommendations out.
 */
import type { SeriesRecord } from '../../store/catalogue/catalogueTypes';
import { RecommendRow } from '../cards/recommended';
import { SubseriesSections } from '../cards/SubseriesSections';

/**
 * With the flags true, false, true the first entry is `recommended`, the second is in `others` and
 * the third in neither.
 */
export const splitSubseries = ({ subseriesInfo }: SeriesRecord) => ({
  recommended: subseriesInfo.find(({ isRecommend }) => isRecommend),
  others: subseriesInfo.filter(({ isRecommend }) => !isRecommend),
});

const Sections = ({ series }: { series: SeriesRecord }) => (
  <SubseriesSections
    series={splitSubseries(series).others}
    mainSeriesId={series.seriesId}
    seriesType={series.type}
  />
);

/** The first series stands on the home page itself. */
export const FirstSeriesSections = ({ seriesInfo: [first] }: { seriesInfo: SeriesRecord[] }) =>
  first && <Sections series={first} />;

interface SubseriesViewProps {
  seriesInfo: SeriesRecord[];
  currentSelectedSeriesId?: number;
}

/** One series: what it recommends, then the first templates of each of its subseries. */
export function SubseriesView({ seriesInfo, currentSelectedSeriesId }: SubseriesViewProps) {
  // An unknown id draws nothing.
  const series = seriesInfo.find(({ seriesId }) => seriesId === currentSelectedSeriesId);
  if (!series) return null;
  const { recommended } = splitSubseries(series);
  return (
    <>
      <RecommendRow recommendTemplates={recommended?.templates} recommendSeriesName={recommended?.name} />
      <Sections series={series} />
    </>
  );
}
