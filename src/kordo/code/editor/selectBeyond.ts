import type { EditorView as CodeView } from '@codemirror/view';
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { boxInWindow } from '../../base/geometry/domGeometry';

/**
 * After a press in the code: the code editor selects only in its own text. Once the pointer is above or below the block
 * and still held, the note selects from there on, as it does from any other line.
 */
export function selectBeyond(view: EditorView, code: CodeView, getPos: () => number | undefined): void {
  /** Where the selection begins in the code, once it has led out of that. */
  let start: number | undefined;

  const onMove = ({ buttons, clientX, clientY }: MouseEvent) => {
    const pos = getPos();
    if (!(buttons & 1) || pos === undefined || view.isDestroyed) return end();
    const { top, bottom } = boxInWindow(view, code.dom.getBoundingClientRect());
    const isInside = clientY >= top && clientY <= bottom;
    if (start === undefined && (isInside || !code.hasFocus)) return;
    const { doc, tr, selection } = view.state;
    const last = pos + doc.nodeAt(pos)!.nodeSize - 1;
    const found = isInside
      ? pos + 1 + code.posAtCoords({ x: clientX, y: clientY }, false)
      : view.posAtCoords({ left: clientX, top: clientY })?.pos;
    if (found === undefined) return;
    // Below the note's last block Safari's engine finds a place above it.
    const head = clientY > bottom ? Math.max(found, last) : clientY < top ? Math.min(found, pos + 1) : found;
    const isBeyond = head <= pos || head > last;
    if (start === undefined && !isBeyond) return;
    start ??= code.state.selection.main.anchor;
    const next = TextSelection.between(doc.resolve(pos + 1 + start), doc.resolve(head));
    if (!next.eq(selection)) view.dispatch(tr.setSelection(next).setMeta('pointer', true));
    // The code editor lets go of the pointer with the focus.
    if (!view.hasFocus()) view.focus();
  };
  const end = () => {
    document.removeEventListener('mousemove', onMove, true);
    document.removeEventListener('mouseup', end, true);
  };
  document.addEventListener('mousemove', onMove, true);
  document.addEventListener('mouseup', end, true);
}
