/*
 * Decides which of the toolbar, the toasts and the counter are drawn, and loads the code of each
 * when it is first needed. The store says what is wanted now, while the configuration can rule out
 * all three.
 */
import { lazy, Suspense, useEffect } from 'react';
import { editorConfig } from '../../base/config/editorConfig';
import { useStoreValue } from '../../base/store/useStoreValue';
import { whenIdle } from '../../base/views/VisibilityObserver';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';
import { hasTopToolbar } from './toolbarRoom';

/**
 * Shared by `lazy` and the early fetch, so that both ask for the same module. `lazy` expects a
 * default export, hence the renaming.
 */
const fetchToolbar = () =>
  import('../toolbar/TopToolbarContainer').then(module => ({ default: module.TopToolbarContainer }));
const TopToolbarContainer = lazy(fetchToolbar);
const ToastContainer = lazy(() => import('./ToastContainer'));
const CharacterCounter = lazy(() => import('./CharacterCounter'));

/** The toolbar, the toasts and the counter. */
export function ComponentsRoot() {
  const { templates, aiWriteMode, topMenuEnabled } = editorConfig.getConfig();
  // Reduced to a boolean, so that a further toast doesn't draw this component again.
  const hasToast = useStoreValue(state => Object.keys(state.toast.toasts).length > 0);
  const hasCounter = useStoreValue(state => Boolean(state.components.counter?.show));
  const hasToolbar = useStoreValue(hasTopToolbar);
  // While the page waits for its first note, whose text it would hold up.
  useEffect(() => {
    // A failure here is dropped: `lazy` calls `fetchToolbar` for itself when the toolbar is drawn,
    // and a failure then reaches the error boundary.
    if (topMenuEnabled) whenIdle(() => fetchToolbar().catch(() => {}));
  }, [topMenuEnabled]);
  if (templates.embedded || aiWriteMode) return null;
  return (
    <>
      {hasToolbar && (
        <ComponentErrorBoundary name="topMenu">
          <Suspense>
            <TopToolbarContainer />
          </Suspense>
        </ComponentErrorBoundary>
      )}
      <Suspense>
        {hasToast && <ToastContainer />}
        {hasCounter && <CharacterCounter />}
      </Suspense>
    </>
  );
}
