/*
 * Draws the zoom as a percentage between a button for smaller and one for larger. A disabled
 * button is only marked with aria-disabled and still calls its handler, so the handlers must bear
 * clicks at either limit.
 */
import { loc } from '../../../base/l10n/loc';
import { percentage } from '../percentage';
import classes from './preview.module.css';

interface ZoomControlProps {
  zoom: number;
  zoomInEnabled: boolean;
  zoomIn: () => void;
  zoomOutEnabled: boolean;
  zoomOut: () => void;
}

export function ZoomControl({ zoom, zoomInEnabled, zoomIn, zoomOutEnabled, zoomOut }: ZoomControlProps) {
  return (
    <div className={classes.zoom}>
      <button type="button" aria-label={loc.t('Zoom out')} aria-disabled={!zoomOutEnabled} onClick={zoomOut}>
        -
      </button>
      <output>{percentage(zoom)}</output>
      <button type="button" aria-label={loc.t('Zoom in')} aria-disabled={!zoomInEnabled} onClick={zoomIn}>
        +
      </button>
    </div>
  );
}
