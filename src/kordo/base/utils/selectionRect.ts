import type { EditorView } from 'prosemirror-view';

/** The box of what is selected, in window coordinates: panels stand beside it. */
export function selectionRect(view: EditorView): DOMRect {
  const { from, to } = view.state.selection;
  const block = view.nodeDOM(from);
  if (from !== to && block instanceof HTMLElement) return block.getBoundingClientRect();
  const start = view.coordsAtPos(from);
  const end = view.coordsAtPos(to);
  const left = Math.min(start.left, end.left);
  return new DOMRect(left, start.top, Math.max(end.right - left, 0), end.bottom - start.top);
}
