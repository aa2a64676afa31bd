/*
 * Draws the block views' components and the empty note's placeholder in one React tree, while
 * their DOM lies in separate elements. The store's records decide which portals exist, so adding
 * or removing one mounts or unmounts its component. Each block has its own error boundary and
 * Suspense, so one that fails or still loads leaves the others alone.
 */
import { memo, Suspense } from 'react';
import { createPortal } from 'react-dom';
import { useStoreValue } from '../../base/store/useStoreValue';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import { EmptyNotePlaceholder } from '../placeholder/EmptyNotePlaceholder';
import { ComponentErrorBoundary } from './ComponentErrorBoundary';
import classes from './loadingSpinner.module.css';
import { NodeViewErrorBoundary } from './NodeViewErrorBoundary';

/** Stands in a block, or in the text, until its component's code has arrived. */
function LoadingSpinner({ inline }: { inline: boolean }) {
  const Box = inline ? 'span' : 'div';
  return (
    <Box className={inline ? classes.inline : classes.block} aria-hidden="true">
      <svg width="60" height="60" viewBox="0 0 66 66" aria-hidden="true">
        <circle cx="33" cy="33" r="30" fill="none" strokeWidth="6" strokeLinecap="round" />
      </svg>
    </Box>
  );
}

/**
 * Through memo a block is drawn again only for a new record object; changing a record in place
 * wouldn't show.
 */
const NodeViewPortal = memo(function NodeViewPortal({ record }: { record: NodeViewRecord }) {
  // The id is taken out so that it doesn't reach the component with the rest. The componentProps
  // are spread last and win over fields of the same name.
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
