/*
 * Follows one drag of an image's handle: pointer moves restyle the frame directly, and the store
 * and the kept widths get the size once, when the pointer is let go or cancelled. The listeners
 * are tied to the note's life, so a note that ends in mid-drag clears the flag and the cursor
 * without saving a size.
 */
import type { PointerEvent } from 'react';
import { localStore } from '../../../common/storage/localStore';
import { repairAngle } from '../../base/tree/repairAngle';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { treeContainer } from '../nodeElements';
import { cancelEditNode, resizeImage } from '../store/actions';
import { appStore } from '../store/appStore';
import { imageKey, keepImageWidth } from '../views/imageWidths';

/** Stored while an image is being resized. */
export const resizeFlag = 'userResizeImage';

/** Resizes a node's image for as long as its handle is held. */
export function pullImage(
  press: PointerEvent<HTMLElement>,
  { id, relatedImage: image }: MindMapNode,
  frame: HTMLElement,
  setPulled: (isPulled: boolean) => void,
): void {
  const { life } = appStore.getState();
  const container = treeContainer();
  if (!life || !container || press.button !== 0) return;
  press.preventDefault();
  press.currentTarget.setPointerCapture(press.pointerId);
  // A missing or zero stored side falls back to the frame's size on the screen.
  const natural = [image?.width || frame.offsetWidth, image?.height || frame.offsetHeight] as const;
  // Stays undefined until the first move: a mere press on the handle saves nothing.
  let size: { width: number; height: number } | undefined;

  const onMove = ({ clientX }: { clientX: number }) => {
    localStore.setItem(resizeFlag, 'true');
    container.style.cursor = 'grabbing';
    setPulled(true);
    // The frame's left edge is read anew at each move: with the edge at 100 and the pointer at
    // 340, the wanted width is 240.
    size = repairAngle(clientX - frame.getBoundingClientRect().left, ...natural);
    Object.assign(frame.style, {
      width: `${size.width}px`,
      aspectRatio: `${size.width} / ${size.height}`,
    });
  };
  const release = () => {
    for (const untie of ties) untie();
    localStore.removeItem(resizeFlag);
    container.style.cursor = '';
  };
  const onEnd = () => {
    release();
    setPulled(false);
    if (!size) return;
    keepImageWidth(imageKey(id), size.width);
    appStore.dispatch(resizeImage({ nodeId: id, ...size }));
    appStore.dispatch(cancelEditNode());
  };
  const ties = [
    life.listen(document, 'pointermove', onMove),
    life.listen(document, 'pointerup', onEnd),
    life.listen(document, 'pointercancel', onEnd),
    life.onEnd(release),
  ];
}
