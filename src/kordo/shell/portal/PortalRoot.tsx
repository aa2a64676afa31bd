import { memo, Suspense } from 'react';
import { createPortal } from 'react-dom';
import { useStoreValue } from '../../base/store/useStoreValue';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import { EmptyNotePlaceholder } from '../placeholder/EmptyNotePlaceholder';
import { ComponentErrorBoundary } from './ComponentErrorBoundary';
import { LoadingSpinner } from './LoadingSpinner';
import { NodeViewErrorBoundary } from './NodeViewErrorBoundary';

const NodeViewPortal = memo(function NodeViewPortal({ record }: { record: NodeViewRecord }) {
  const { component: View, componentProps, options, dom, selected, id: _id, ...block } = record;
  const inline = Boolean(options?.inline);
  return createPortal(
    <NodeViewErrorBoundary inline={inline} selected={selected}>
      <Suspense fallback={<LoadingSpinner inline={inline} />}>
        <View {...block} options={options ?? {}} dom={dom} selected={selected} {...componentProps} />
      </Suspense>
    </NodeViewErrorBoundary>,
    dom,
  );
});

/** Draws the components of all block views, each into the element that the editing view gave the block. */
export function PortalRoot() {
  const views = useStoreValue(state => state.nodeViews.byId);
  return (
    <>
      {Object.values(views).map(record => (
        <NodeViewPortal key={record.id} record={record} />
      ))}
      <ComponentErrorBoundary name="placeholder">
        <EmptyNotePlaceholder />
      </ComponentErrorBoundary>
    </>
  );
}
