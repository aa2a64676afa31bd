import { type ComponentType, useRef } from 'react';
import { createRoot } from 'react-dom/client';
import type { Mediator } from '../../../common/host/mediator/Mediator';
import { getLogger } from '../../../common/log/loggers';
import { ErrorBoundary } from '../../../common/ui/ErrorBoundary';
import { ToastList } from '../../../common/ui/toast/ToastList';
import { EditorComponentContext } from '../../base/components/withEditor';
import type { Editor } from '../../base/editor/Editor';
import { cleanupToast } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { CharacterCounter } from './CharacterCounter';
import { StatusBar } from './StatusBar';
import './components.css';

const cleanup = (id: string) => void dispatch(cleanupToast(id));

function ToastContainer() {
  const { toasts } = useStoreValue(state => state.toast);
  return <ToastList toasts={toasts} cleanup={cleanup} className="toastcontainer" />;
}

/** The active app's own components, and those that the page always has. */
function ComponentRoot({ mediator }: { mediator: Mediator }) {
  // The slice is a new one after every setup, which brings a new editor under the same app's name.
  const { activeApp } = useStoreValue(state => state.mediator);
  const last = useRef<{ AppComponentManager?: ComponentType; editor?: Editor }>({});
  if (activeApp)
    last.current = {
      AppComponentManager: mediator.getComponentManager(activeApp) as ComponentType | undefined,
      editor: mediator.getEditor(activeApp) as Editor | undefined,
    };
  const { AppComponentManager, editor = null } = last.current;
  return (
    <EditorComponentContext value={editor}>
      {AppComponentManager && <AppComponentManager />}
      <ToastContainer />
      <CharacterCounter />
      <StatusBar />
    </EditorComponentContext>
  );
}

/** The page's one layer of components: all that it shows beside the note, and all of it from the store. */
export function mountComponents(mediator: Mediator): void {
  const container = document.createElement('vq-components');
  document.body.append(container);
  createRoot(container).render(
    <ErrorBoundary onError={(error, stack) => getLogger().error('Error Boundary Error', stack, error)}>
      <ComponentRoot mediator={mediator} />
    </ErrorBoundary>,
  );
}
