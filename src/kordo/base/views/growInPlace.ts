import type { EditorView } from 'prosemirror-view';
import { flushSync } from 'react-dom';
import { keepingPlace } from '../geometry/readingPlace';
import { VisibilityObserver } from './VisibilityObserver';

const waiting: (() => void)[] = [];

/**
 * Safari keeps no text in place when a block above it grows, nor does any web view in a table, which scrolls by itself:
 * `draw` gives one its height. Print shows hundreds at once, and the page is laid out for all of them together.
 */
export function growInPlace(view: EditorView, draw: () => void): void {
  if (waiting.push(draw) === 1)
    setTimeout(() =>
      keepingPlace(view, () =>
        flushSync(() => {
          for (const each of waiting.splice(0)) each();
        }),
      ),
    );
}

/**
 * Draws what gives a block its height once that is about to come on screen. `atOnce` is for elements that are empty until
 * then. Answers what ends the wait.
 */
export function growWhenSeen(
  view: EditorView,
  element: Element,
  draw: () => void,
  atOnce = false,
): () => void {
  VisibilityObserver.observe(element, () => growInPlace(view, draw), true, { atOnce, early: true });
  return () => VisibilityObserver.unobserve(element);
}
