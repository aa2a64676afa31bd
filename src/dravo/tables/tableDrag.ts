/*
 * Lets a table be dragged by its corner button: the handle leads to the closest vq-table, which is
 * dragged as one node behind an empty ghost element, once the editor's multirange has been
 * cleared.
 */
import { matches } from '../base/dom/nodeKinds';
import { closest } from '../base/dom/walkNodes';
import type { DragProvider } from '../base/drag/DragProvider';

/** The button in its corner: a click on it selects the table. */
const isTableHandle = (node: Node): boolean => matches(node, '.vq-table-btn');

export const tableDrag: DragProvider = {
  isDraggableHandle: isTableHandle,
  getDraggableTarget: node => (isTableHandle(node) ? closest(node, 'vq-table') : null),
  getDragContentTypes: () => ['TABLE'],
  // Without an editor there is nothing to clear.
  prepareForDrag: ({ editor }) => editor?.multirange.clear(),
  getDraggedNodes: ({ target }) => [target!],
  getGhostImage() {
    const ghost = document.createElement('div');
    ghost.className = 'vq-dragdrop-table-ghost';
    return ghost;
  },
};
