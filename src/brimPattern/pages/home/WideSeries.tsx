/*
 * Keeps the id of the chosen series and shows that series' content beside the list of names. The
 * content is keyed by the series' id, so a change of series mounts it anew and forgets the
 * subseries chosen before.
 */
import { useState } from 'react';
import type { SeriesRecord } from '../../store/catalogue/catalogueTypes';
import classes from '../cards/series.module.css';
import { SeriesContent } from './SeriesContent';

/** The catalogue where there is room: all series beside the one that is open. */
export function WideSeries({ series }: { series: readonly SeriesRecord[] }) {
  const [chosen, setChosen] = useState<number>();
  // The list must not be empty: the first series is the fallback, and its id is read right away.
  const active = series.find(({ seriesId }) => seriesId === chosen) ?? series[0];
  return (
    <div className={classes.wide}>
      <ul className={classes.list}>
        {series.map(({ seriesId, name }) => (
          <li key={seriesId}>
            <button
              type="button"
              className={classes.entry}
              aria-current={seriesId === active.seriesId}
              onClick={() => setChosen(seriesId)}
            >
              {name}
            </button>
          </li>
        ))}
      </ul>
      <SeriesContent key={active.seriesId} series={active} />
    </div>
  );
}
