/*
 * Draws a tab for each subseries and keeps no state of its own: a press hands the id to
 * `onChoose`, and the selection moves once the parent passes another `active`.
 */
import type { Subseries } from '../../store/catalogue/catalogueTypes';
import classes from './series.module.css';

interface SubseriesBarProps {
  subseries: readonly Subseries[];
  active: Subseries;
  onChoose: (seriesId: number) => void;
}

/** Chooses one of several subseries. */
export function SubseriesBar({ subseries, active, onChoose }: SubseriesBarProps) {
  // With none or one there is nothing to choose.
  if (subseries.length < 2) return null;
  return (
    <div className={classes.bar} role="tablist">
      {subseries.map(({ seriesId, name }) => (
        <button
          key={seriesId}
          type="button"
          role="tab"
          aria-selected={seriesId === active.seriesId}
          className={classes.subseries}
          onClick={() => onChoose(seriesId)}
        >
          {name}
        </button>
      ))}
    </div>
  );
}
