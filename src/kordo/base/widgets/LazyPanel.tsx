import { lazy, Suspense, useState } from 'react';
import type { FeaturePanel } from '../editor/feature';
import { useStoreValue } from '../store/useStoreValue';

/** Draws a feature's panel; its script is fetched when the store first asks for it. */
export function LazyPanel({ isShown, load }: FeaturePanel) {
  const [Panel] = useState(() => lazy(async () => ({ default: await load() })));
  const [wasShown, setWasShown] = useState(false);
  const shows = useStoreValue(isShown);
  if (shows && !wasShown) setWasShown(true);
  return <Suspense>{(shows || wasShown) && <Panel />}</Suspense>;
}
