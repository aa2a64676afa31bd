import { type ComponentType, useReducer } from 'react';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { ResourcePlaceholder } from './ResourcePlaceholder';
import { STATE } from './resourceState';
import { type LazyVisibility, withLazyVisibility } from './withLazyVisibility';

/** Draws a resource's own view once the host has its data and the block has been on screen. */
export function whenLoaded(View: ComponentType<NodeViewProps>): ComponentType<NodeViewProps> {
  return withLazyVisibility(function ResourceBlock(block: NodeViewProps & LazyVisibility) {
    const { node, view, getPos, lazyRef, lazyVisible, decorations } = block;
    const [, redraw] = useReducer((count: number) => count + 1, 0);
    // Who is naming it, or writing a memo, goes on when the host fetches it anew.
    const isWritten = () => {
      const field = document.activeElement;
      return field?.localName === 'input' && !!view.nodeDOM(getPos() ?? -1)?.contains(field);
    };
    const isReady = (node.attrs.metaexist === true && node.attrs.state === STATE.LOADED) || isWritten();
    const content = isReady ? <View {...block} /> : <ResourcePlaceholder {...block} />;
    return (
      <>
        <NodeAwareness decorations={decorations} />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: hears of the end of a field within. */}
        <div ref={lazyRef} onBlur={redraw}>
          {lazyVisible ? content : <div className="resource-unseen" />}
        </div>
      </>
    );
  });
}
