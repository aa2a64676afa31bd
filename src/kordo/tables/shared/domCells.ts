import type { ResolvedPos } from 'prosemirror-model';
import { cellAround } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';

const log = getLogger('tables');

/** Whether one of a DOM node's ancestors has the tag, looked for up to the note. */
export function isInside(node: Node | null | undefined, tag: string): boolean {
  for (
    let element = node?.parentElement;
    element && element.tagName !== 'VQ-NOTE';
    element = element.parentElement
  )
    if (element.tagName === tag) return true;
  return false;
}

export function domCellAt(view: EditorView, target: EventTarget | null): HTMLElement | null {
  const element = target instanceof Element ? target : (target as Node | null)?.parentElement;
  const cell = element?.closest<HTMLElement>('td, th');
  return cell && view.dom.contains(cell) ? cell : null;
}

interface Point {
  clientX: number;
  clientY: number;
}

/** The innermost cell at a point of the window, also where a control lies over it. */
export function domCellUnderMouse(view: EditorView, { clientX, clientY }: Point): Element | undefined {
  const isCell = (element: Element) => element.matches('td, th') && view.dom.contains(element);
  return document.elementsFromPoint(clientX, clientY).find(isCell);
}

export const cellOfDom = (view: EditorView, cell: Element): ResolvedPos | null =>
  view.dom.contains(cell) ? cellAround(view.state.doc.resolve(view.posAtDOM(cell, 0))) : null;

/** The cell at an event's coordinates, or the one right beside them. */
export function cellUnderMouse(view: EditorView, event: Point): ResolvedPos | null {
  try {
    const cell = domCellUnderMouse(view, event);
    if (cell) return cellOfDom(view, cell);
    const beside = view.posAtCoords({ left: event.clientX, top: event.clientY });
    return beside && cellAround(view.state.doc.resolve(beside.pos));
  } catch (error) {
    log.warn('xxx---cellUnderMouse--error', error);
    return null;
  }
}
