import type { EditorView } from 'prosemirror-view';
import { countsZoom } from '../../../common/dom/countsZoom';
import { type LineBox, lineBoxes } from '../../../common/dom/lineBoxes';
import { getLogger } from '../../../common/log/loggers';
import { platform } from '../config/platform';
import { isElementNode, isTextNode } from '../page/domNodes';
import { editorStore } from '../store/editorStore';

const log = getLogger('dom');

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export function unionRect(...rects: Box[] | [readonly Box[]]): Box {
  const list = (Array.isArray(rects[0]) ? rects[0] : rects) as readonly Box[];
  return {
    left: Math.min(...list.map(rect => rect.left)),
    top: Math.min(...list.map(rect => rect.top)),
    bottom: Math.max(...list.map(rect => rect.bottom)),
    right: Math.max(...list.map(rect => rect.right)),
  };
}

export function elementPageRect(element: Element, { x = 0, y = 0 } = {}) {
  const rects = [...element.getClientRects()];
  if (rects.length === 0) return { x: 0, y: 0, width: 0, height: 0 };
  const { left, top, right, bottom } = unionRect(rects);
  return {
    x: window.scrollX + left + x,
    y: window.scrollY + top + y,
    width: Math.abs(right - left),
    height: Math.abs(bottom - top),
  };
}

export function elementOffsetIn(element: Element, container: Element) {
  const { left, top, width, height } = element.getBoundingClientRect();
  return {
    left: Math.round(left + container.scrollLeft),
    top: Math.round(top + container.scrollTop),
    width,
    height,
  };
}

/** Where the pointer is, seen from the element's top left corner. */
export function pointerOffsetIn(element: Element, event: MouseEvent | TouchEvent): { x: number; y: number } {
  const { left, top } = element.getBoundingClientRect();
  const { pageX, pageY } = 'changedTouches' in event ? event.changedTouches[0] : event;
  return { x: pageX - left - window.scrollX, y: pageY - top - window.scrollY };
}

export function domRectAtPos(view: EditorView, pos: number): DOMRect | undefined {
  const { node } = view.domAtPos(pos);
  const element = isElementNode(node) ? node : node.parentElement;
  return element?.getBoundingClientRect();
}

export function domChildAtPos(view: EditorView, pos: number): Node | null {
  const { node, offset } = view.domAtPos(pos);
  if (pos === 0 && offset === 0 && node.childNodes.length > 1) return node.childNodes[1];
  return node.childNodes[offset] ?? null;
}

/** Whether at least that many per cent of a band (in client coordinates) lie inside the window. */
export function isRangeMostlyVisible(top: number, bottom: number, threshold = 55): boolean {
  const visible = Math.min(bottom, window.innerHeight) - Math.max(top, 0);
  return Math.max(0, Math.round((100 * visible) / (bottom - top))) >= (threshold || 55);
}

export function isElementVisibleInView(view: EditorView, element: Element): boolean {
  const rect = element.getBoundingClientRect();
  const area = view.dom.getBoundingClientRect();
  const shownHeight =
    Math.min(rect.bottom, area.bottom, window.innerHeight) - Math.max(rect.top, area.top, 0);
  const shownWidth = Math.min(rect.right, area.right, window.innerWidth) - Math.max(rect.left, area.left, 0);
  return shownHeight > 0 && shownWidth > 0;
}

/** By how much the rectangles that the browser gives of the note are too small. */
export const missingZoom = ({ dom }: Pick<EditorView, 'dom'>, zoom: number): number =>
  zoom === 1 || countsZoom(dom, zoom) ? 1 : zoom;

/** How much larger the note is shown than it is. */
export const noteZoom = (): number => Number(editorStore.getState().noteInformation.zoomValue) || 1;

/** Where something in the note is in the window, from the box that the browser tells of it. */
export function boxInWindow(view: EditorView, { left, right, top, bottom }: Box): Box {
  const factor = missingZoom(view, noteZoom());
  return { left: left * factor, right: right * factor, top: top * factor, bottom: bottom * factor };
}

/** Where an element is in the window, be it in the note or beside it. */
export function rectInWindow(element: Element): DOMRect {
  const rect = element.getBoundingClientRect();
  const note = element.closest<HTMLElement>('vq-note');
  const factor = note ? missingZoom({ dom: note }, noteZoom()) : 1;
  if (factor === 1) return rect;
  return new DOMRect(rect.x * factor, rect.y * factor, rect.width * factor, rect.height * factor);
}

/** Where a place of the note is in the window. */
export const windowCoords = (view: EditorView, pos: number, side?: number): Box =>
  boxInWindow(view, view.coordsAtPos(pos, side));

/** How many pixels of the note's rectangles make one of its own, in which its styles are written. */
export function rectScale(view: EditorView): number {
  const zoom = noteZoom();
  return zoom / missingZoom(view, zoom);
}

/** In page coordinates as they are without the note's zoom. */
export function toAbsoluteRect(rect: LineBox, { absolute = false, zoomScale = 1 }): LineBox {
  if (!absolute) return rect;
  const zoom = zoomScale || 1;
  return {
    top: (rect.top + window.scrollY) / zoom,
    bottom: (rect.bottom + window.scrollY) / zoom,
    left: (rect.left + window.scrollX) / zoom,
    right: (rect.right + window.scrollX) / zoom,
    width: rect.width / zoom,
    height: rect.height / zoom,
  };
}

/** The lines that a range or element covers; pieces of one line that overlap count as one. */
export function clientRects(
  target: Range | Element | null | undefined,
  absolute = false,
  keepTiny = false,
): LineBox[] | null {
  const rects = target?.getClientRects();
  if (!rects?.length) return null;
  const lines = lineBoxes(rects, keepTiny);
  if (platform.getIsWin()) for (const line of lines) line.bottom += window.scrollY;
  if (!absolute) return lines;
  const zoomScale = editorStore.getState().noteInformation.zoomValue;
  return lines.map(line => toAbsoluteRect(line, { absolute, zoomScale }));
}

/** The caret that a click at the point would set. */
export function rangeFromPoint(x?: number | null, y?: number | null): Range | null {
  if (x === null || x === undefined || y === null || y === undefined) return null;
  try {
    if (!document.caretPositionFromPoint) return document.caretRangeFromPoint(x, y);
    const caret = document.caretPositionFromPoint(x, y);
    if (!caret) return null;
    const node = caret.offsetNode;
    const isField = node instanceof HTMLTextAreaElement || node instanceof HTMLInputElement;
    const range = document.createRange();
    const container = isTextNode(node) || isField ? node : (node.firstChild ?? node);
    range.setStart(
      container,
      Math.min(caret.offset, isTextNode(container) ? container.length : container.childNodes.length),
    );
    range.collapse(true);
    return range;
  } catch (error) {
    log.error('Error getting range from point', error);
    return null;
  }
}

/** Where the window's text begins, below the toolbar. */
export const windowTop = (page: Window = window): number =>
  Number.parseFloat(page.document.documentElement.style.scrollPaddingTop) || 0;

/** Where it ends, above a phone's keyboard. */
export const windowBottom = (page: Window = window): number =>
  page.visualViewport?.height ?? page.innerHeight;

/** An element's box in window coordinates as hosts take it: whole numbers, cut off. All zero without one. */
export function wholeRect(element: Element | null | undefined) {
  const { width, height, left, top } = element?.getBoundingClientRect?.() ?? new DOMRect();
  return {
    width: Math.trunc(width),
    height: Math.trunc(height),
    left: Math.trunc(left),
    top: Math.trunc(top),
  };
}
