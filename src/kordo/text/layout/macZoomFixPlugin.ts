import { NodeSelection, Plugin, PluginKey, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { boxInWindow, missingZoom, noteZoom, rectInWindow, windowTop } from '../../base/geometry/domGeometry';
import { scrollingWindow, scrollTopFor } from '../../base/geometry/scrollingWindow';
import { scrollToMovingPlace } from '../../base/geometry/scrollToMovingPlace';

function selectedElement(view: EditorView): Element | null {
  const { selection } = view.state;
  if (selection instanceof NodeSelection) {
    const dom = view.nodeDOM(selection.from);
    return dom instanceof Element ? dom : null;
  }
  const { node } = view.domAtPos(selection.to);
  return node instanceof Element ? node : node.parentElement;
}

/** So near to the window's edge a drag goes on beyond it. */
const edge = 10;

/** To the middle of the window, also while a zoom that has just been asked for shifts the page. */
function reveal(view: EditorView): void {
  const aim = () => {
    const element = selectedElement(view);
    const box = element ? rectInWindow(element) : undefined;
    return box && scrollTopFor((box.top + box.bottom) / 2) - scrollingWindow().innerHeight / 2;
  };
  // The view ends its update first.
  queueMicrotask(() => scrollToMovingPlace(view, aim, 'smooth'));
}

/** A line under the pointer stays there. Only what is drawn on beyond the window's edge has to follow. */
function revealDrawn(view: EditorView, y: number): void {
  const isAtEdge = y < windowTop() + edge || y > window.innerHeight - edge;
  const { node } = view.domAtPos(view.state.selection.head);
  const element = node instanceof Element ? node : node.parentElement;
  if (isAtEdge) element?.scrollIntoView({ block: 'nearest' });
}

/**
 * Whether selected text is pressed where the browser tells its place as if the note weren't zoomed: the framework would
 * begin a new selection, and the text couldn't be dragged.
 */
function pressesSelected(
  view: EditorView,
  { clientX: x, clientY: y, button, shiftKey, detail }: MouseEvent,
): boolean {
  const { selection } = view.state;
  if (noteZoom() === 1 || button || shiftKey || detail > 1) return false;
  if (selection.empty || !(selection instanceof TextSelection)) return false;
  const shown = getSelection();
  if (missingZoom(view, noteZoom()) === 1 || !shown?.rangeCount) return false;
  const lines = [...shown.getRangeAt(0).getClientRects()].map(line => boxInWindow(view, line));
  return lines.some(({ left, right, top, bottom }) => left <= x && x <= right && top <= y && y <= bottom);
}

/** While the note is zoomed, the framework's measures are wrong: the page scrolls by itself. */
export function macZoomFixPlugin(): Plugin<{ isByPointer: boolean }> {
  const key = new PluginKey<{ isByPointer: boolean }>('MacZoomFix');
  let pointerY = 0;
  const notePointer = (_view: EditorView, { clientY }: MouseEvent) => {
    pointerY = clientY;
    return false;
  };
  return new Plugin<{ isByPointer: boolean }>({
    key,
    state: {
      init: () => ({ isByPointer: false }),
      apply: (tr, before) => (tr.scrolledIntoView ? { isByPointer: !!tr.getMeta('pointer') } : before),
    },
    props: {
      handleDOMEvents: {
        mousedown: (view, event) => notePointer(view, event) || pressesSelected(view, event),
        mousemove: notePointer,
      },
      handleScrollToSelection(view) {
        const zoom = noteZoom();
        const inCode = view.state.selection.$from.parent.type.name === 'codeblock';
        if (!view.dom.isConnected || Math.abs(zoom - 1) < 0.001 || inCode) return false;
        if (key.getState(view.state)?.isByPointer) revealDrawn(view, pointerY);
        else if (!view.composing) reveal(view);
        return true;
      },
    },
  });
}
