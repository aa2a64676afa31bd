import { type ComponentType, Suspense } from 'react';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { ResourcePlaceholder, ResourceRow } from './ResourcePlaceholder';
import { STATE } from './resourceState';
import { type LazyVisibility, withLazyVisibility } from './withLazyVisibility';

/** Draws a resource's own view once the host has its data and the block has been on screen. */
export function whenLoaded(View: ComponentType<NodeViewProps>): ComponentType<NodeViewProps> {
  return withLazyVisibility(function ResourceBlock(block: NodeViewProps & LazyVisibility) {
    const { node, lazyRef, lazyVisible, decorations } = block;
    const isReady = node.attrs.metaexist === true && node.attrs.state === STATE.LOADED;
    const whileFetched = (
      <div className="kordo-block-inner resource-placeholder">
        <ResourceRow node={node} />
      </div>
    );
    const content = isReady ? (
      <Suspense fallback={whileFetched}>
        <View {...block} />
      </Suspense>
    ) : (
      <ResourcePlaceholder {...block} />
    );
    return (
      <>
        <NodeAwareness decorations={decorations} />
        <div ref={lazyRef}>{lazyVisible ? content : <div style={{ height: 37 }} />}</div>
      </>
    );
  });
}
