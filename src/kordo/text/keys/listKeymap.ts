/*
 * Splits, joins, indents and removes list items from the keyboard, and joins a list with the text
 * beside it. Edits are gathered in a transaction that goes out only if a dispatch was given; the
 * result tells whether the key was taken, and false leaves it to the next handler. Backspace and
 * Delete take out a selection, and with a caret act just at a line's edge. Enter and Shift-Enter
 * get the key only after partLines has declined it.
 */
import { chainCommands, joinTextblockForward, splitBlockKeepMarks } from 'prosemirror-commands';
import type { Fragment, Node, ResolvedPos } from 'prosemirror-model';
import {
  type Command,
  type EditorState,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import { canSplit } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import type { Dispatch } from '../../base/commands/commandModule';
import { throttledKey } from '../../base/commands/throttledKey';
import { deleteText, removeSelected } from '../../base/document/deleteText';
import { caretIn, isAtEnd, isAtStart, startsWithLine } from '../../base/document/places';
import { isLi } from '../../base/lists/listItems';
import {
  inList,
  innermostList,
  isList,
  joinAdjacentLists,
  joinListsAt,
  joinListsBelow,
  outermostListPos,
  paragraphsAndListItems,
  pullNextTextblockIntoCaret,
  rangeAround,
} from '../../base/lists/lists';
import { isInTable } from '../../base/tables/tableFinders';
import { newBlockId } from '../../base/views/blockId';
import { addNextBox } from '../todo/addNextBox';
import { partLines } from './partLines';
import { runCommand } from './runCommand';
import { dispatchSplit, marksToCarry } from './splitAndTell';

/** The item whose paragraph holds the position. */
const itemOf = ($pos: ResolvedPos): Node | null =>
  $pos.depth > 1 && isLi($pos.node(-1)) ? $pos.node(-1) : null;

/** Deletes text that is selected over several lines. */
const deleteLines: Command = ({ tr }, dispatch) => {
  if (!deleteText(tr)) return false;
  dispatch?.(tr.scrollIntoView());
  return true;
};

/** The end of the last item, at any depth, of a list that ends at the position. */
function lastItemEnd(doc: Node, listEnd: number): ResolvedPos {
  // Steps inwards through the ends of nested lists until an item stands right before. If a list
  // ends at 20 and its last child is a nested list, 19 has that list before it, 18 the nested
  // list's last item, and the result is 17, inside that item.
  let pos = listEnd - 1;
  while (!isLi(doc.resolve(pos).nodeBefore)) pos--;
  return doc.resolve(pos - 1);
}

/** Words that an emptied task takes up aren't done as its own were. */
function reopenFor(tr: Transaction, item: number, { size }: Fragment): void {
  const { attrs, content } = tr.doc.nodeAt(item)!;
  // Size 2 is one empty paragraph, its start and its end, so an item with words of its own keeps
  // its tick. Setting an attribute shifts no position: callers go on with those they have.
  if (size && attrs.checked && content.size === 2) tr.setNodeAttribute(item, 'checked', false);
}

/** Moves the text behind a list into the list's last item. */
function moveIntoList(tr: Transaction, $caret: ResolvedPos): void {
  // The transaction must not have shifted anything yet, as the caret's old positions are used on
  // it. The paragraph lies behind the list, so deleting it leaves $end valid.
  const $end = lastItemEnd(tr.doc, $caret.before());
  const { content } = $caret.parent;
  reopenFor(tr, $end.before(), content);
  tr.delete($caret.before(), $caret.after());
  const last = $end.nodeBefore;
  if (last?.isTextblock) tr.insert($end.pos - 1, content);
  else tr.insert($end.pos, tr.doc.type.schema.nodes.p.create(null, content));
  // The caret stands at the seam, in front of the moved words, whether they joined a line or got a
  // paragraph of their own.
  tr.setSelection(TextSelection.create(tr.doc, last?.isTextblock ? $end.pos - 1 : $end.pos + 1));
}

/**
 * At the start of an item this drops an empty item above, joins the two or outdents; right behind
 * a list it moves the paragraph into the last item.
 */
const backspace: Command = (state, dispatch) => {
  if (!state.selection.empty) return deleteLines(state, dispatch);
  const $caret = caretIn(state.selection);
  if (!$caret?.depth || !isAtStart($caret)) return false;
  const { tr, doc } = state;
  if (itemOf($caret) && $caret.index(-1) === 0) {
    const list = $caret.node(-2);
    const index = $caret.index(-2);
    const above = index > 0 && isLi(list.child(index - 1)) ? list.child(index - 1) : null;
    const isBetweenItems = above && index < list.childCount - 1;
    // Joined to it, or out of the list, a done task's words would lose their tick.
    if ($caret.node(-1).attrs.checked && above?.content.size === 2) {
      dispatch?.(tr.delete($caret.before(-1) - above.nodeSize, $caret.before(-1)).scrollIntoView());
      return true;
    }
    // Depth 3 is document, list, item, paragraph, so only items of a top-level list are joined.
    // The first and the last child of a list, and nested items, are outdented.
    if ($caret.depth !== 3 || !isBetweenItems) return runCommand('outdent', state, dispatch);
    const item = $caret.before(-1);
    reopenFor(tr, item - above.nodeSize, $caret.parent.content);
    // Takes out four boundaries: the end of the paragraph and item above, the start of this item
    // and paragraph. With "ab" and "cd" in a list at 0, the second item is at 7, and deleting 5 to
    // 9 leaves "abcd".
    dispatch?.(tr.delete(item - 2, item + 2).scrollIntoView());
    return true;
  }
  if ($caret.parent.type.spec.isolating || !isList(doc.resolve($caret.before()).nodeBefore)) return false;
  moveIntoList(tr, $caret);
  // Without the paragraph between them, two lists can now touch.
  dispatch?.(joinListsBelow(tr).scrollIntoView());
  return true;
};

/**
 * Works at a line's end only: text before a list draws in the list's first text, and an item draws
 * in what follows it, inside the list or behind it.
 */
const deleteForward: Command = (state, dispatch) => {
  if (!state.selection.empty) return deleteLines(state, dispatch);
  const $caret = caretIn(state.selection);
  if (!$caret?.depth || !isAtEnd($caret)) return false;
  const { tr, doc } = state;
  const item = itemOf($caret);
  if (!item) {
    if (!isList(doc.resolve($caret.after()).nodeAfter)) return false;
    pullNextTextblockIntoCaret(tr, $caret, doc.resolve($caret.after()));
    dispatch?.(tr.scrollIntoView());
    return true;
  }
  const next = Selection.findFrom(doc.resolve($caret.after()), 1, true);
  if (!next) return false;
  const list = outermostListPos($caret) ?? 0;
  const listEnd = list + (doc.nodeAt(list)?.nodeSize ?? 0);
  // Text behind the outermost list is pulled in directly only if no neighbouring list could be
  // joined and a line follows.
  if (next.from > listEnd && !joinAdjacentLists(tr, $caret, 1)) {
    if (!startsWithLine(doc.resolve(listEnd).nodeAfter)) return false;
    reopenFor(tr, $caret.before(-1), next.$from.parent.content);
    pullNextTextblockIntoCaret(tr, $caret, doc.resolve(listEnd));
    dispatch?.(joinListsBelow(tr).scrollIntoView());
    return true;
  }
  if (item.childCount > 1 || $caret.parent.content.size > 0) {
    // A next line in the same list is left to the next handler; only a change of list is dealt
    // with here.
    if (innermostList(next.$from) === $caret.node(-2)) return false;
    // This join starts from the state with a transaction of its own, so the lists are joined in
    // that one before it is dispatched.
    return joinTextblockForward(state, dispatch && (joined => dispatch(joinListsBelow(joined))));
  }
  const { from, to } = rangeAround($caret);
  // An item with just an empty line has nothing to join, so it is deleted, and the lists that then
  // meet at its place are joined.
  tr.delete(from, to);
  joinListsAt(tr, from);
  dispatch?.(tr.scrollIntoView());
  return true;
};

/**
 * True for the last child: the second of two lines has index 1, and indexAfter gives 2, the child
 * count.
 */
const isAtItemEnd = ($line: ResolvedPos) => $line.indexAfter(-1) === $line.node(-1).childCount;

/** An empty last line of an item with text becomes the next item. */
function makeItemOfLine(tr: Transaction, $line: ResolvedPos): Transaction {
  const { type, attrs } = $line.node(-1);
  const next = { type, attrs: { ...attrs, blockId: newBlockId(), checked: false, value: null } };
  return tr.split($line.before(), 1, [next]).scrollIntoView();
}

/**
 * An empty line becomes an item or is outdented, a line with only a check box loses the box, and
 * any other line of an item is split.
 */
const enter: Command = (state, dispatch, view) => {
  const { selection } = state;
  const { $from, $to } = selection;
  if ($from.nodeAfter?.isBlock || $from.depth < 2) return false;
  const { parent } = $from;
  if (!$from.sameParent($to)) {
    const isText = selection instanceof TextSelection;
    return isText && itemOf($from) !== null && splitItem(state, false, dispatch, view);
  }
  if (parent.content.size === 0) {
    if (!inList($from)) return false;
    // The key counts as taken even if the outdent changes nothing, so no later handler splits the
    // empty line.
    if ($from.index(-1) > 0 && isAtItemEnd($from)) dispatch?.(makeItemOfLine(state.tr, $from));
    else runCommand('outdent', state, dispatch);
    return true;
  }
  const hasBox = parent.firstChild?.type.name === 'todo';
  if (hasBox && parent.childCount === 1) {
    dispatch?.(state.tr.delete($from.start(), $from.end()));
    return true;
  }
  return itemOf($from) !== null && splitItem(state, hasBox, dispatch, view);
};

/**
 * Expects a selection that starts in an item, and splits paragraph and item together, hence depth
 * 2.
 */
function splitItem(
  state: EditorState,
  hasBox: boolean,
  dispatch: Dispatch | undefined,
  view: EditorView | undefined,
): boolean {
  const { tr } = state;
  removeSelected(tr);
  const { $from } = tr.selection;
  if (!itemOf($from) || !canSplit(tr.doc, $from.pos, 2)) return false;
  if (!dispatch) return true;
  // Read before the split, while the caret is still in the old line.
  const marks = marksToCarry(state, tr);
  const { type, attrs } = $from.node(-1);
  const fresh = { blockId: newBlockId(), checked: false };
  const opensAbove = isAtStart($from) && $from.index(-1) === 0;
  // The lower item loses its value in either case. Splitting a done "abcd" after "ab" leaves tick
  // and id with "ab"; at its very start, the lower item keeps them and the empty one above gets
  // the fresh ones.
  tr.split($from.pos, 2, [{ type, attrs: { ...attrs, value: null, ...(!opensAbove && fresh) } }, null]);
  // Room made above an item leaves what is said of the item with its text.
  if (opensAbove) {
    for (const [name, value] of Object.entries(fresh)) tr.setNodeAttribute($from.before(-1), name, value);
  }
  // From before its box, Enter has taken that along.
  if (hasBox && tr.selection.$from.nodeAfter?.type.name !== 'todo') addNextBox(tr, $from);
  // Stored marks come last, since each further step would clear them.
  dispatchSplit(view, state, tr.setStoredMarks(marks).scrollIntoView(), dispatch);
  return true;
}

/** A further line in the same item, also when all text of the list was selected. */
const shiftEnter: Command = (state, dispatch, view) => {
  const { $from, $to } = state.selection;
  if (!itemOf($from)) return false;
  if ($from.sameParent($to)) return splitBlockKeepMarks(state, dispatch, view);
  const { tr } = state;
  removeSelected(tr);
  const { pos } = tr.selection.$from;
  if (!canSplit(tr.doc, pos)) return false;
  // Depth 1 splits only the paragraph, so both halves stay in the item.
  dispatch?.(tr.split(pos).setStoredMarks(marksToCarry(state, tr)).scrollIntoView());
  return true;
};

/**
 * Takes the key for list items, and outside tables also for several paragraphs, a line's start or
 * code. Otherwise Tab is left to the next handler.
 */
const tab: Command = (state, dispatch) => {
  const range = state.selection.ranges[0];
  const { $from } = range;
  const { listItems, paragraphs } = paragraphsAndListItems(state.doc, range);
  // A paragraph at 5 has its first letter at 6, so a difference of one means the selection begins
  // with the line.
  const startsLine = paragraphs[0]?.pos === $from.pos - 1;
  const isInCode = $from.parent.type.name === 'codeblock';
  const indents =
    listItems.length > 0 || (!isInTable($from) && (paragraphs.length > 1 || startsLine || isInCode));
  if (indents) runCommand('indent', state, dispatch);
  return indents;
};

/**
 * Outside tables the key is taken even with nothing to outdent, or the browser would move the
 * focus.
 */
const shiftTab: Command = (state, dispatch) => {
  const range = state.selection.ranges[0];
  const { listItems } = paragraphsAndListItems(state.doc, range);
  if (isInTable(range.$from) && !listItems.length) return false;
  runCommand('outdent', state, dispatch);
  return true;
};

/** Items, and blocks beside lists. */
export const listKeymap = (): Record<string, Command> => ({
  Backspace: backspace,
  Delete: deleteForward,
  Enter: throttledKey(chainCommands(partLines, enter)),
  'Shift-Enter': chainCommands(partLines, shiftEnter),
  Tab: tab,
  'Shift-Tab': shiftTab,
});
