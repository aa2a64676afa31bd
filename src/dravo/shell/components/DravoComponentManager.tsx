/*
 * Draws the editor's components from the store's state, together with the page's configuration.
 * Most are mounted only while their slice is there or says visible; others are always mounted and
 * get their slice as props.
 */
import { pageCommands } from '../../base/host/pageCommands';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { useStoreValue } from '../../base/store/useStoreValue';
import { TaskListOverlay } from '../../tasks/interface/TaskListOverlay';
import { Comments } from './Comments';
import { HighlightBar } from './HighlightBar';
import { NavbarContainer } from './Navbar';
import { NoteLinkPanel } from './NoteLinkPanel';
import { NotePlaceholder } from './NotePlaceholder';
import { PageMenus } from './PageMenus';
import { PopoverMenuContainer } from './PopoverMenuContainer';
import { ImagePreview } from './preview/ImagePreview';
import { ZoomPopover } from './ZoomPopover';

/**
 * Tested once, when the module loads; on these devices the zoom popover isn't drawn, whatever the
 * store says.
 */
const isPhone = /iphone|android/i.test(navigator.userAgent);

/** Every component of the editor, each from the store's slice of its name; the menus lie on top. */
export function DravoComponentManager() {
  // Selects the whole state, so any change in the store renders this component again.
  const state = useStoreValue(all => all);
  const { placeholder, preview, popoverMenu, navBar, biDirectionalLink, zoomPopover, highlightBar, tasks } =
    state;
  // Read at each render and not subscribed to: a configuration that arrives later shows at the
  // next render. `notify` is passed on as a bare function, so it has to work without its object as
  // `this`.
  const { config = {}, notify } = pageCommands();
  const darkmode = isDarkmodeEnabled(state);
  return (
    <>
      <NotePlaceholder visible={placeholder.visible} user={state.user} isSabrotel={state.client.isSabrotel} />
      {preview && <ImagePreview {...preview} />}
      <PopoverMenuContainer {...popoverMenu} />
      <NavbarContainer {...navBar} />
      {config.biDiUrl && (
        <NoteLinkPanel
          state={biDirectionalLink}
          url={config.biDiUrl}
          graphConfig={{ locale: config.rte?.locale, darkmode }}
          client={config.client ?? config.env?.client}
          notify={notify}
        />
      )}
      {zoomPopover.show && !isPhone && <ZoomPopover {...zoomPopover} />}
      {highlightBar.visible && <HighlightBar positions={highlightBar.positions} darkMode={darkmode} />}
      {tasks && <TaskListOverlay {...tasks} />}
      <Comments />
      <PageMenus />
    </>
  );
}
