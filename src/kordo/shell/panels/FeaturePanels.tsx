import { type ComponentType, useEffect, useState } from 'react';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { useStoreValue } from '../../base/store/useStoreValue';
import { features } from '../editor/features';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';
import { PageMenus } from './PageMenus';

const panels = features.flatMap((feature: EditorFeature) =>
  Object.entries(feature.panels ?? {}).map(([name, panel]) => ({ name, ...panel })),
);

/**
 * A feature's panel. From its first showing on it stays, to come and go by itself. It waits for its code
 * without `Suspense`, which holds back what has arrived for a third of a second.
 */
function FeaturePanel({ name, isShown, load }: (typeof panels)[number]) {
  const isWanted = useStoreValue(isShown);
  const [Panel, setPanel] = useState<ComponentType>();
  useEffect(() => {
    if (isWanted && !Panel) load().then(loaded => setPanel(() => loaded));
  }, [isWanted, Panel, load]);
  return (
    Panel && (
      <ComponentErrorBoundary name={name}>
        <Panel />
      </ComponentErrorBoundary>
    )
  );
}

/** The menus, popovers and side bars of all features. */
export function FeaturePanels() {
  return (
    <>
      <ComponentErrorBoundary name="menus">
        <PageMenus />
      </ComponentErrorBoundary>
      {panels.map(panel => (
        <FeaturePanel key={panel.name} {...panel} />
      ))}
    </>
  );
}
