import type { EditorView as CodeView } from '@codemirror/view';
import { Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { focusNoteTitle } from '../../base/page/focusNoteTitle';

/** A wrapped line has more than one row. */
function isOnRowOf(code: CodeView, head: number, edge: number): boolean {
  const here = code.coordsAtPos(head);
  const there = code.coordsAtPos(edge);
  return !here || !there || Math.abs(here.top - there.top) < (here.bottom - here.top) / 2;
}

/** The note's caret goes to the text beside the block when the code's caret has no further to go. */
export function leaveCodeBlock(
  code: CodeView,
  view: EditorView,
  getPos: () => number | undefined,
  unit: 'line' | 'char',
  direction: -1 | 1,
): boolean {
  const { main } = code.state.selection;
  const { doc } = code.state;
  if (!main.empty || code.state.selection.ranges.length > 1) return false;
  const line = doc.lineAt(main.head);
  if (direction < 0 ? line.number > 1 : line.number < doc.lines) return false;
  if (unit === 'char' && main.head !== (direction < 0 ? 0 : line.to)) return false;
  if (unit === 'line' && !isOnRowOf(code, main.head, direction < 0 ? line.from : line.to)) return false;
  const pos = getPos();
  const node = pos === undefined ? null : view.state.doc.nodeAt(pos);
  if (pos === undefined || !node) return false;
  const { tr, schema } = view.state;
  const $target = view.state.doc.resolve(direction < 0 ? pos : pos + node.nodeSize);
  let next = Selection.findFrom($target, direction);
  if (!next) {
    if (direction < 0) return focusNoteTitle(view, true);
    // At the end of a note the writer goes on below.
    if (!view.editable) return false;
    tr.insert($target.pos, schema.nodes.p.create());
    next = Selection.near(tr.doc.resolve($target.pos + 1));
  }
  view.focus();
  view.dispatch(tr.setSelection(next).setMeta(pluginKeys.chosenBlock, true).scrollIntoView());
  view.focus();
  return true;
}
