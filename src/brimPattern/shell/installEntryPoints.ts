/*
 * Offers the host the methods by which it drives the page and turns its calls into changes for
 * `publish`. An accepted configuration goes through `use`, which closes the old store, makes a new
 * one and adjusts the looks of the document. The methods that change a configuration are offered
 * once one has been set. `page.store` holds the current store, which the visibility listener syncs
 * when the page comes back into view.
 */
import { withoutNulls } from '../../common/data/withoutNulls';
import { deployment } from '../../common/deployment';
import { errorText } from '../../common/log/errorText';
import { getLogger } from '../../common/log/loggers';
import { parseJson } from '../../common/text/parseJson';
import { isAndroid, isTablet } from '../gallery/deviceKind';
import { setLoading } from '../gallery/galleryActions';
import type { GalleryContextValue, PageInfo } from '../gallery/galleryContext';
import { galleryL10n } from '../gallery/galleryL10n';
import { type Given, offerToHost, TemplateGalleryBridge } from '../gallery/hostBridge';
import { GalleryTemplateStore } from '../store/catalogue/GalleryTemplateStore';
import type { SetupConfig } from '../store/SetupConfig';

type Publish = (change: Partial<GalleryContextValue>) => void;

const page = globalThis as { store?: GalleryTemplateStore };
const log = getLogger('brimPattern');
/**
 * Takes JSON text or a ready object, and gives undefined when nothing is left, which callers treat
 * as no change.
 */
const read = <Value extends object>(argument: Given<Value>): Value | undefined =>
  withoutNulls(typeof argument === 'string' && argument ? parseJson<Value>(argument) : (argument as Value)) ||
  undefined;

/**
 * Each toggle also clears: a configuration without `darkmode` makes the page light, while one
 * without a locale keeps the language.
 */
function applyLooks({ deviceType, isDualScreenDevice, darkmode, rte }: SetupConfig): void {
  const { classList } = document.body;
  classList.toggle('foldable', deviceType === 'foldable' || isDualScreenDevice === true);
  classList.toggle('tablet', isTablet);
  classList.toggle('darkMode', darkmode === true);
  document.documentElement.dataset.theme = darkmode === true ? 'dark' : 'light';
  if (rte?.locale) galleryL10n.setLocale(rte.locale);
}

/** Gives the host's object the operations by which it drives the page, and says that the page is there. */
export function installEntryPoints(publish: Publish): void {
  // A host may change one thing about what it last set.
  let config: SetupConfig = {};

  const use = (next?: SetupConfig): void => {
    if (!next) return;
    // Replaces the configuration as a whole. Callers that change one field must spread the old
    // one, as `updateAccountType` does.
    config = next;
    page.store?.close();
    const store = new GalleryTemplateStore(config, setLoading);
    store.markSyncing('brimSyncing');
    page.store = store;
    applyLooks(config);
    publish({ config, store });
    offerToHost(afterSetup);
  };

  const afterSetup = {
    updateConfig(argument: Given<SetupConfig>) {
      log.debug('Update config: ');
      use(read(argument));
    },
    updateAccountType(accountType?: string) {
      if (accountType) use({ ...config, user: { ...config.user, accountType } });
    },
    onDualScreenChange(value?: unknown) {
      log.debug('onDualScreenChange: ', value);
      // The call itself means two screens; `value` is just logged.
      use({ ...config, isDualScreenDevice: true });
    },
  };

  offerToHost({
    setup(argument: Given<SetupConfig>) {
      try {
        use(read(argument));
      } catch (error) {
        log.error('[SETUP FAILED]:', errorText(error));
      }
    },
    setBottomBarHeight(height?: unknown) {
      log.debug('bottomBarHeight: ', height);
      // `height` is logged and doesn't enter the result. At a pixel ratio of 3 this gives 18px on
      // Android and 6px elsewhere.
      const offset = devicePixelRatio * (isAndroid ? 6 : 2);
      document.documentElement.style.setProperty('--bottomBarOffsetTop', `${offset}px`);
    },
    setPageInfo(argument: Given<PageInfo>) {
      try {
        const pageInfo = read(argument);
        // A copy: the same information again opens a closed preview again.
        if (pageInfo) publish({ pageInfo: { ...pageInfo } });
      } catch (error) {
        log.error('page information not read', errorText(error));
      }
    },
  });
  // A developer's page has no host to set it up.
  if (process.env.NODE_ENV === 'development')
    use({
      env: { client: 'ios' },
      rte: { locale: 'zh_CN' },
      user: { userID: 1, serviceHost: deployment.serviceHost },
    });
  // Comes after the methods are offered, since the host may call `setup` as soon as it hears this.
  TemplateGalleryBridge.notify('ready');
  document.addEventListener('visibilitychange', () => {
    // The store is looked up at the time of the event, because each setup replaces it.
    if (document.visibilityState === 'visible') page.store?.activateSync(true);
  });
}
