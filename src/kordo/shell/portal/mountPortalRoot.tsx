import type { EditorView } from 'prosemirror-view';
import { LazyRoot } from '../../base/views/LazyRoot';
import { lateComponent } from '../../base/views/lateComponent';

const PortalRoot = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './PortalRoot')).PortalRoot,
);
const ViewProvider = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './ViewProvider')).ViewProvider,
);

let root: LazyRoot | undefined;

/** Gives all block views' components one tree, and with it the editing view. */
export function mountPortalRoot(view: EditorView): void {
  root ??= new LazyRoot(document.body.appendChild(document.createElement('vq-portalhost')));
  root.render(
    <ViewProvider view={view}>
      <PortalRoot />
    </ViewProvider>,
  );
}
