import { matches } from '../base/dom/nodeKinds';
import type { DragProvider } from '../base/drag/DragProvider';
import { noteUse } from './images/imageSelection';

const resourceDrag = (selector: string): DragProvider => ({
  getDraggableTarget: node => (matches(node, selector) ? node : null),
  getDragContentTypes: () => ['RESOURCE'],
  getDraggedNodes: ({ target }) => [target!],
});

export const imageDrag: DragProvider = {
  ...resourceDrag('.vq-media-image'),
  // Who puts it back and writes on doesn't mean to replace it.
  prepareForDrag: ({ target }) => noteUse(target as HTMLImageElement),
};
export const attachmentDrag = resourceDrag('.vq-media-file');
