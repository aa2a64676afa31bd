import { type ComponentType, lazy, Suspense, useEffect, useLayoutEffect, useState } from 'react';
import { editorConfig } from '../../base/config/editorConfig';
import type { EditorFeature } from '../../base/editor/feature';
import { useStoreValue } from '../../base/store/useStoreValue';
import { PageMenus } from '../../base/widgets/PageMenus';
import { features } from '../editor/features';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';
import { toolbarHeight } from './toolbarPlace';

const TopToolbarContainer = lazy(() =>
  import('./TopToolbarContainer').then(module => ({ default: module.TopToolbarContainer })),
);
const ToastContainer = lazy(() => import('../../base/widgets/ToastContainer'));
const CharacterCounter = lazy(() => import('../../base/widgets/CharacterCounter'));

const shellPanels: NonNullable<EditorFeature['panels']> = {
  formatBar: {
    isShown: state => state.selectMenu.show,
    load: async () => (await import('./FormatBar')).FormatBar,
  },
};

const panels = [{ panels: shellPanels }, ...features].flatMap((feature: EditorFeature) =>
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

/** The note leaves room for the toolbar from the start, and stays where it is when the toolbar comes. */
function TopToolbar() {
  useLayoutEffect(() => {
    document.body.style.paddingTop = toolbarHeight ? `${toolbarHeight}px` : '';
    return () => {
      document.body.style.paddingTop = '';
    };
  }, []);
  return (
    <Suspense>
      <TopToolbarContainer />
    </Suspense>
  );
}

/** What the page draws above and around the note. */
export function ComponentsRoot() {
  const { templates, aiWriteMode, topMenuEnabled } = editorConfig.getConfig();
  const hasToast = useStoreValue(state => Object.keys(state.toast.toasts).length > 0);
  const hasCounter = useStoreValue(state => Boolean(state.components.counter?.show));
  const isEditable = useStoreValue(state => state.noteInformation.editable);
  if (templates.embedded || aiWriteMode) return null;
  return (
    <>
      <ComponentErrorBoundary name="menus">
        <PageMenus />
      </ComponentErrorBoundary>
      {topMenuEnabled && isEditable && (
        <ComponentErrorBoundary name="topMenu">
          <TopToolbar />
        </ComponentErrorBoundary>
      )}
      {panels.map(panel => (
        <FeaturePanel key={panel.name} {...panel} />
      ))}
      <Suspense>
        {hasToast && <ToastContainer />}
        {hasCounter && <CharacterCounter />}
      </Suspense>
    </>
  );
}
