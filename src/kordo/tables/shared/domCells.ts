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

/** The cell at an event's coordinates. */
export function cellUnderMouse(
  view: EditorView,
  { clientX, clientY }: { clientX: number; clientY: number },
): ResolvedPos | null {
  try {
    const at = view.posAtCoords({ left: clientX, top: clientY });
    if (!at) return null;
    const { doc } = view.state;
    return (at.inside >= 0 && cellAround(doc.resolve(at.inside))) || cellAround(doc.resolve(at.pos)) || null;
  } catch (error) {
    log.warn('xxx---cellUnderMouse--error', error);
    return null;
  }
}
