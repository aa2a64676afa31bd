import type { Node, ResolvedPos } from 'prosemirror-model';
import { NodeSelection, Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { hasRole } from '../../base/schema/nodeRoles';

export type Side = -1 | 1;

export function elementAt(view: EditorView, pos: number): Element {
  const { node } = view.domAtPos(pos);
  return node instanceof Element ? node : node.parentElement!;
}

/** Not in a folded section, nor in code, which has an editor of its own. */
const takesCaret = (view: EditorView, { $head }: Selection) =>
  $head.parent.type.spec.role === 'line' && elementAt(view, $head.pos).getClientRects().length > 0;

export const outside = ($head: ResolvedPos, side: Side) =>
  $head.doc.resolve(side < 0 ? $head.before() : $head.after());

export const nodeAt = ($pos: ResolvedPos, side: Side): Node | null =>
  side < 0 ? $pos.nodeBefore : $pos.nodeAfter;

/** The note's start or end, when a block without a line stands there to be seen. */
export function edgeBehindBlock(view: EditorView, side: Side): number | null {
  const { doc } = view.state;
  const $edge = doc.resolve(side < 0 ? 0 : doc.content.size);
  const block = nodeAt($edge, side < 0 ? 1 : -1);
  if (!block || hasRole(block, 'line', 'list', 'box')) return null;
  const element = view.nodeDOM(side < 0 ? 0 : $edge.pos - block.nodeSize);
  return element instanceof Element && element.getClientRects().length > 0 ? $edge.pos : null;
}

/** The near end of the first line from here that takes the caret. Unless blocks are passed, none behind one. */
export function lineFrom(
  view: EditorView,
  $pos: ResolvedPos,
  side: Side,
  passesBlocks: boolean,
): number | null {
  let next = Selection.findFrom($pos, side, passesBlocks);
  while (next instanceof TextSelection && !takesCaret(view, next))
    next = Selection.findFrom(outside(next.$head, side), side, passesBlocks);
  return next instanceof TextSelection ? next.head : null;
}

/** What is selected whole stays in a selection that grows from it. */
export const anchorFor = (selection: Selection, side: Side): number =>
  selection instanceof NodeSelection && side < 0 ? selection.to : selection.anchor;

/** Both ends may lie beside blocks, in no line; a caret can't. */
export function select(view: EditorView, anchor: number, head: number, scrolls = true): true {
  const { doc, tr } = view.state;
  tr.setSelection(
    anchor === head ? Selection.near(doc.resolve(head)) : TextSelection.create(doc, anchor, head),
  );
  view.dispatch(scrolls ? tr.scrollIntoView() : tr);
  return true;
}

/** The key maps' own test: these keyboards have other keys for words and for the note's edges. */
export const isApple = /Mac|iP(hone|[oa]d)/.test(navigator.platform);
