/*
 * Tells the drag code what can be dragged: pictures and files by themselves, and a table by its
 * handle. From the node under the pointer each provider finds a target, which then becomes the
 * single dragged node.
 */
import { matches } from '../base/dom/nodeKinds';
import { closest } from '../base/dom/walkNodes';
import type { DragProvider } from '../base/drag/DragProvider';

const resourceDrag = (selector: string): DragProvider => ({
  getDraggableTarget: node => (matches(node, selector) ? node : null),
  getDragContentTypes: () => ['RESOURCE'],
  getDraggedNodes: ({ target }) => [target!],
});

export const imageDrag = resourceDrag('.vq-media-image');
export const attachmentDrag = resourceDrag('.vq-media-file');

/** The button in its corner: a click on it selects the table. */
const isTableHandle = (node: Node): boolean => matches(node, '.vq-table-btn');

export const tableDrag: DragProvider = {
  isDraggableHandle: isTableHandle,
  // The handle is what the pointer grabs, but the `vq-table` around it is what moves.
  getDraggableTarget: node => (isTableHandle(node) ? closest(node, 'vq-table') : null),
  getDragContentTypes: () => ['TABLE'],
  // Cells selected before the drag don't stay selected during it.
  prepareForDrag: ({ editor }) => editor?.multirange.clear(),
  getDraggedNodes: ({ target }) => [target!],
  getGhostImage() {
    const ghost = document.createElement('div');
    ghost.className = 'vq-dragdrop-table-ghost';
    return ghost;
  },
};
