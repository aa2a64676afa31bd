/*
 * Keeps named switches as one JSON object under a single storage entry. Names outside the known
 * list read as false and are never saved. Reading, saving and deleting run inside one guard that
 * logs a failure and returns a fallback, so the parsing has to happen within it too.
 */
import { localStore } from '../../../common/storage/localStore';
import { EditorLogger } from '../log/editorLog';

const log = new EditorLogger('dravo.featureflags');
const entry = 'featureflagsv2';
const known = ['realtimedelay', 'realtimeundo', 'imagepopovermenu', 'undotypebehind', 'tasks', 'darkmode'];

/** A storage that can't be read or written never stops the editor. */
function attempt<Result>(run: () => Result, otherwise: Result): Result {
  try {
    return run();
  } catch (error) {
    log.severe(error);
    return otherwise;
  }
}

/**
 * No entry gives an empty object, and so does a stored null.
 */
const stored = (): Record<string, unknown> => JSON.parse(localStore.getItem(entry) ?? '{}') ?? {};

/** Switches for developers, kept on the device. */
export const featureFlags = {
  read: (name: string): boolean => known.includes(name) && attempt(() => Boolean(stored()[name]), false),

  save(name: string, value: unknown): void {
    if (known.includes(name))
      attempt(() => localStore.setItem(entry, JSON.stringify({ ...stored(), [name]: value })), undefined);
  },

  flush: (): boolean =>
    attempt(() => {
      localStore.removeItem(entry);
      return true;
    }, false),
};
