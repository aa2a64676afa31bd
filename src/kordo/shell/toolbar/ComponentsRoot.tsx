import { lazy, Suspense } from 'react';
import { editorConfig } from '../../base/config/editorConfig';
import { useStoreValue } from '../../base/store/useStoreValue';
import { PageMenus } from '../../base/widgets/PageMenus';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';

const TopToolbar = lazy(() =>
  import('./TopToolbarContainer').then(({ TopToolbarContainer }) => ({ default: TopToolbarContainer })),
);
const ToastContainer = lazy(() => import('../../base/widgets/ToastContainer'));
const CharacterCounter = lazy(() => import('../../base/widgets/CharacterCounter'));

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
          <Suspense>
            <TopToolbar />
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
