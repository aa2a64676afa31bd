import type { Node, ResolvedPos } from 'prosemirror-model';
import { type Command, Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { hasRole } from '../../../base/schema/nodeRoles';
import { isAtEnd, isAtStart } from './places';

type Side = -1 | 1;

function elementAt(view: EditorView, pos: number): Element {
  const { node } = view.domAtPos(pos);
  return node instanceof Element ? node : node.parentElement!;
}

/** Not in a folded section, nor in code, which has an editor of its own. */
const takesCaret = (view: EditorView, { $head }: Selection) =>
  $head.parent.type.spec.role === 'line' && elementAt(view, $head.pos).getClientRects().length > 0;

const outside = ($head: ResolvedPos, side: Side) =>
  $head.doc.resolve(side < 0 ? $head.before() : $head.after());

const nodeAt = ($pos: ResolvedPos, side: Side): Node | null => (side < 0 ? $pos.nodeBefore : $pos.nodeAfter);

/** To the near end of the next line on that side. */
const toNextLine =
  (side: Side, extendsSelection: boolean): Command =>
  ({ selection, doc, tr }, dispatch, view) => {
    if (!view) return false;
    let next: Selection | null = new TextSelection(selection.$head);
    do {
      next = Selection.findFrom(outside(next.$head, side), side, extendsSelection);
      // A block without text is the framework's to select.
      if (!(next instanceof TextSelection)) return false;
    } while (!takesCaret(view, next));
    const anchor = extendsSelection ? selection.anchor : next.head;
    dispatch?.(tr.setSelection(TextSelection.create(doc, anchor, next.head)).scrollIntoView());
    return true;
  };

/** A selection that has taken in a table ends beside it, in no line. */
const backOverTable =
  (side: Side): Command =>
  ({ selection: { $head, anchor }, doc, tr }, dispatch) => {
    const table = nodeAt($head, side);
    if (!table || !hasRole(table, 'table') || Math.sign(anchor - $head.pos) !== side) return false;
    const next = Selection.findFrom(doc.resolve($head.pos + side * table.nodeSize), side, true);
    if (next) dispatch?.(tr.setSelection(TextSelection.create(doc, anchor, next.head)).scrollIntoView());
    return !!next;
  };

/** The web view finds no way out past a check box or a date, and extends no selection over a block of ours. */
function isBarred($head: ResolvedPos, side: Side, extendsSelection: boolean): boolean {
  const last = side < 0 ? $head.nodeAfter : $head.nodeBefore;
  if (last && !last.isText) return true;
  if (!extendsSelection) return false;
  const next = Selection.findFrom(outside($head, side), side);
  const block = nodeAt(outside($head, side), side);
  return (!!block && hasRole(block, 'rule', 'table')) || (!!next && hasRole(next.$head.parent, 'code'));
}

/**
 * Out of a line by its start or its end. Going back, the web view would stop beside what only decorates the
 * line, which is the same place in the note, and never get further.
 */
const stepOut =
  (arrow: 'left' | 'right', { extendsSelection = false, byWord = false } = {}): Command =>
  (state, dispatch, view) => {
    const { selection } = state;
    const { $head, empty } = selection;
    if (!view || !(selection instanceof TextSelection) || !(empty || extendsSelection)) return false;
    const isLine = hasRole($head.parent, 'line');
    if ($head.parent.isTextblock && !(isLine && (isAtStart($head) || isAtEnd($head)))) return false;
    const isLeftToRight = getComputedStyle(elementAt(view, $head.pos)).direction === 'ltr';
    const side = isLeftToRight === (arrow === 'left') ? -1 : 1;
    if (!isLine) return extendsSelection && backOverTable(side)(state, dispatch);
    if (!(side < 0 ? isAtStart : isAtEnd)($head)) return false;
    const isStuck = (side < 0 && !byWord) || isBarred($head, side, extendsSelection);
    return isStuck && toNextLine(side, extendsSelection)(state, dispatch, view);
  };

/** A selection takes in code as a whole: the code's own editor has no place for one of its ends. */
const extendOverCode =
  (side: Side): Command =>
  (state, dispatch, view) => {
    const { selection } = state;
    const { $head } = selection;
    if (!(selection instanceof TextSelection) || !hasRole($head.parent, 'line')) return false;
    const next = Selection.findFrom(outside($head, side), side);
    if (!next || !hasRole(next.$head.parent, 'code')) return false;
    return !!view && isOnOuterRow(view, $head, side) && toNextLine(side, true)(state, dispatch, view);
  };

/** A wrapped line has more than one row. */
function isOnOuterRow(view: EditorView, $head: ResolvedPos, side: Side): boolean {
  const here = view.coordsAtPos($head.pos);
  const edge = view.coordsAtPos(side < 0 ? $head.start() : $head.end());
  return here.top < edge.bottom - 1 && edge.top < here.bottom - 1;
}

export const lineEdgeKeymap = {
  ArrowLeft: stepOut('left'),
  ArrowRight: stepOut('right'),
  'Shift-ArrowLeft': stepOut('left', { extendsSelection: true }),
  'Shift-ArrowRight': stepOut('right', { extendsSelection: true }),
  'Ctrl-ArrowLeft': stepOut('left', { byWord: true }),
  'Ctrl-ArrowRight': stepOut('right', { byWord: true }),
  'Shift-Ctrl-ArrowLeft': stepOut('left', { extendsSelection: true, byWord: true }),
  'Shift-Ctrl-ArrowRight': stepOut('right', { extendsSelection: true, byWord: true }),
  'Shift-ArrowUp': extendOverCode(-1),
  'Shift-ArrowDown': extendOverCode(1),
};
