import { type ComponentType, lazy, Suspense, useRef } from 'react';
import type { StoreState } from '../store/editorStore';
import { useStoreValue } from '../store/useStoreValue';

/** A panel whose script is fetched when the store first asks for it. */
export function lazyPanel(
  isNeeded: (state: StoreState) => boolean,
  load: () => Promise<ComponentType>,
): ComponentType {
  const Panel = lazy(async () => ({ default: await load() }));
  return function LazyPanel() {
    const wasNeeded = useRef(false);
    wasNeeded.current ||= useStoreValue(isNeeded);
    if (!wasNeeded.current) return null;
    return (
      <Suspense>
        <Panel />
      </Suspense>
    );
  };
}
