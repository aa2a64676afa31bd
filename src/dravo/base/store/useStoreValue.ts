import { useSyncExternalStore } from 'react';
import { type PageState, store } from './pageStore';

/** Draws the component again when what it picks from the page's store is another value. */
export const useStoreValue = <Value>(pick: (state: PageState) => Value): Value =>
  useSyncExternalStore(store.subscribe, () => pick(store.getState()));
