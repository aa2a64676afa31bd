/*
 * Scrolls a table sideways by its thumb, the wheel or a click on the track. A drag keeps its
 * starting point in `running` from start() to end(), while the wheel and click functions need no
 * state and return false if the table fits.
 */
import { translateX } from '../adornments/adornments';

interface ThumbDrag {
  vqTable: HTMLElement;
  container: Element;
  thumb: HTMLElement;
  baseX: number;
  baseLeft: number;
  /**
   * The visible share of the width. With 400 of 1600 in view it is 0.25, so 10 pixels of dragging
   * scroll by 40.
   */
  scale: number;
}

let running: ThumbDrag | null = null;

const containerOf = (vqTable: Element) => vqTable.querySelector('.container')!;

/** Whether all of the table's width is in view. */
export function fits(vqTable: Element): boolean {
  const { clientWidth, scrollWidth } = containerOf(vqTable);
  // Both widths are rounded to whole pixels, so a difference of one does not count.
  return scrollWidth - clientWidth <= 1;
}

export function start(vqTable: HTMLElement, thumb: HTMLElement, clientX: number): void {
  end();
  const container = containerOf(vqTable);
  const { scrollLeft, scrollWidth, clientWidth } = container;
  thumb.classList.add('active');
  document.documentElement.classList.add('table-scrolling');
  running = {
    vqTable,
    container,
    thumb,
    baseX: clientX,
    baseLeft: scrollLeft,
    scale: clientWidth / scrollWidth,
  };
}

export function scrollByDrag(clientX: number): void {
  if (!running) return;
  const { vqTable, container, baseX, baseLeft, scale } = running;
  // The browser keeps the offset within its limits.
  container.scrollLeft = baseLeft + (clientX - baseX) / scale;
  translateX(vqTable);
}

export function end(): void {
  document.documentElement.classList.remove('table-scrolling');
  running?.thumb.classList.remove('active');
  running = null;
}

/** False leaves the wheel to the page. */
export function scrollByWheel(vqTable: Element, deltaX: number): boolean {
  if (fits(vqTable)) return false;
  containerOf(vqTable).scrollLeft += deltaX;
  return true;
}

/** A click beside the thumb scrolls by what is visible. */
export function scrollByClick(vqTable: Element, x: number): boolean {
  const container = containerOf(vqTable);
  const thumb = vqTable.querySelector<HTMLElement>('.scrollbar-thumb');
  // The thumb's position is known only from its inline transform; without one, nothing scrolls.
  const at = /translateX\((-?\d+)/.exec(thumb?.style.transform ?? '');
  if (fits(vqTable) || !at) return false;
  // A thumb that begins to the right of the click means going back, otherwise forward.
  container.scrollLeft += Number(at[1]) > x ? -container.clientWidth : container.clientWidth;
  return true;
}
