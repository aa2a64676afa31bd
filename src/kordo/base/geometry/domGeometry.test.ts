/*
 * Holds `rectInWindow` against the browser's own hit testing, for one block inside a zoomed note
 * and an equal one beside it.
 */
import { afterEach, expect, test } from 'vitest';
import { updateZoomValue } from '../store/actions';
import { dispatchToStore } from '../store/editorStore';
import { rectInWindow } from './domGeometry';

afterEach(() => {
  dispatchToStore(updateZoomValue(1));
  document.body.replaceChildren();
});

test.each([0.5, 1, 1.5])(
  'an element is found in the window where it is said to be, at a zoom of %s',
  zoom => {
    // The function reads the zoom from the store, the browser from the style: both need the same
    // value.
    dispatchToStore(updateZoomValue(zoom));
    const block = '<div style="width: 80px; height: 30px; margin: 40px"></div>';
    document.body.innerHTML = `<vq-note style="display: block; zoom: ${zoom}">${block}</vq-note>${block}`;
    for (const element of document.querySelectorAll('div')) {
      const { left, right, top, bottom } = rectInWindow(element);
      expect(document.elementFromPoint(left + 2, top + 2)).toBe(element);
      expect(document.elementFromPoint(right - 2, bottom - 2)).toBe(element);
      // Two pixels further right lies in the margin, so a box that is too wide fails.
      expect(document.elementFromPoint(right + 2, bottom - 2)).not.toBe(element);
    }
  },
);
