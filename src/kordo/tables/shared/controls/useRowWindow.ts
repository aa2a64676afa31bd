/*
 * Works out which rows of a long table to draw, from about a window's height above the window to
 * one below. A hook redraws on scrolling, at most once a frame, and reckons the range from where
 * the table then is.
 */
import { useEffect, useReducer } from 'react';
import { rectScale } from '../../../base/geometry/domGeometry';
import type { TableFrame } from '../frame/TableFrame';

/** With fewer rows all are drawn. */
const few = 60;

export interface RowWindow {
  from: number;
  to: number;
  /** The height of the rows left out above. */
  before: number;
}

/** The rows within a screen of the window. */
function rowsInSight(rows: readonly number[], top: number, height: number): RowWindow {
  if (rows.length <= few) return { from: 0, to: rows.length, before: 0 };
  let from = 0;
  let before = 0;
  // With 100 rows of 40, top at -2000 and a height of 800, this skips 29 rows, so before is 1160,
  // and to ends at 90.
  while (from < rows.length - 1 && top + before + rows[from] < -height) before += rows[from++];
  let to = from;
  for (let bottom = top + before; to < rows.length && bottom < 2 * height; to++) bottom += rows[to];
  return { from, to, before };
}

export function useRowWindow({ view, contentDOM }: TableFrame, rows: readonly number[]): RowWindow {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const isLong = rows.length > few;
  useEffect(() => {
    if (!isLong) return;
    let frame = 0;
    const follow = () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        redraw();
      });
    };
    // Scroll events of inner elements don't bubble, so only capturing catches them here.
    document.addEventListener('scroll', follow, { capture: true, passive: true });
    return () => {
      cancelAnimationFrame(frame);
      document.removeEventListener('scroll', follow, { capture: true });
    };
  }, [isLong]);
  if (!isLong) return { from: 0, to: rows.length, before: 0 };
  const scale = rectScale(view);
  return rowsInSight(rows, contentDOM.getBoundingClientRect().top / scale, window.innerHeight / scale);
}
