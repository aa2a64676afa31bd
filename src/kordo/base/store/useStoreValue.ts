import { useMemo, useSyncExternalStore } from 'react';
import { editorStore, type StoreState } from './editorStore';

/** Follows one value of the store: the component renders again only when another value comes out. */
export function useStoreValue<Value>(selector: (state: StoreState) => Value): Value {
  // A selector may build its value, so it runs once for each state.
  const read = useMemo(() => {
    let seen: StoreState | undefined;
    let value: Value;
    return () => {
      const state = editorStore.getState();
      if (state !== seen) {
        seen = state;
        value = selector(state);
      }
      return value;
    };
  }, [selector]);
  return useSyncExternalStore(editorStore.subscribe, read);
}
