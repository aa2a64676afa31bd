import type { EditorView } from 'prosemirror-view';
import { rectInWindow, windowCoords } from './domGeometry';

/** The box around a stretch of the note's text, in window coordinates. */
export function rangeRect(view: EditorView, from: number, to = from): DOMRect {
  if (Math.max(from, to) > view.state.doc.content.size) return new DOMRect();
  const start = windowCoords(view, from);
  const end = windowCoords(view, to);
  const left = Math.min(start.left, end.left);
  return new DOMRect(left, start.top, Math.max(end.right - left, 0), end.bottom - start.top);
}

/** The box of what is selected, in window coordinates: panels stand beside it. */
export function selectionRect(view: EditorView): DOMRect {
  const { from, to } = view.state.selection;
  const block = view.nodeDOM(from);
  if (from !== to && block instanceof HTMLElement) return rectInWindow(block);
  return rangeRect(view, from, to);
}
