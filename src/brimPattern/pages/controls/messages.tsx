/*
 * Messages shown in place of templates: one for a search without results, one for a missing
 * connection.
 */
import { cleanSearchText } from '../../gallery/galleryActions';
import { t } from '../../gallery/galleryL10n';
import { Picture, pictures } from '../../looks/pictures';
import classes from './controls.module.css';
import { ButtonType, GalleryButton } from './GalleryButton';

/**
 * Clearing the search text is the way back to the catalogue, so the button needs no handler from
 * the page that shows it.
 */
export const NoSearchResult = () => (
  <div className={classes.message}>
    <Picture svg={pictures.noResult} role="img" aria-label="search" aria-hidden={false} />
    <p>{t('NoSearchResult.heading')}</p>
    <GalleryButton type={ButtonType.UNFILLED_PRIMARY} onClick={() => cleanSearchText()}>
      {t('NoSearchResult.button.clear')}
    </GalleryButton>
  </div>
);

export const OfflineBlock = () => (
  <div className={classes.message}>
    <Picture svg={pictures.offline} />
    <p>{t('NoSearchResult.offLine')}</p>
  </div>
);
