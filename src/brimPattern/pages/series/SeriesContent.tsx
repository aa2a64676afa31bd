/*
 * Draws the chosen series as a recommended row, a tab bar and the content of the active tab. The
 * selected ids come in as props, and a click on a tab hands the new id to `setActiveSubseriesId`.
 * A library series searches documents by the name of the subseries, while other kinds list the
 * templates stored with it.
 */
import { setActiveSubseriesId } from '../../gallery/galleryActions';
import { inOrder, SeriesKind, type SeriesRecord } from '../../store/catalogue/catalogueTypes';
import { RecommendTemplates } from '../cards/recommended';
import { TemplateOperatorList } from '../cards/TemplateOperatorCard';
import { OfflineBlock } from '../controls/messages';
import { DocumentList } from './DocumentList';
import { splitSubseries } from './SubseriesView';
import classes from './series.module.css';

interface SeriesContentProps {
  seriesInfo: SeriesRecord[];
  currentSelectedSeriesId?: number;
  activeSubseriesId?: number;
  isOnLine: boolean;
}

/** The one of that id, else the first. */
export const chosenOf = <Entry extends { seriesId: number }>(list: Entry[], id?: number): Entry | undefined =>
  list.find(({ seriesId }) => seriesId === id) ?? list[0];

/** One series: what it recommends, and one of its subseries at a time. */
export function SeriesContent({
  seriesInfo,
  currentSelectedSeriesId,
  activeSubseriesId,
  isOnLine,
}: SeriesContentProps) {
  const series = chosenOf(seriesInfo, currentSelectedSeriesId);
  if (!series) return null;
  const { recommended, others } = splitSubseries(series);
  const subseries = inOrder(others);
  // An id left over from another series falls back to the first tab: with tabs 4 and 7, id 9
  // selects 4. It is undefined when there are no subseries beyond the recommended one.
  const active = chosenOf(subseries, activeSubseriesId);
  // Its documents come from the network, hence the block when offline. The key on the list makes
  // each tab begin with an empty list and page 0.
  const isLibrary = series.type === SeriesKind.baidu;
  return (
    <>
      <RecommendTemplates
        recommendTemplates={recommended?.templates}
        recommendSeriesName={recommended?.name}
      />
      {subseries.length > 1 && (
        <div className={classes.bar} role="tablist">
          {subseries.map(({ seriesId, name }) => (
            <button
              key={seriesId}
              type="button"
              role="tab"
              aria-selected={seriesId === active?.seriesId}
              onClick={() => setActiveSubseriesId(seriesId)}
            >
              {name}
            </button>
          ))}
        </div>
      )}
      {isLibrary && !isOnLine && <OfflineBlock />}
      {isLibrary && isOnLine && active && <DocumentList key={active.seriesId} query={active.name} />}
      {!isLibrary && active && <TemplateOperatorList templates={active.templates} seriesType={series.type} />}
    </>
  );
}
