import { type ComponentType, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { useStoreValue } from '../../base/store/useStoreValue';
import { features } from '../editor/features';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';
import { KeysAhead } from './KeysAhead';
import { PageMenus } from './PageMenus';

const panels = features.flatMap((feature: EditorFeature) =>
  Object.entries(feature.panels ?? {}).map(([name, panel]) => ({ name, ...panel })),
);

const none = (): false => false;

/**
 * A feature's panel. From its first showing on it stays, to come and go by itself. It waits for its code
 * without `Suspense`, which holds back what has arrived for a third of a second.
 */
function FeaturePanel({ name, isShown, field: fieldOf = none, load }: (typeof panels)[number]) {
  const isWanted = useStoreValue(isShown);
  const field = useStoreValue(fieldOf);
  const [Panel, setPanel] = useState<ComponentType>();
  // Before the next key.
  useLayoutEffect(() => {
    if (!isWanted || Panel) return;
    const keys = field ? new KeysAhead(field) : undefined;
    load().then(
      loaded => {
        const show = () => setPanel(() => loaded);
        if (keys) void keys.giveTo(() => flushSync(show));
        else show();
      },
      error => {
        keys?.end();
        throw error;
      },
    );
    return () => keys?.end();
  }, [isWanted, field, Panel, load]);
  return (
    Panel && (
      <ComponentErrorBoundary name={name} attempt={isWanted}>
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
