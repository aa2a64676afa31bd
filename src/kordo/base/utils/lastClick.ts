/*
 * The first helper runs a callback on one window event, the second turns the coordinates of the
 * last click into a selection; a failure in either task is logged, not thrown.
 */
import { Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../log/logging';

const log = getLogger('clipboard');

/** Runs once, on whichever of the window's events comes first. */
export function onceOnWindow(callback: (event: Event) => void, types: readonly string[] = ['click']): void {
  const listener = (event: Event) => {
    // The listeners for all types go before the callback runs, so an event that the callback
    // itself fires can't run it again.
    for (const type of types) window.removeEventListener(type, listener);
    try {
      callback(event);
    } catch (error) {
      log.warn('onceOnWindow error', error);
    }
  };
  for (const type of types) window.addEventListener(type, listener);
}

/** Puts the selection where the view was clicked last. */
export function selectLastClickedPoint(view: EditorView): void {
  const { x, y } = (view as EditorView & { input: { lastClick: { x: number; y: number } } }).input.lastClick;
  try {
    const found = view.posAtCoords({ left: x, top: y });
    if (found) view.dispatch(view.state.tr.setSelection(Selection.near(view.state.doc.resolve(found.pos))));
  } catch (error) {
    log.warn('selectLastClickedPoint error', error);
  }
}
