import { useSyncExternalStore } from 'react';

const listeners = new Set<() => void>();

export function showDark(isDark: boolean): void {
  for (const element of [document.documentElement, document.body]) element.classList.toggle('dark', isDark);
  document.documentElement.dataset.theme = isDark ? 'dark' : 'light';
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Whether the page is dark: by the host's word, or by the system's before the host has said anything. */
export const useIsDark = (): boolean =>
  useSyncExternalStore(subscribe, () => document.documentElement.classList.contains('dark'));
