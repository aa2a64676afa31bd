import { t } from '../../gallery/galleryL10n';
import { icons } from '../../looks/icons';
import classes from './controls.module.css';
import { IconButton } from './GalleryButton';

/** Turns while the page syncs. */
export const SyncButton = ({ onClick }: { onClick?: () => void }) => (
  <IconButton
    svg={icons.sync}
    label={t('Template.operator.sync')}
    extraClass={classes.sync}
    onClick={onClick}
  />
);
