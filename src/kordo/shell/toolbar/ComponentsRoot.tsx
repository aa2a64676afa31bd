import { lazy, Suspense } from 'react';
import { editorConfig } from '../../base/config/editorConfig';
import { useStoreValue } from '../../base/store/useStoreValue';
import { PageMenus } from '../../base/widgets/PageMenus';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';

const ToastContainer = lazy(() => import('../../base/widgets/ToastContainer'));
const CharacterCounter = lazy(() => import('../../base/widgets/CharacterCounter'));

/** What the page draws above and around the note. */
export function ComponentsRoot() {
  const { templates, aiWriteMode } = editorConfig.getConfig();
  const hasToast = useStoreValue(state => Object.keys(state.toast.toasts).length > 0);
  const hasCounter = useStoreValue(state => Boolean(state.components.counter?.show));
  if (templates.embedded || aiWriteMode) return null;
  return (
    <>
      <ComponentErrorBoundary name="menus">
        <PageMenus />
      </ComponentErrorBoundary>
      <Suspense>
        {hasToast && <ToastContainer />}
        {hasCounter && <CharacterCounter />}
      </Suspense>
    </>
  );
}
