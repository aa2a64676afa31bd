import { lazy, Suspense, useLayoutEffect } from 'react';
import { editorConfig } from '../../base/config/editorConfig';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { useStoreValue } from '../../base/store/useStoreValue';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';
import { toolbarHeight } from '../toolbar/toolbarPlace';

const TopToolbarContainer = lazy(() =>
  import('../toolbar/TopToolbarContainer').then(module => ({ default: module.TopToolbarContainer })),
);
const ToastContainer = lazy(() => import('../../base/widgets/ToastContainer'));
const CharacterCounter = lazy(() => import('../../base/widgets/CharacterCounter'));

/** Nothing of the note starts under the toolbar, and the caret never scrolls there. */
function keepRoomAtTop(height: number): void {
  const room = height ? `${height}px` : '';
  document.body.style.paddingTop = room;
  document.documentElement.style.scrollPaddingTop = room;
  getEditorInstance()?.view.setProps({
    scrollThreshold: { top: height, right: 0, bottom: 0, left: 0 },
    scrollMargin: { top: height + 5, right: 5, bottom: 5, left: 5 },
  });
}

/** The note leaves room for the toolbar from the start, and stays where it is when the toolbar comes. */
function TopToolbar() {
  useLayoutEffect(() => {
    keepRoomAtTop(toolbarHeight);
    return () => keepRoomAtTop(0);
  }, []);
  return (
    <Suspense>
      <TopToolbarContainer />
    </Suspense>
  );
}

/** The toolbar, the toasts and the counter. */
export function ComponentsRoot() {
  const { templates, aiWriteMode, topMenuEnabled } = editorConfig.getConfig();
  const hasToast = useStoreValue(state => Object.keys(state.toast.toasts).length > 0);
  const hasCounter = useStoreValue(state => Boolean(state.components.counter?.show));
  const isEditable = useStoreValue(state => state.noteInformation.editable);
  if (templates.embedded || aiWriteMode) return null;
  return (
    <>
      {topMenuEnabled && isEditable && (
        <ComponentErrorBoundary name="topMenu">
          <TopToolbar />
        </ComponentErrorBoundary>
      )}
      <Suspense>
        {hasToast && <ToastContainer />}
        {hasCounter && <CharacterCounter />}
      </Suspense>
    </>
  );
}
