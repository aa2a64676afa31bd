import type { SetupConfig } from '../../common/host/mediator/MediatorApp';
import { errorText } from '../../common/log/errorText';
import { getLogger } from '../../common/log/loggers';
import { parseJson } from '../../common/text/parseJson';
import { GalleryTemplateStore } from '../store/catalogue/GalleryTemplateStore';
import { isAndroid, isTablet } from './deviceKind';
import type { GalleryContextValue } from './galleryContext';
import { galleryL10n } from './galleryL10n';
import { setLoading } from './galleryState';
import { notifyHost } from './hostBridge';

type Publish = (change: Partial<GalleryContextValue>) => void;

const page = globalThis as unknown as {
  brimPattern?: Record<string, unknown>;
  store?: GalleryTemplateStore;
};
const log = getLogger('brimPattern');
const read = (argument: unknown): any =>
  typeof argument === 'string' && argument ? parseJson(argument) : argument;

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
  page.brimPattern ??= {};
  const host = page.brimPattern;
  // A host may change one thing about what it last set.
  let config: SetupConfig = {};

  const use = (next: SetupConfig): void => {
    config = next;
    page.store?.deactivateSync();
    const store = new GalleryTemplateStore(config, setLoading);
    const { classList } = document.body;
    classList.remove('brimSyncing');
    store.on('sync.start', () => classList.add('brimSyncing'));
    store.on('sync.stop', () => setTimeout(() => classList.remove('brimSyncing'), 3000));
    page.store = store;
    applyLooks(config);
    publish({ config, store });
  };

  const afterSetup = {
    updateConfig(argument: unknown) {
      if (argument) use(read(argument));
    },
    updateAccountType(accountType?: string) {
      if (accountType) use({ ...config, user: { ...config.user, accountType } });
    },
    onDualScreenChange: () => use({ ...config, isDualScreenDevice: true }),
  };

  Object.assign(host, {
    setup(argument: unknown) {
      try {
        const given = read(argument);
        if (!given) return;
        use(given);
        Object.assign(host, afterSetup);
      } catch (error) {
        log.error('[SETUP FAILED]:', errorText(error));
      }
    },
    setBottomBarHeight() {
      const offset = devicePixelRatio * (isAndroid ? 6 : 2);
      document.documentElement.style.setProperty('--bottomBarOffsetTop', `${offset}px`);
    },
    setPageInfo(argument: unknown) {
      try {
        const pageInfo = read(argument);
        if (pageInfo) publish({ pageInfo });
      } catch (error) {
        log.error('page information not read', errorText(error));
      }
    },
  });
  notifyHost('ready');
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') page.store?.activateSync(true);
  });
}
