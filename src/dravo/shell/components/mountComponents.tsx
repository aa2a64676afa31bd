import { useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import type { Mediator } from '../../../common/host/mediator/Mediator';
import { getLogger } from '../../../common/log/loggers';
import { CounterBadge } from '../../../common/ui/CounterBadge';
import { ErrorBoundary } from '../../../common/ui/ErrorBoundary';
import { ToastList } from '../../../common/ui/toast/ToastList';
import { cleanupToast } from '../../base/store/actions';
import { dispatch, store } from '../../base/store/pageStore';
import { TaskListOverlay } from '../../tasks-comments-templates/tasks/interface/TaskListOverlay';
import type { TasksState } from '../../tasks-comments-templates/tasks/tasksState';
import { HighlightBar } from './HighlightBar';
import { NoteLinkPanel } from './NoteLinkPanel';
import { NotePlaceholder } from './NotePlaceholder';

const cleanup = (id: string) => void dispatch(cleanupToast(id));

/** What the page shows beside the note, all of it from the store. */
function Components({ mediator }: { mediator: Mediator }) {
  const { placeholder, toast, components, client, highlightBar, biDirectionalLink, tasks } =
    useSyncExternalStore(store.subscribe, store.getState);
  const { show, count } = components.counter;
  return (
    <>
      <NotePlaceholder visible={placeholder.visible} margin={client.margin} />
      <ToastList toasts={toast.toasts} cleanup={cleanup} className="toastcontainer" />
      {tasks && <TaskListOverlay {...(tasks as TasksState)} />}
      {highlightBar.visible && <HighlightBar positions={highlightBar.positions} />}
      {mediator.config?.biDiUrl && (
        <NoteLinkPanel
          state={biDirectionalLink}
          url={mediator.config.biDiUrl}
          graphConfig={{ locale: mediator.config.rte?.locale, darkmode: client.darkmode }}
          client={client.client}
          notify={mediator.notify}
        />
      )}
      {show && (
        <CounterBadge
          count={count}
          keyboardHeight={client.margin.keyboardOffset.height}
          onClick={() => mediator.notify('counterClicked', { value: true })}
        />
      )}
    </>
  );
}

export function mountComponents(mediator: Mediator): void {
  const container = document.createElement('vq-components');
  document.body.append(container);
  createRoot(container).render(
    <ErrorBoundary onError={(error, stack) => getLogger().error('Error Boundary Error', stack, error)}>
      <Components mediator={mediator} />
    </ErrorBoundary>,
  );
}
