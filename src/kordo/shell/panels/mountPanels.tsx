import type { ReactNode } from 'react';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { LazyRoot } from '../../base/views/LazyRoot';
import { lateComponent } from '../../base/views/lateComponent';

const ComponentErrorBoundary = lateComponent(
  async () =>
    (await import(/* webpackChunkName: 'components' */ '../portal/ComponentErrorBoundary'))
      .ComponentErrorBoundary,
);
const ViewProvider = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ '../portal/ViewProvider')).ViewProvider,
);
const ComponentsRoot = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './ComponentsRoot')).ComponentsRoot,
);
const FeaturePanels = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './FeaturePanels')).FeaturePanels,
);

const roots = new Map<string, LazyRoot>();

/** Every variant of the page has `vq-tools`: a layer that it lacks is put there. */
function draw(tag: string, layer: ReactNode): void {
  const tools = document.querySelector('vq-tools') ?? document.body;
  const root =
    roots.get(tag) ??
    new LazyRoot(document.querySelector(tag) ?? tools.appendChild(document.createElement(tag)));
  roots.set(tag, root);
  root.render(
    <ComponentErrorBoundary name={tag}>
      <ViewProvider view={getEditorInstance()?.view ?? null}>{layer}</ViewProvider>
    </ComponentErrorBoundary>,
  );
}

/** Draws what stands above and around the note. */
export function mountPanels(): void {
  draw('vq-panels', <FeaturePanels />);
  draw('vq-components', <ComponentsRoot />);
}
