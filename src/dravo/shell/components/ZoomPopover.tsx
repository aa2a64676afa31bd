import { useEffect, useState } from 'react';
import { analyticsHelper, zoomCategory } from '../../base/analytics/analytics';
import { pageCommands } from '../../base/host/pageCommands';
import { loc } from '../../base/l10n/loc';
import { hideZoomPopover } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import type { ZoomPopoverState } from '../../base/store/slices/zoomPopover';
import { percentage } from './percentage';

const shownFor = 2000;

/** Tells the zoom for a moment after it has changed, and offers the way back. */
export function ZoomPopover({ zoom, timestamp }: ZoomPopoverState) {
  const [isPointedAt, setPointedAt] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new zoom gets the whole time.
  useEffect(() => {
    if (isPointedAt) return;
    const timer = setTimeout(() => dispatch(hideZoomPopover()), shownFor);
    return () => clearTimeout(timer);
  }, [isPointedAt, timestamp]);
  const reset = () => {
    if (zoom === 1) return;
    analyticsHelper('reset_click', 'command0', zoomCategory());
    pageCommands().execCommand('zoomscale', 1);
  };
  return (
    <div
      className="vq-zoom-popover"
      role="status"
      onMouseEnter={() => setPointedAt(true)}
      onMouseLeave={() => setPointedAt(false)}
    >
      <span>{percentage(zoom)}</span>
      <button
        type="button"
        aria-disabled={zoom === 1}
        onMouseDown={event => event.preventDefault()}
        onClick={reset}
      >
        {loc.t('Zoom reset')}
      </button>
    </div>
  );
}
