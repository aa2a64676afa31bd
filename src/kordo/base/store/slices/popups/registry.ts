import type { DeferredAction } from '../../../../../common/store/slice';
import { uniqueKey } from '../../../../../common/store/uniqueKey';

/** An open popup: what its component needs, and whether it shows. */
export interface PopupEntry {
  id: string;
  enabled: boolean;
  [member: string]: any;
}

export type PopupRecord = Record<string, any>;
export type PopupEntries = Record<string, PopupEntry>;

/**
 * Makes the creator of an opening action: it stores the record under a fresh id, with `member` as the
 * payload's one member, and gives the id to the caller, who changes or closes the popup by it.
 */
export function opener(type: string, member: string) {
  return (record: PopupRecord = {}): DeferredAction<string> =>
    dispatch => {
      const id = uniqueKey();
      dispatch({ type, payload: { [member]: { ...record, enabled: true, id } } });
      return id;
    };
}

/** The entries with one turned off; the very same entries when there is none under the id. */
export function dismissed(entries: PopupEntries, id: string): PopupEntries {
  const entry = id ? entries[id] : undefined;
  return entry ? { ...entries, [id]: { ...entry, enabled: false } } : entries;
}
