import { type ComponentType, useEffect, useState, useSyncExternalStore } from 'react';
import { ToastList } from '../../common/ui/toast/ToastList';
import { ApplyingOverlay } from '../pages/controls/ApplyingOverlay';
import { HomePage } from '../pages/home/HomePage';
import { MoreTemplatesPage } from '../pages/home/MoreTemplatesPage';
import { SubseriesPage } from '../pages/home/SubseriesPage';
import { NuxTemplates } from '../pages/newUser/NuxTemplates';
import { TemplatePreviewPage } from '../pages/preview/TemplatePreviewPage';
import { GalleryContext, type GalleryContextValue } from './galleryContext';
import { removeMessage, useGalleryState } from './galleryState';
import { installEntryPoints } from './installEntryPoints';

/** A view of the gallery by its address: the host opens each in a web view of its own. */
const pages: Record<string, ComponentType> = {
  '#/preview': TemplatePreviewPage,
  '#/subseries': SubseriesPage,
  '#/more-templates': MoreTemplatesPage,
};

function followHash(listener: () => void) {
  window.addEventListener('hashchange', listener);
  return () => window.removeEventListener('hashchange', listener);
}

export function GalleryApp() {
  const [context, setContext] = useState<GalleryContextValue>({ pageInfo: {} });
  useEffect(() => installEntryPoints(change => setContext(before => ({ ...before, ...change }))), []);
  const hash = useSyncExternalStore(followHash, () => location.hash);
  const isApplying = useGalleryState(({ applying }) => applying.applyingStatus);
  const isJourney = context.config?.templates?.nux === true;
  const Page = pages[hash.split('?')[0]] ?? (isJourney ? NuxTemplates : HomePage);
  return (
    <GalleryContext value={context}>
      <div className="App">
        <Page />
      </div>
      {isApplying && <ApplyingOverlay />}
      <GalleryToasts />
    </GalleryContext>
  );
}

function GalleryToasts() {
  // One at a time: the next comes when this one has gone.
  const message = useGalleryState(state => state.message.messages[0]);
  const id = message && `${message.timestamp} ${message.message}`;
  const type = message?.level === 'MessageLevel_ERROR' ? 'error' : 'success';
  return (
    <ToastList
      toasts={message ? { [id]: { id, type, messageText: message.message, timeout: 4 } } : {}}
      cleanup={() => removeMessage(message)}
      edge="top"
      styledTypes
    />
  );
}
