/*
 * Provides the tabs that switch between the gallery's templates and the user's own, and the wide
 * row that puts them between the search bar and a close button. Both read the user from the
 * gallery's configuration and show less when there is none.
 */
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { isInTabBar, useGallery, useIsBusinessUser } from '../../gallery/galleryContext';
import { t } from '../../gallery/galleryL10n';
import { closeGallery } from '../../gallery/hostBridge';
import { IconButton } from '../controls/GalleryButton';
import classes from './navigation.module.css';
import { navTabs, ownTab, type Tab } from './navTabs';
import { SearchBar } from './SearchField';

interface NavProps {
  activeNav: Tab;
  handleNavbarSwitch: (tab: Tab) => void;
}

export function NavTabBar({ activeNav, handleNavbarSwitch }: NavProps) {
  const { config } = useGallery();
  // Runs before the early return because it calls a hook. Of all known tabs, only the scene
  // templates and the one for this kind of user pass the filter.
  const shown = ['scene-templates', ownTab(useIsBusinessUser())];
  // Without a user there are no own templates to switch to.
  if (!config?.user) return null;
  return (
    <div className={classes.tabs} role="tablist">
      {navTabs
        .filter(({ id }) => shown.includes(id))
        .map(({ id, label }) => (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={id === activeNav}
            onClick={() => id !== activeNav && handleNavbarSwitch(id)}
          >
            {t(label)}
          </button>
        ))}
    </div>
  );
}

/** The home page's one row of controls, where the window is wide. */
export function Navbar(props: NavProps) {
  const { user, env } = useGallery().config ?? {};
  // A user with a business id can close the gallery anywhere. Others can't on the `win` client or
  // inside the tab bar: without a business id, `win` gives no button, while another client outside
  // the tab bar gives one.
  const canClose = user && (user.businessID || (env?.client !== 'win' && !isInTabBar()));
  return (
    <header className={classes.navbar}>
      <SearchBar />
      <NavTabBar {...props} />
      <div className={classes.end}>
        {canClose && (
          <IconButton svg={commonIcons.close} label={t('Template.operator.close')} onClick={closeGallery} />
        )}
      </div>
    </header>
  );
}
