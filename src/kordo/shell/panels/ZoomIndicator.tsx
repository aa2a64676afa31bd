import { useEffect, useState } from 'react';
import { pageCommands } from '../../base/editor/pageCommands';
import { kordoL10n } from '../../base/l10n/localizer';
import { hideZoomPopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import classes from './panels.module.css';

const shownFor = 3000;

const zoomTo = (value: string) => () => pageCommands().execCommand('zoomscale', value);

function Indicator({ zoom, timestamp }: { zoom: number; timestamp: number | null }) {
  const [isPointedAt, setPointedAt] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the zoom starts the time anew.
  useEffect(() => {
    if (isPointedAt) return;
    const timer = setTimeout(() => dispatchToStore(hideZoomPopover()), shownFor);
    return () => clearTimeout(timer);
  }, [timestamp, isPointedAt]);
  return (
    <div
      role="status"
      className={classes.zoom}
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
      // The caret stays in the note.
      onMouseDownCapture={event => event.preventDefault()}
    >
      <span>{Math.round(zoom * 100)}%</span>
      <button type="button" aria-label={kordoL10n.t('Zoom out')} onClick={zoomTo('-')}>
        −
      </button>
      <button type="button" aria-label={kordoL10n.t('Zoom in')} onClick={zoomTo('+')}>
        +
      </button>
      <button type="button" onClick={zoomTo('1')}>
        {kordoL10n.t('Zoom reset')}
      </button>
    </div>
  );
}

/** Says for a moment how large the note is shown now. */
export function ZoomIndicator() {
  const { show, zoom, timestamp } = useStoreValue(state => state.zoomPopover);
  return show && <Indicator zoom={zoom} timestamp={timestamp} />;
}
