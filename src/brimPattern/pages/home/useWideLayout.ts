import { useSyncExternalStore } from 'react';
import { isPhone } from '../../gallery/deviceKind';

const wide = matchMedia('(min-width: 740px)');

function follow(listener: () => void) {
  wide.addEventListener('change', listener);
  return () => wide.removeEventListener('change', listener);
}

/** The window has room for two columns. A phone on its side stays a phone. */
export const useWideLayout = (): boolean => useSyncExternalStore(follow, () => wide.matches && !isPhone);
