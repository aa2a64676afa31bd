/*
 * Tells a component whether the browser reports a connection, and renders it again when that
 * changes.
 */
import { useSyncExternalStore } from 'react';

/**
 * Kept outside the hook so its identity is stable; a new function per render would make React
 * subscribe again.
 */
function follow(listener: () => void) {
  const types = ['online', 'offline'];
  for (const type of types) window.addEventListener(type, listener);
  return () => {
    for (const type of types) window.removeEventListener(type, listener);
  };
}

export const useOnLine = (): boolean => useSyncExternalStore(follow, () => navigator.onLine);
