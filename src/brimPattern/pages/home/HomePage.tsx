/*
 * Lays out the gallery's home page, choosing between one row of controls with a sidebar and a
 * narrow header with tabs below it. The catalogue is read here once and handed to the sidebar and
 * the templates. The chosen tab is kept in local storage, and a link that opened the gallery can
 * change it. The manager of own templates stays mounted on both tabs and is only told whether it
 * is active.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { flushSync } from 'react-dom';
import { localStore } from '../../../common/storage/localStore';
import { isPhone } from '../../gallery/deviceKind';
import { cleanSearchText } from '../../gallery/galleryActions';
import { useGallery, useIsBusinessUser } from '../../gallery/galleryContext';
import { selectSearchText, useGalleryState } from '../../gallery/galleryState';
import { HeaderType, PageHeader } from '../controls/PageHeader';
import { TemplateManagerHost } from '../manager/TemplateManagerHost';
import { useCatalogue } from '../series/useCatalogue';
import classes from './home.module.css';
import { Navbar, NavTabBar } from './Navbar';
import { ownTab, type Tab } from './navTabs';
import { openingLinkOf, openingLinkRule } from './openingLink';
import { SceneTemplates } from './SceneTemplates';
import { SearchField, type SearchHandle } from './SearchField';
import { SeriesSidebar } from './SeriesSidebar';
import { useRefresh } from './useRefresh';

const wide = matchMedia('(min-width: 740px)');

/**
 * Defined once at module level, so React keeps its subscription between renders.
 */
function follow(listener: () => void) {
  wide.addEventListener('change', listener);
  return () => wide.removeEventListener('change', listener);
}

/** The window has room for two columns. A phone on its side stays a phone. */
const useWideLayout = (): boolean => useSyncExternalStore(follow, () => wide.matches && !isPhone);

const tabKey = 'lastActiveNav';
/**
 * Created once per load of the module, so a remounted page uses the same rule instead of a new
 * one.
 */
const followOpeningLink = openingLinkRule();

/** The header, or the search field in its place. */
function NarrowHeader() {
  const hasText = useGalleryState(selectSearchText) !== '';
  // Starts with the field open if a search is already under way, for instance after the window
  // became narrow.
  const [isSearching, setSearching] = useState(hasText);
  const field = useRef<SearchHandle>(null);
  const refresh = useRefresh();
  const search = () => {
    // A phone opens its keyboard only for a focus that is given within the tap.
    flushSync(() => setSearching(true));
    // The field is in the document only because the update above was flushed; without that the ref
    // would still be null.
    field.current?.focus();
  };
  // Clears the text too, or the results would stay filtered with no field to show why.
  const cancel = () => {
    setSearching(false);
    cleanSearchText();
  };
  if (isSearching) return <SearchField ref={field} onCancel={cancel} />;
  return <PageHeader type={HeaderType.LIST} onClickSync={refresh} onClickSearch={search} />;
}

/** The gallery's templates, and the user's own or those of the team. */
export function HomePage() {
  const { pageInfo } = useGallery();
  const catalogue = useCatalogue();
  const { seriesInfo, isSynced } = catalogue;
  const isWide = useWideLayout();
  const own = ownTab(useIsBusinessUser());
  // The stored tab wins over the default, and is read on mount only.
  const [chosen, setChosen] = useState(() => localStore.getItem(tabKey) ?? 'scene-templates');
  const isScene = chosen === 'scene-templates';
  useEffect(
    () => followOpeningLink(seriesInfo, openingLinkOf(location, pageInfo), isSynced, setChosen),
    [seriesInfo, pageInfo, isSynced],
  );

  // Any stored tab other than the scene templates is shown as the tab that fits the current user,
  // so a value saved under another kind of account still leads to a tab that exists.
  const navigation = {
    activeNav: isScene ? chosen : own,
    // Only the user's own switch is stored; a tab set by the opening link goes straight to the
    // state.
    handleNavbarSwitch(tab: Tab) {
      setChosen(tab);
      localStore.setItem(tabKey, tab);
    },
  } as const;
  return (
    <>
      {isWide ? (
        <Navbar {...navigation} />
      ) : (
        <>
          <NarrowHeader />
          <NavTabBar {...navigation} />
        </>
      )}
      <div className={classes.body}>
        {isWide && isScene && (seriesInfo.length > 0 || !isSynced) && (
          <SeriesSidebar seriesInfo={seriesInfo} isLoading={seriesInfo.length === 0} />
        )}
        <main id="scrollWrapper">
          {isScene && <SceneTemplates {...catalogue} isWide={isWide} />}
          <TemplateManagerHost active={!isScene} />
        </main>
      </div>
    </>
  );
}
