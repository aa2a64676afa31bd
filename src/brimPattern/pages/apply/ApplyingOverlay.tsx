import { t } from '../../gallery/galleryL10n';
import { classNames } from '../controls/classNames';
import { Spinner } from '../loading/LoadingView';
import classes from './apply.module.css';

/** Covers the page, or the preview, while a template is made ready for the host. */
export const ApplyingOverlay = ({ extraClass }: { extraClass?: string }) => (
  <div className={classNames(classes.overlay, extraClass)} role="status">
    <Spinner />
    {t('Applying.message')}
  </div>
);
