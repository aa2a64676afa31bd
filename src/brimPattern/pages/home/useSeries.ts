/*
 * Holds the store's series as React state, sorted by `order`: loaded once the store is there and
 * again at its every 'change'. The list starts empty, and a load that fails is only logged, so the
 * last list stays.
 */
import { useEffect, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { useGallery } from '../../shell/galleryContext';
import type { SeriesRecord } from '../../store/catalogue/catalogueTypes';

/** The catalogue by series, at once as the device has it and again whenever it changes. */
export function useSeries(): SeriesRecord[] {
  const { store } = useGallery();
  const [series, setSeries] = useState<SeriesRecord[]>([]);
  useEffect(() => {
    if (!store) return;
    const load = () =>
      store.listAllSeries({ fast: true }).then(
        found => setSeries(found.sort((a, b) => a.order - b.order)),
        error => getLogger('template.store').debug('[LIST ALL SERIES ERROR]:', errorText(error)),
      );
    load();
    store.on('change', load);
    return () => store.off('change', load);
  }, [store]);
  return series;
}
