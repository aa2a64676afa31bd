/*
 * Reads series and banners from the store into React state, once on mounting and again after each
 * `sync.stop`. The cleanup takes the listener off and raises `isGone`, so a read still under way
 * can't write into a page that has left or moved on to another store.
 */
import { useEffect, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { useGallery } from '../../gallery/galleryContext';
import { type Banner, inOrder, type SeriesRecord } from '../../store/catalogue/catalogueTypes';
import { withTimeout } from '../../store/withTimeout';

export interface ShownCatalogue {
  seriesInfo: SeriesRecord[];
  banners: Banner[];
  /** It is as fresh as the page could get it. */
  isSynced: boolean;
}

const log = getLogger('template.store');

/** The catalogue, at once as the device has it and again after every sync. */
export function useCatalogue(): ShownCatalogue {
  const { store } = useGallery();
  const [catalogue, setCatalogue] = useState<ShownCatalogue>({
    seriesInfo: [],
    banners: [],
    isSynced: false,
  });
  useEffect(() => {
    if (!store) return;
    let isGone = false;
    const read = async () => {
      // Taken before the reads: a sync that ends during them must not mark older lists as fresh.
      // Its event starts another read.
      const isSynced = store.hasSynced;
      try {
        const [series, banners] = await Promise.all([
          store.listAllSeries({ fast: true }),
          store.listAllBanners({ fast: true }),
        ]);
        if (!isGone) setCatalogue({ seriesInfo: inOrder(series), banners, isSynced });
      } catch (error) {
        log.debug('[LIST ALL SERIES ERROR]:', errorText(error));
        // Keeps the lists shown before.
        if (!isGone) setCatalogue(before => ({ ...before, isSynced }));
        throw error;
      }
    };
    // The limit can't cancel the promise it is given. A late read still sets the state when it
    // ends, unless the effect is gone.
    const load = () =>
      void withTimeout(60_000, read()).catch(reason => log.debug('[LIST ALL SERIES TIMEOUT ERROR]:', reason));
    load();
    store.on('sync.stop', load);
    return () => {
      isGone = true;
      store.off('sync.stop', load);
    };
  }, [store]);
  return catalogue;
}
