/*
 * Makes drag providers for pictures and for files that differ only in their selector; both offer
 * the dragged target itself as a resource.
 */
import { matches } from '../base/dom/nodeKinds';
import type { DragProvider } from '../base/drag/DragProvider';

const resourceDrag = (selector: string): DragProvider => ({
  getDraggableTarget: node => (matches(node, selector) ? node : null),
  getDragContentTypes: () => ['RESOURCE'],
  getDraggedNodes: ({ target }) => [target!],
});

export const imageDrag = resourceDrag('.vq-media-image');
export const attachmentDrag = resourceDrag('.vq-media-file');
