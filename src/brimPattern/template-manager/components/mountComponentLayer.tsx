/*
 * Draws the layer of the manager's own interface into one element of the page. Mounting may be
 * repeated, since it does nothing while that element is still the one drawn in. After that, the
 * store drives what is shown.
 */
import { type ComponentType, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import type { Mediator } from '../../../common/host/mediator/Mediator';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { ErrorBoundary } from '../../../common/ui/ErrorBoundary';
import { ToastList } from '../../../common/ui/toast/ToastList';
import { cleanupToast, managerStore } from '../app/managerStore';
import { componentElement } from './componentElement';

/**
 * The element that has a root. If it was taken off the page, componentElement returns a new one,
 * and the next mount draws there.
 */
let drawnIn: HTMLElement | undefined;

/** Shows what the active app adds to the page, and the toasts. */
export function mountComponentLayer(mediator: Mediator): void {
  const element = componentElement();
  if (drawnIn === element) return;
  // Set before rendering, so a second call can't make a second root on the same element.
  drawnIn = element;
  const log = getLogger('template.components');
  createRoot(element).render(
    <ErrorBoundary onError={error => log.error('Error Boundary Error', errorText(error))}>
      <ComponentLayer mediator={mediator} />
    </ErrorBoundary>,
  );
}

function ComponentLayer({ mediator }: { mediator: Mediator }) {
  const state = useSyncExternalStore(managerStore.subscribe, managerStore.getState);
  const { activeApp } = state.mediator;
  // Looked up at each render: no active app, or one without a component, leaves just the toasts.
  const AppComponent = activeApp && (mediator.getComponentManager(activeApp) as ComponentType | undefined);
  return (
    <>
      {AppComponent && <AppComponent />}
      <ToastList toasts={state.toast.toasts} cleanup={cleanupToast} />
    </>
  );
}
