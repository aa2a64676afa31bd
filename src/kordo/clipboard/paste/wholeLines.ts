import { Fragment, type Node, Slice } from 'prosemirror-model';
import { Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../base/commands/undoSteps';
import { caretIn, isAtEnd, isAtStart } from '../../base/document/places';
import { hasRole } from '../../base/schema/nodeRoles';

function withoutLine(content: Fragment, side: 'first' | 'last'): Fragment {
  const isLast = side === 'last';
  const line = isLast ? content.lastChild! : content.firstChild!;
  const inner = line.isTextblock ? Fragment.empty : withoutLine(line.content, side);
  if (inner.size) return content.replaceChild(isLast ? content.childCount - 1 : 0, line.copy(inner));
  return isLast ? content.cut(0, content.size - line.nodeSize) : content.cut(line.nodeSize);
}

/**
 * Who selects a line with its end has the start of the next block in the selection, and nothing of it. Answers the
 * content without that; null when it ends otherwise.
 */
export function withoutLineEnd({ content, openStart, openEnd }: Slice): Slice | null {
  let depth = 1;
  let last = content.lastChild;
  for (; last && !last.isTextblock; last = last.lastChild) {
    if (hasRole(last, 'cell')) return null;
    depth++;
  }
  if (!last || last.childCount || openEnd < depth) return null;
  const lines = withoutLine(content, 'last');
  return lines.size ? new Slice(lines, openStart, Slice.maxOpen(lines, false).openEnd) : null;
}

/** The same for items and tasks that are selected from the end of the line above. */
function withoutLineStart({ content, openStart }: Slice): Slice | null {
  let depth = 1;
  let first = content.firstChild;
  for (; first && !first.isTextblock; first = first.firstChild) depth++;
  const isList = hasRole(content.firstChild, 'list');
  const isTask = content.maybeChild(1)?.firstChild?.type.name === 'todo';
  if (!first || first.childCount || openStart < depth || !(isList || isTask)) return null;
  const items = withoutLine(content, 'first');
  return items.size ? new Slice(items, 0, 0) : null;
}

/** An empty line above that of the caret, which it moves into; what is answered leads it back. */
function beginLineAbove(view: EditorView): (() => void) | undefined {
  const { selection, doc, tr, schema } = view.state;
  const $caret = caretIn(selection);
  if (!$caret || !isAtStart($caret) || !$caret.parent.childCount || !hasRole($caret.parent, 'line')) return;
  const { depth } = $caret;
  const inItem = hasRole($caret.node(depth - 1), 'item') && !$caret.index(depth - 1);
  const line = schema.nodes.p.create();
  const block: Node = inItem ? $caret.node(depth - 1).type.create(null, line) : line;
  const pos = $caret.before(inItem ? depth - 1 : depth);
  tr.insert(pos, block);
  view.dispatch(asUndoStep(tr.setSelection(Selection.near(tr.doc.resolve(pos + 1)))));
  const toEnd = doc.content.size - $caret.pos;
  return () => {
    const { tr, doc } = view.state;
    view.dispatch(tr.setSelection(Selection.near(doc.resolve(doc.content.size - toEnd))).scrollIntoView());
  };
}

/** The selection without the line end that closes it; false when it has none. */
function leaveLineEnd({ state, dispatch }: EditorView): boolean {
  const { selection, doc, tr } = state;
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection) || !isAtStart($to) || $from.sameParent($to)) return false;
  const end = Selection.findFrom(doc.resolve($to.before()), -1, true);
  if (!end || end.from < $from.pos) return false;
  // A selection of text can't end behind the pictures that stand between.
  const block = end.$from.sharedDepth($to.pos) + 1;
  tr.delete(end.$from.after(block), $to.before(block));
  dispatch(tr.setSelection(TextSelection.create(tr.doc, $from.pos, end.from)));
  return true;
}

/**
 * Content that ends with a line end is whole lines: at the start of a line they go above it, and over others they take
 * their place, and the line below stays what it is. `leave`: a line was made for them, and the caret's own is below.
 */
export function placeWholeLines(view: EditorView, slice: Slice): { slice: Slice; leave?: () => void } {
  const lines = withoutLineEnd(slice);
  if (!lines) {
    const items = withoutLineStart(slice);
    const leave = items && beginLineAbove(view);
    return leave ? { slice: items, leave } : { slice };
  }
  const leave = beginLineAbove(view);
  if (leave) return { slice: new Slice(lines.content, 0, 0), leave };
  if (leaveLineEnd(view)) return { slice: lines };
  const { content, openStart } = lines;
  const last = content.lastChild!;
  const endsInList = hasRole(last, 'list');
  if (content.childCount === slice.content.childCount && !endsInList) return { slice };
  // What follows the caret stays what it is. An empty line is one like any other, and not of the next block's kind.
  const { $to } = view.state.selection;
  const isSplit = hasRole($to.parent, 'line') && !isAtEnd($to);
  const { type, attrs } = isSplit ? $to.parent : view.state.schema.nodes.p.create();
  const end = type.create({ ...attrs, blockId: null });
  const around = $to.node(-1);
  if (hasRole(last, 'line') || !hasRole(around, 'item'))
    return { slice: new Slice(content.addToEnd(end), openStart, 1) };
  // As Enter does it: the rest of an item is one of its own, and still to be done.
  const item = around.type.create({ ...around.attrs, blockId: null, checked: false, value: null }, end);
  const above = endsInList ? content.cut(0, content.size - last.nodeSize) : content;
  // Where the caret's item takes in pasted lines, the list below them is a deeper one: the rest stays at its own level.
  const isInItem = hasRole(view.state.selection.$from.node(-1), 'item') && hasRole(above.firstChild, 'line');
  if (endsInList && isInItem && around.type.validContent(above.replaceChild(0, end)))
    return { slice: new Slice(content.addToEnd(item), openStart, 2) };
  const list = endsInList ? last : $to.node(-2).copy();
  return { slice: new Slice(above.addToEnd(list.copy(list.content.addToEnd(item))), openStart, 3) };
}
