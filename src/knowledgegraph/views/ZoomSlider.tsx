/*
 * Draws the zoom control: two buttons, a vertical track and the scale as text. It keeps no state
 * of its own; each action goes to the reducer through dispatch, and the thumb moves when a new
 * level comes back as a prop. The buttons send no amount, so the size of their step is up to the
 * reducer.
 */
import type { GraphViewAction } from '../render/graphViewState';
import { levelToScale } from '../render/scale';
import { texts } from '../texts/texts';
import styles from './graph.module.css';

const marks = [0, 25, 50, 75, 100];

export function ZoomSlider({
  level,
  dispatch,
}: {
  /**
   * From 0 to 100, and also the height of the label in percent: 50 puts it halfway up the track.
   */
  level: number;
  dispatch: (action: GraphViewAction) => void;
}) {
  // The level is not the scale, so it is converted first; the result serves as visible label and
  // as the slider's accessible name.
  const scaleText = `${levelToScale(level).toFixed(1)}x`;
  return (
    <div className={styles.zoom}>
      <button
        type="button"
        className={styles.zoomButton}
        aria-label={texts.t('Common.zoomSlider.zoomin')}
        title={texts.t('Common.zoomSlider.zoomin')}
        onClick={() => dispatch({ type: 'zoomIn' })}
      >
        +
      </button>
      <div className={styles.zoomTrack}>
        <input
          type="range"
          min={0}
          max={100}
          step={2}
          value={level}
          list="zoom_marks"
          aria-label={scaleText}
          onChange={event =>
            dispatch({ type: 'zoomChange', payload: { zoomLevel: Number(event.target.value) } })
          }
        />
        <output className={styles.zoomValue} style={{ bottom: `${level}%` }}>
          {scaleText}
        </output>
        <datalist id="zoom_marks">
          {marks.map(mark => (
            <option key={mark} value={mark} />
          ))}
        </datalist>
      </div>
      <button
        type="button"
        className={styles.zoomButton}
        aria-label={texts.t('Common.zoomSlider.zoomout')}
        title={texts.t('Common.zoomSlider.zoomout')}
        onClick={() => dispatch({ type: 'zoomOut' })}
      >
        −
      </button>
    </div>
  );
}
