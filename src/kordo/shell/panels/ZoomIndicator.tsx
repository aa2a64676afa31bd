/*
 * Shows the current zoom with buttons to change it. The buttons run the page's zoom command and
 * the store's popover state supplies the number; when its time is up, the panel clears that state
 * and disappears.
 */
import { MomentaryPanel } from '../../../common/ui/MomentaryPanel';
import { pageCommands } from '../../base/editor/pageCommands';
import { kordoL10n } from '../../base/l10n/localizer';
import { hideZoomPopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import classes from './panels.module.css';

/**
 * Returns a handler, so the command runs at the click and not while drawing.
 */
const zoomTo = (value: string) => () => pageCommands().execCommand('zoomscale', value);

/** Says for a moment how large the note is shown now. */
export function ZoomIndicator() {
  // `zoom` is a factor: 1.25 is shown as 125%. `timestamp` tells the panel when its 3000
  // milliseconds began.
  const { show, zoom, timestamp } = useStoreValue(state => state.zoomPopover);
  if (!show) return null;
  return (
    <MomentaryPanel
      since={timestamp}
      shownFor={3000}
      onEnd={() => dispatchToStore(hideZoomPopover())}
      className={classes.zoom}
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
    </MomentaryPanel>
  );
}
