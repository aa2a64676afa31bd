import type { ComponentType } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { refuseStrayDrops } from '../common/dom/refuseStrayDrops';
import '../common/ui/tokens.css';
import { log } from './base/log';
import { announceReady } from './base/notify';
import type { GraphCommandObject } from './host/commands';
import { prepareLayout } from './layout/LayoutWorker';
import { createGraphStore, type GraphStore } from './store/globalStore';
import type { PageSlice } from './store/pageSlice';
import { loadRenderer } from './views/GraphDrawing';
import { GraphErrorBoundary } from './views/GraphErrorBoundary';

/** Starts a graph page: the host can command it from here on, and hears that it is ready. */
export function mountGraphPage(
  slice: PageSlice,
  commands: (store: GraphStore) => GraphCommandObject,
  Page: ComponentType,
): void {
  refuseStrayDrops();
  const store = createGraphStore(slice);
  Object.assign(globalThis, { globalStore: store, VQ: commands(store), log });
  const root = createRoot(document.getElementById('root')!);
  // The views stand before the first command comes.
  flushSync(() =>
    root.render(
      <Provider store={store}>
        <GraphErrorBoundary>
          <Page />
        </GraphErrorBoundary>
      </Provider>,
    ),
  );
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', announceReady);
  else announceReady();
  // What the first drawing needs comes while the host gets its notes together. A failure shows there.
  prepareLayout();
  loadRenderer().catch(() => {});
}
