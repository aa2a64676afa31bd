import { lazy, Suspense } from 'react';
import { editorConfig } from '../../base/config/editorConfig';
import { useStoreValue } from '../../base/store/useStoreValue';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';
import { hasTopToolbar } from './toolbarRoom';

const TopToolbarContainer = lazy(() =>
  import('../toolbar/TopToolbarContainer').then(module => ({ default: module.TopToolbarContainer })),
);
const ToastContainer = lazy(() => import('./ToastContainer'));
const CharacterCounter = lazy(() => import('./CharacterCounter'));

/** The toolbar, the toasts and the counter. */
export function ComponentsRoot() {
  const { templates, aiWriteMode } = editorConfig.getConfig();
  const hasToast = useStoreValue(state => Object.keys(state.toast.toasts).length > 0);
  const hasCounter = useStoreValue(state => Boolean(state.components.counter?.show));
  const hasToolbar = useStoreValue(hasTopToolbar);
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
