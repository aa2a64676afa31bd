import { countsZoom } from '../../../common/dom/countsZoom';

const note = () => document.querySelector<HTMLElement>('vq-note');

/** How much the note is magnified. What stands beside it on the page is not. */
export const getZoom = (): number => Number.parseFloat(note()?.style.getPropertyValue('zoom') ?? '') || 1;

const scaled = ({ left, top, width, height }: DOMRect, factor: number) =>
  new DOMRect(left * factor, top * factor, width * factor, height * factor);

/** Where an element of the note is in the window, in the note's own pixels: those of its widths and styles. */
export function noteRect(element: Element): DOMRect {
  const zoom = getZoom();
  const rect = element.getBoundingClientRect();
  return zoom !== 1 && countsZoom(note()!, zoom) ? scaled(rect, 1 / zoom) : rect;
}

/** The same in the pixels of the window, as the pointer and the tools count them. */
export const windowRect = (element: Element): DOMRect => scaled(noteRect(element), getZoom());

/** A box that the browser gives of a text in the note, in the pixels of the window. */
export function inWindow(box: DOMRect): DOMRect {
  const zoom = getZoom();
  return zoom === 1 || countsZoom(note()!, zoom) ? box : scaled(box, zoom);
}

/** The pointer in the note's own pixels. */
export function notePoint({ clientX, clientY }: MouseEvent): { x: number; y: number } {
  const zoom = getZoom();
  return { x: clientX / zoom, y: clientY / zoom };
}
