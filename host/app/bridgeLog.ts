import { useSyncExternalStore } from 'react';

export interface BridgeEntry {
  id: number;
  time: string;
  /** "→" from the host to the page, "←" from the page to the host. */
  direction: '→' | '←';
  name: string;
  detail: string;
}

const kept = 500;
let entries: BridgeEntry[] = [];
let count = 0;
const listeners = new Set<() => void>();

function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value) ?? '';
  } catch {
    return String(value);
  }
}

/** Everything that passes between the host and the page, newest first. */
export function logBridge(direction: BridgeEntry['direction'], name: string, details: unknown[]): void {
  const time = new Date().toISOString().slice(11, 23);
  const detail = details.map(textOf).filter(Boolean).join(', ').slice(0, 20_000);
  count += 1;
  entries = [{ id: count, time, direction, name, detail }, ...entries.slice(0, kept - 1)];
  for (const listener of listeners) listener();
}

export const useBridgeLog = () =>
  useSyncExternalStore(
    listener => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    () => entries,
  );
