import { useStoreValue } from '../../base/store/useStoreValue';
import classes from './panels.module.css';

/** A strip at the window's edge that shows where in the note's length the search has found something. */
export function HighlightBar() {
  const { visible, positions } = useStoreValue(state => state.highlightBar);
  if (!visible) return null;
  const height = document.documentElement.scrollHeight;
  const places = positions.flatMap(([first]) =>
    first ? [Math.round((first.top / height) * 1000) / 10] : [],
  );
  return (
    <div className={classes.highlightBar} aria-hidden="true">
      {[...new Set(places)].map(place => (
        <mark key={place} style={{ top: `${place}%` }} />
      ))}
    </div>
  );
}
