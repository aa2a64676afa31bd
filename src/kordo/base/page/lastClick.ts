import { Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { endsSelecting } from '../../../common/dom/isStill';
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

let lastPress: MouseEvent | undefined;

document.addEventListener(
  'mousedown',
  event => {
    lastPress = event;
  },
  true,
);

/** Who selects words of a link, to copy them, doesn't open it. */
export const selectsText = (click: MouseEvent): boolean => endsSelecting(lastPress, click);

/**
 * Puts the selection where the view's text was clicked last. A click on code is the code editor's own business, and a
 * press on a tick, a button or a recording leaves the caret where it is.
 */
export function selectLastClickedPoint(view: EditorView): void {
  if (!lastPress) return;
  const { clientX: left, clientY: top, target } = lastPress;
  if (!(target instanceof HTMLElement && target.isContentEditable && view.dom.contains(target))) return;
  if (target.closest('.codeblock-root')) return;
  try {
    const found = view.posAtCoords({ left, top });
    if (found) view.dispatch(view.state.tr.setSelection(Selection.near(view.state.doc.resolve(found.pos))));
  } catch (error) {
    log.warn('selectLastClickedPoint error', error);
  }
}
