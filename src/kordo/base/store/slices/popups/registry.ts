import type { DeferredAction, StoreAction } from '../../../../../common/store/slice';
import { uniqueKey } from '../../../../../common/store/uniqueKey';

interface Opened {
  id: string;
  enabled: boolean;
}

/** An open popup: what its component needs, and whether it shows. */
export type PopupEntry<Content = object> = Content & Opened;
export type PopupEntries<Content = object> = Record<string, PopupEntry<Content>>;

/**
 * Makes the creator of an opening action: it stores the record under a fresh id, and gives the id to the
 * caller, who changes or closes the popup by it.
 */
export function opener<Content = object>(storing: (entry: PopupEntry<Content>) => StoreAction) {
  return (record: Content): DeferredAction<string> =>
    dispatch => {
      const id = uniqueKey();
      dispatch(storing({ ...record, enabled: true, id }));
      return id;
    };
}

/** The entries with one turned off; the very same entries when there is none under the id. */
export function dismissed<Entry extends Opened>(
  entries: Record<string, Entry>,
  id: string,
): Record<string, Entry> {
  const entry = id ? entries[id] : undefined;
  return entry ? { ...entries, [id]: { ...entry, enabled: false } } : entries;
}
