/*
 * Shows the zoom as a percentage in a panel that hides itself through the store when its time is
 * over. The button sets the zoom back to 1 through the page's commands.
 */
import { MomentaryPanel } from '../../../common/ui/MomentaryPanel';
import { analyticsHelper, zoomCategory } from '../../base/analytics/analytics';
import { pageCommands } from '../../base/host/pageCommands';
import { loc } from '../../base/l10n/loc';
import { hideZoomPopover } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import type { ZoomPopoverState } from '../../base/store/slices/zoomPopover';
import { percentage } from './percentage';

/** Tells the zoom for a moment after it has changed, and offers the way back. */
export function ZoomPopover({ zoom, timestamp }: ZoomPopoverState) {
  const reset = () => {
    // The button is only marked with aria-disabled and still takes clicks; at 1 this keeps them
    // from being reported or sent as a command.
    if (zoom === 1) return;
    analyticsHelper('reset_click', 'command0', zoomCategory());
    pageCommands().execCommand('zoomscale', 1);
  };
  return (
    <MomentaryPanel
      since={timestamp}
      shownFor={2000}
      onEnd={() => dispatch(hideZoomPopover())}
      className="vq-zoom-popover"
    >
      <span>{percentage(zoom)}</span>
      <button type="button" aria-disabled={zoom === 1} onClick={reset}>
        {loc.t('Zoom reset')}
      </button>
    </MomentaryPanel>
  );
}
