/*
 * Draws a scrollbar and edge shadows for a table wider than its visible part, and turns wheel and
 * mouse input into calls of the table's scroll handlers. It keeps no scroll position itself: thumb
 * and shadows are reckoned from the scroll prop at each render. The wheel listener stays on the
 * body while the component is mounted, the mouse listeners only during a drag.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { noteZoom, rectInWindow } from '../../../base/geometry/domGeometry';
import type { ScrollFigures, TableFrame } from '../frame/TableFrame';
import { classes, join } from './tableClasses';

/** How far a shadow takes to appear. */
const shadowReach = 40;

/**
 * Opacities from 0 to 1: a scrollLeft of 10 gives 0.25 on the left, and 40 or more gives 1.
 */
const shadowsOf = ({ scrollLeft, scrollWidth, offsetWidth }: ScrollFigures) => ({
  left: Math.min(1, scrollLeft / shadowReach),
  right: Math.min(1, Math.max(0, scrollWidth - offsetWidth - scrollLeft) / shadowReach),
});

interface Props {
  table: Pick<TableFrame, 'handleScrollDelta' | 'handleScrollTarget' | 'container'>;
  scroll: ScrollFigures;
  printMode: boolean;
}

/** The bar by which a wide table is scrolled, and the shadows over what is out of sight. */
export function ScrollAdornments({ table, scroll, printMode }: Props) {
  const { scrollLeft, scrollWidth, offsetWidth } = scroll;
  const [scrollDragging, setScrollDragging] = useState(false);
  const bar = useRef<HTMLDivElement>(null);
  // Ends the drag that is under way, or does nothing. Unmounting calls it, so that the body keeps
  // neither the class nor the listeners.
  const endDrag = useRef(() => {});
  const ratio = offsetWidth / scrollWidth;
  // The table's outer border may stick out by a pixel.
  const overflows = scrollWidth - offsetWidth > 1 && !printMode;

  const handleScrollWheel = useEffectEvent((event: WheelEvent) => {
    const { target, deltaX, deltaY } = event;
    if (!(target instanceof Node) || !deltaX || !overflows) return;
    if (!table.container.contains(target) && !bar.current?.contains(target)) return;
    table.handleScrollDelta(deltaX);
    // A mostly vertical gesture still moves the table sideways, but the page may scroll with it.
    // This call needs the listener to be registered as not passive.
    if (Math.abs(deltaX) >= Math.abs(deltaY)) event.preventDefault();
  });
  useEffect(() => {
    const listen = (event: WheelEvent) => handleScrollWheel(event);
    document.body.addEventListener('wheel', listen, { passive: false });
    return () => {
      document.body.removeEventListener('wheel', listen);
      endDrag.current();
    };
  }, []);

  if (!overflows) return null;
  // With 400 of 1000 pixels visible the thumb is 160 wide and can travel 240; a scrollLeft of 300
  // out of 600 puts it at 120. The return above keeps the divisor from being zero.
  const thumb = ratio * offsetWidth;
  const travel = offsetWidth - thumb;
  const left = (scrollLeft / (scrollWidth - offsetWidth)) * travel;
  const shadows = shadowsOf(scroll);

  const zoom = noteZoom();

  // A drag keeps the zoom and travel of the render it began in. The target is a fraction of the
  // travel and isn't clamped here, so a pointer beyond the bar gives less than 0 or more than 1.
  const handleScrollDragStart = (x: number) => {
    const start = x / zoom - left;
    const handleScrollDragMove = (event: MouseEvent) => {
      // The button may have been released outside the window, where no mouseup arrived; the next
      // move then ends the drag.
      if (event.buttons & 1) table.handleScrollTarget((event.clientX / zoom - start) / travel);
      else handleScrollDragEnd();
    };
    const handleScrollDragEnd = () => {
      endDrag.current = () => {};
      document.body.classList.remove('kordo-scrolling-x');
      document.body.removeEventListener('mousemove', handleScrollDragMove);
      document.body.removeEventListener('mouseup', handleScrollDragEnd);
      setScrollDragging(false);
    };
    endDrag.current = handleScrollDragEnd;
    document.body.classList.add('kordo-scrolling-x');
    document.body.addEventListener('mousemove', handleScrollDragMove);
    document.body.addEventListener('mouseup', handleScrollDragEnd);
    setScrollDragging(true);
  };

  return (
    <>
      <div className={classes.lscroll} style={{ opacity: shadows.left }} />
      <div className={classes.rscroll} style={{ opacity: shadows.right }} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the caret's keys scroll the table as well. */}
      <div
        ref={bar}
        className={join(classes.scrollbar, scrollDragging && classes.dragging)}
        onMouseDown={event => {
          if (event.button || scrollDragging) return;
          const x = (event.clientX - rectInWindow(event.currentTarget).left) / zoom;
          // A press beside the thumb scrolls by one visible width towards the pointer.
          if (x >= left && x <= left + thumb) handleScrollDragStart(event.clientX);
          else table.handleScrollDelta(x < left ? -offsetWidth : offsetWidth);
        }}
      >
        <div className={classes.scrollbarThumb} style={{ width: thumb, left }} />
      </div>
    </>
  );
}
