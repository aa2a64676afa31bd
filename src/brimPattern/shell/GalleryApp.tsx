/*
 * Puts the gallery together: it picks a page by the address's hash and lays the modal, the menus
 * and the overlays around it. `installEntryPoints` reports what the host sets up, which is merged
 * into the context that the parts read. Page, modal and menus stand inside the error boundary; the
 * applying overlay, messages and tooltips stand outside and outlast a page that fails to draw.
 */
import { type ComponentType, lazy, Suspense, useEffect, useState, useSyncExternalStore } from 'react';
import { errorText } from '../../common/log/errorText';
import { getLogger } from '../../common/log/loggers';
import { ErrorBoundary } from '../../common/ui/ErrorBoundary';
import { GalleryContext, type GalleryContextValue } from '../gallery/galleryContext';
import { useGalleryState } from '../gallery/galleryState';
import { Modal } from '../gallery/modalsSlice';
import { ApplyingOverlay } from '../pages/apply/ApplyingOverlay';
import { ApplyPopup } from '../pages/apply/ApplyPopup';
import { HomePage } from '../pages/home/HomePage';
import { ContextMenus } from '../pages/layers/ContextMenus';
import { PreviewModal } from '../pages/layers/PreviewModal';
import { ToastQueue } from '../pages/layers/ToastQueue';
import { TooltipLayer } from '../pages/layers/TooltipLayer';
import { LoadingView } from '../pages/loading/LoadingView';
import { NuxTemplates } from '../pages/newUser/NuxTemplates';
import { PreviewRoute } from '../pages/preview/PreviewRoute';
import { installEntryPoints } from './installEntryPoints';

/** A view of the gallery by its address: the host opens each in a web view of its own. */
const pages: Record<string, ComponentType> = {
  '#/preview': PreviewRoute,
  '#/subseries': lazy(() => import('../pages/series/SubseriesPage')),
  '#/more-templates': lazy(() => import('../pages/series/MoreTemplatesPage')),
};

/**
 * Kept outside the component so that its identity is stable. With a new function at every render
 * React would subscribe again each time.
 */
function followHash(listener: () => void) {
  window.addEventListener('hashchange', listener);
  return () => window.removeEventListener('hashchange', listener);
}

export function GalleryApp() {
  const [context, setContext] = useState<GalleryContextValue>({ pageInfo: {} });
  // Each change is partial: a setup brings `config` and `store`, and the `pageInfo` from before
  // stays.
  useEffect(() => installEntryPoints(change => setContext(before => ({ ...before, ...change }))), []);
  // `#/preview?id=1` gives `#/preview`; what follows the question mark doesn't choose the page.
  const [route] = useSyncExternalStore(followHash, () => location.hash).split('?');
  const isApplying = useGalleryState(({ applying }) => applying.applyingStatus);
  // Takes the page out of reach of focus and clicks while a modal or the overlay lies on it.
  const isCovered = useGalleryState(({ modals }) => modals.activeModal !== Modal.none) || isApplying;
  const applyPopup = useGalleryState(({ applyPopupMenu }) => applyPopupMenu);
  // Part of the boundary's key. A retry turns `#/subseries 0` into `#/subseries 1`, which mounts
  // the contents anew without the error; a change of route does the same.
  const [attempt, setAttempt] = useState(0);
  const Page = pages[route] ?? (context.config?.templates?.nux ? NuxTemplates : HomePage);
  return (
    <GalleryContext value={context}>
      <ErrorBoundary
        key={`${route} ${attempt}`}
        onError={error => getLogger('brimPattern').error('page not drawn', errorText(error))}
        fallback={
          <LoadingView extraClass="App" isRetry isCancelable onClick={() => setAttempt(attempt + 1)} />
        }
      >
        <div className="App" inert={isCovered} aria-hidden={isCovered}>
          <Suspense>
            <Page />
          </Suspense>
        </div>
        <PreviewModal />
        <ApplyPopup {...applyPopup} />
        <ContextMenus />
      </ErrorBoundary>
      {isApplying && <ApplyingOverlay />}
      <ToastQueue />
      <TooltipLayer />
    </GalleryContext>
  );
}
