import { type CSSProperties, type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { platform } from '../../base/config/platform';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { missingZoom, noteZoom } from '../../base/geometry/domGeometry';
import { blockAt, selectBlock, setBlockAttrs } from '../../base/views/blockActions';
import type { ResourceBlock as Block } from '../resources/resourceMenuActions';
import { type Corner, draggedWidth, frameAllowance, type PictureSize } from './imageSize';

/** Sets attributes of a picture, and selects it. */
function resizeTo(block: Block, size: object): void {
  if (selectBlock(block) && setBlockAttrs(block, size)) selectBlock(block);
  // Its handles keep the press, which would have brought the keys here.
  block.view.focus();
}

/** Where the frame and the pointer are in the note's own pixels, which are larger or smaller than the window's. */
function withoutZoom({ view }: Block, frame: Element, { x, y }: PointerEvent['nativeEvent']) {
  const zoom = noteZoom();
  const factor = missingZoom(view, zoom) / zoom;
  const { left, top, right, bottom } = frame.getBoundingClientRect();
  return {
    box: { left: left * factor, top: top * factor, right: right * factor, bottom: bottom * factor },
    at: { x: x / zoom, y: y / zoom },
  };
}

/** Corner handles that resize a picture in proportion. A frame shows the size; the note changes at the end. */
export function useCornerResize(
  block: Block,
  size: PictureSize | undefined,
  frame: RefObject<HTMLElement | null>,
) {
  const [resizeFrameStyle, setResizeFrameStyle] = useState<CSSProperties | null>(null);
  const stop = useRef(() => {});
  // biome-ignore lint/correctness/useExhaustiveDependencies: a frame belongs to the node it was drawn for.
  useEffect(() => setResizeFrameStyle(null), [block.node]);
  useEffect(() => () => stop.current(), []);

  const start = (event: PointerEvent, corner: Corner) => {
    const element = frame.current;
    if (!element || !size || !block.view.editable) return;
    event.preventDefault();
    // Another finger may hold a corner already.
    stop.current();
    const cursor = ['top left', 'bottom right'].includes(corner) ? 'nwse-resizing' : 'nesw-resizing';
    const { noteWidth } = pluginKeys.noteWidth.getState(block.view.state) ?? { noteWidth: size.naturalWidth };
    let shown: number | undefined;

    const move = (pointer: globalThis.PointerEvent) => {
      if (!(pointer.buttons & 1)) return end();
      const { box, at } = withoutZoom(block, element, pointer);
      shown = draggedWidth(corner, box, at, size, noteWidth);
      const height = platform.getIsWin() ? (shown * size.naturalHeight) / size.naturalWidth : 'auto';
      const released = corner.endsWith('left')
        ? { left: 'unset', [corner === 'top left' ? 'top' : 'bottom']: 'unset' }
        : {};
      setResizeFrameStyle({ width: shown, height, ...released });
    };
    const end = () => {
      stop.current();
      setResizeFrameStyle(null);
      if (shown === undefined) return;
      const width = String(Math.round(shown - frameAllowance));
      if (width !== String(Number.parseInt(blockAt(block)?.node.attrs.width, 10))) resizeTo(block, { width });
    };
    stop.current = () => {
      document.body.classList.remove(cursor);
      document.body.removeEventListener('pointermove', move);
      window.removeEventListener('pointerup', end);
      stop.current = () => {};
    };
    document.body.classList.add(cursor);
    document.body.addEventListener('pointermove', move);
    window.addEventListener('pointerup', end);
  };

  /** The picture goes back to its own size. */
  const reset = () => {
    const { width, height } = block.node.attrs;
    if (width || height) resizeTo(block, { width: null, height: null });
  };
  return { resizeFrameStyle, start, reset };
}
