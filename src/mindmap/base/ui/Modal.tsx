/*
 * Shows a frame at an anchor and keeps it in the window. The layout effect places it before the
 * browser paints; window resizes, changes of its own size and drags place it again, and
 * placeInWindow limits each of these positions. Drags write the style directly, so React doesn't
 * render for them.
 */
import { type HTMLAttributes, type PointerEvent, useLayoutEffect, useRef } from 'react';
import classes from './modal.module.css';

export interface ModalProps extends HTMLAttributes<HTMLDivElement> {
  /** Where the frame's top left corner goes. */
  anchorEl?: { getBoundingClientRect(): { left: number; top: number } };
  draggable?: boolean;
}

function placeInWindow(frame: HTMLElement, left: number, top: number): void {
  // The outer max wins if the frame is larger than the window: 1000 in 800 leaves a room of -200,
  // and the frame starts at 0.
  const within = (value: number, room: number) => `${Math.max(0, Math.min(value, room))}px`;
  const { clientWidth } = document.documentElement;
  frame.style.left = within(left, clientWidth - frame.offsetWidth);
  frame.style.top = within(top, window.innerHeight - frame.offsetHeight);
}

/** By the frame only: a press in the content selects and writes. */
function drag(press: PointerEvent<HTMLElement>): void {
  const frame = press.currentTarget;
  if (press.target !== frame || press.button !== 0) return;
  press.preventDefault();
  frame.setPointerCapture(press.pointerId);
  const { offsetLeft, offsetTop } = frame;
  // Distances count from the press, so limits at an edge don't add up to an offset.
  frame.onpointermove = ({ clientX, clientY }) =>
    placeInWindow(frame, offsetLeft + clientX - press.clientX, offsetTop + clientY - press.clientY);
  frame.onlostpointercapture = () => {
    frame.onpointermove = null;
  };
}

/** A panel over the page. It stays within the window, wherever it is put and however it grows. */
export function Modal({ anchorEl, draggable = false, children, ...attributes }: ModalProps) {
  const frame = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = frame.current!;
    const align = () => {
      const { left = 0, top = 0 } = anchorEl?.getBoundingClientRect() ?? {};
      placeInWindow(element, left, top);
    };
    align();
    window.addEventListener('resize', align);
    // Starts from where the frame is now, so growing leaves a dragged frame in place; a window
    // resize takes it back to its anchor.
    const growth = new ResizeObserver(() => placeInWindow(element, element.offsetLeft, element.offsetTop));
    growth.observe(element);
    return () => {
      window.removeEventListener('resize', align);
      growth.disconnect();
    };
  }, [anchorEl]);
  return (
    <div
      {...attributes}
      ref={frame}
      className={`modal-container ${classes.frame} ${draggable ? classes.draggable : ''}`}
      onPointerDown={draggable ? drag : undefined}
    >
      <div id="modal-content" className={classes.content}>
        {children}
      </div>
    </div>
  );
}
