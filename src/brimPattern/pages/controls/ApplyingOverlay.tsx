import { t } from '../../shell/galleryL10n';
import classes from './controls.module.css';

/** Covers the page while a template is made ready for the host. */
export function ApplyingOverlay() {
  return (
    <div className={classes.overlay} role="status">
      <span className={classes.spinner} />
      {t('Applying.message')}
    </div>
  );
}
