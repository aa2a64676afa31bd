/*
 * Draws the bar at the top of a page in one of two forms. The preview form shows the given title
 * and leaves its actions to the caller; the list form has a fixed title, closes the gallery itself
 * and offers sync and search.
 */
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { isInTabBar } from '../../gallery/galleryContext';
import { t } from '../../gallery/galleryL10n';
import { closeGallery } from '../../gallery/hostBridge';
import { icons } from '../../looks/icons';
import { SpriteIcon } from '../../looks/SpriteIcon';
import classes from './controls.module.css';
import { IconButton } from './GalleryButton';
import { SyncButton } from './SyncButton';

export const HeaderType = { LIST: 0, PREVIEW: 1 } as const;

/**
 * Which callbacks matter depends on the form: back and apply are read for a preview, sync and
 * search for a list.
 */
interface PageHeaderProps {
  type: (typeof HeaderType)[keyof typeof HeaderType];
  title?: string;
  onClickSync?: () => void;
  onClickSearch?: () => void;
  onClickBack?: () => void;
  onClickApply?: () => void;
}

export function PageHeader({
  type,
  title,
  onClickSync,
  onClickSearch,
  onClickBack,
  onClickApply,
}: PageHeaderProps) {
  const back = t('Template.operator.back');
  // The apply button exists only if a handler for it is passed, so a preview without one shows
  // just back and title.
  if (type === HeaderType.PREVIEW)
    return (
      <header className={classes.header}>
        <IconButton svg={icons.back} label={back} onClick={onClickBack} />
        <h1>{title}</h1>
        <div className={classes.headerEnd}>
          {onClickApply && (
            <button type="button" className={classes.apply} onClick={onClickApply}>
              {t('Template.operator.apply')}
            </button>
          )}
        </div>
      </header>
    );
  // The passed title and back handler have no effect from here on.
  return (
    <header className={classes.header}>
      <button type="button" className={classes.back} aria-label={back} onClick={closeGallery}>
        {!isInTabBar() && (
          <>
            <SpriteIcon svg={icons.back} size={22} />
            {back}
          </>
        )}
      </button>
      <h1>{t('Template.operator.title')}</h1>
      <div className={classes.headerEnd}>
        <SyncButton onClick={onClickSync} />
        <IconButton svg={commonIcons.search} label={t('Navbar.search.templates')} onClick={onClickSearch} />
      </div>
    </header>
  );
}
