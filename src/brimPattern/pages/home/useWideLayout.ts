import { useSyncExternalStore } from 'react';

const wide = matchMedia('(min-width: 740px)');

function follow(listener: () => void) {
  wide.addEventListener('change', listener);
  return () => wide.removeEventListener('change', listener);
}

/** The window has room for two columns. */
export const useWideLayout = (): boolean => useSyncExternalStore(follow, () => wide.matches);
