import { Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';

const log = getLogger('clipboard');

/** Runs once, on whichever of the window's events comes first. */
export function onceOnWindow(callback: (event: Event) => void, types: readonly string[] = ['click']): void {
  const listener = (event: Event) => {
    for (const type of types) window.removeEventListener(type, listener);
    try {
      callback(event);
    } catch (error) {
      log.warn('onceOnWindow error', error);
    }
  };
  for (const type of types) window.addEventListener(type, listener);
}

let lastClick: { x: number; y: number; target: Element | null } | undefined;

document.addEventListener(
  'mousedown',
  ({ clientX: x, clientY: y, target }) => {
    lastClick = { x, y, target: target instanceof Element ? target : null };
  },
  true,
);

/** Puts the selection where the view was clicked last. A click on code is the code editor's own business. */
export function selectLastClickedPoint(view: EditorView): void {
  const { x, y, target } = lastClick ?? {};
  if (x === undefined || y === undefined || !view.dom.contains(target ?? null)) return;
  if (target?.closest('.codeblock-root')) return;
  try {
    const found = view.posAtCoords({ left: x, top: y });
    if (found) view.dispatch(view.state.tr.setSelection(Selection.near(view.state.doc.resolve(found.pos))));
  } catch (error) {
    log.warn('selectLastClickedPoint error', error);
  }
}
