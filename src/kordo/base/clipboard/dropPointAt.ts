import type { Slice } from 'prosemirror-model';
import { dropPoint } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { rectInWindow } from '../geometry/domGeometry';

/**
 * The place near a position where the content fits. A whole block goes above or below the text that it is
 * held over, by the half that the pointer is in.
 */
export function dropPointAt(view: EditorView, { clientY }: MouseEvent, pos: number, slice: Slice): number {
  const { doc } = view.state;
  const $pos = doc.resolve(pos);
  let first = slice.content.firstChild;
  for (let depth = slice.openStart; depth > 0; depth--) first = first?.firstChild ?? null;
  if (!first?.isBlock || !$pos.parent.isTextblock) return dropPoint(doc, pos, slice) ?? pos;
  const block = view.nodeDOM($pos.before());
  const { top, height } = block instanceof Element ? rectInWindow(block) : new DOMRect();
  const edge = clientY < top + height / 2 ? $pos.start() : $pos.end();
  return dropPoint(doc, edge, slice) ?? pos;
}
