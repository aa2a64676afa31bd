import type { Slice } from 'prosemirror-model';
import { Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection, handlePaste as pasteCells } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { joinUndoStep } from '../../base/commands/undoSteps';
import { removeEmptiedLine } from '../../base/document/deleteText';
import { findAncestorPos } from '../../base/document/findNodes';
import { isAtStart } from '../../base/document/places';
import { asPaste, isPaste } from '../../base/editor/sharedMetas';
import { isInsideTextInput } from '../../base/page/textFields';
import { hasRole } from '../../base/schema/nodeRoles';
import { leaveText } from '../../base/writer/leaveSelection';
import { writeBelowBlock } from '../../base/writer/placeBelow';
import { roomInLines, spareBox } from '../../base/writer/spareBox';
import { bringComments, putCutBack } from '../lastCut';
import type { PasteOptions } from '../pasteOptions';
import { blocksLeftOut, insertBelow } from './blocksLeftOut';
import { fitToCaret, textOfCell } from './fitToCaret';
import { pasteBesideItem } from './pasteBesideItem';
import { selectAfterPaste } from './selectAfterPaste';
import { placeWholeLines } from './wholeLines';

/** Whether its last line stays apart from what follows the caret. */
function endsClosed({ content, openEnd }: Slice): boolean {
  let depth = 1;
  let last = content.lastChild;
  for (; last && !last.isTextblock; last = last.lastChild) depth++;
  return !!last && openEnd < depth;
}

/** The caret goes after the text that was inserted, and not to the text that follows. */
function selectInsertionEnd(tr: Transaction, slice: Slice): void {
  // An empty cell has nothing to go in, and the caret stays.
  if (!tr.docChanged) return;
  let end = 0;
  tr.mapping.maps.at(-1)?.forEach((_from, _to, _newFrom, newTo) => {
    end ||= newTo;
  });
  const $end = tr.doc.resolve(end);
  const isInNextLine = $end.parent.isTextblock && !$end.parentOffset && endsClosed(slice);
  tr.setSelection(Selection.near(isInNextLine ? tr.doc.resolve($end.before()) : $end, -1));
}

/** A line that holds pasted text alone stands as that did: a title that comes with its text is centred here too. */
function placeFirstLine(tr: Transaction, { content, openStart }: Slice): void {
  const { $from } = tr.selection;
  const { firstChild: first, childCount } = content;
  const startsLine = $from.depth === 1 && !$from.parentOffset && first?.type === $from.parent.type;
  if (!startsLine || !openStart || childCount < 2) return;
  for (const name of ['textAlign', 'indent', 'backgroundColor'])
    if (first.attrs[name]) tr.setNodeAttribute($from.before(), name, first.attrs[name]);
}

/** Words, which go on in the caret's line, and no task that brings its own box. */
function beginsWithWords({ content, openStart }: Slice): boolean {
  let first = content.firstChild;
  for (let open = openStart; open > 0; open--) first = first?.firstChild ?? null;
  return !!first?.isInline && first.type.name !== 'todo';
}

/** Whether whole lines are selected, and nothing of the one below. */
export const endsBeforeLine = ({ $from, $to }: Selection): boolean =>
  isAtStart($from) && isAtStart($to) && !$from.sameParent($to);

/** Whether it leads into code, or from one box into another: the rest of that would fall into the pasted lines. */
function entersBox({ $from, $to }: Selection): boolean {
  const [first, last] = [$from, $to].map($pos => findAncestorPos($pos, node => hasRole(node, 'box'))?.pos);
  return hasRole($to.parent, 'code') || (first !== undefined && last !== undefined && first !== last);
}

/** As every plugin adapts it to the place where it lands. */
function adapted(view: EditorView, slice: Slice, options: PasteOptions): Slice {
  let result = slice;
  view.someProp('transformPastedSlice', hook => {
    result = hook(result, view, options);
  });
  return result;
}

/** Lets every plugin adapt the content, or take the paste over; otherwise it replaces the selection. */
export function insertSlice(view: EditorView, content: Slice, options: PasteOptions): void {
  // The key that asked the host took the focus away, without which no caret is scrolled to.
  if (!view.hasFocus() && !isInsideTextInput(document.activeElement)) view.focus();
  const pasted = textOfCell(content);
  // Code asks for text alone, also where more than code has just been cut.
  const asText = options.matchStyle && !hasRole(view.state.selection.$from.parent, 'code');
  const putBack = !asText && putCutBack(view.state, options.pasteValue ?? '');
  if (putBack) view.dispatch(putBack);
  // Where nothing comes, as of a picture that the host couldn't fetch, the selected lines stay.
  else if (pasted.size) {
    writeBelowBlock(view);
    const { slice: lines, leave } = placeWholeLines(view, pasted);
    let slice = adapted(view, lines, options);
    const hasWords = beginsWithWords(slice);
    const { selection } = view.state;
    const makesRoom = hasWords || endsBeforeLine(selection) || entersBox(selection);
    const room = makesRoom ? roomInLines(view.state) : null;
    if (room) {
      view.dispatch(room);
      // The first line may be gone, and the next one of another kind.
      slice = adapted(view, lines, options);
    } else if (hasWords) spareBox(view);
    const leftOut = blocksLeftOut(pasted, slice, view.state.selection.$from);
    // An empty line that takes the place of others leaves only their end.
    const replacesLines = lines !== pasted && !view.state.selection.empty;
    if (slice.size || replacesLines) replaceSelection(view, slice, options);
    if (leftOut.length) {
      const below = insertBelow(view.state, leftOut, options);
      bringComments(view, below, options.pasteValue ?? '');
      view.dispatch(below);
    }
    leave?.();
  }
}

/** The rest of a list that blocks have parted stays a list of its kind. What goes on a line joins the list of that. */
function keepListKind(tr: Transaction, { from, $to: $rest }: Selection, endsInList: boolean): void {
  const $now = tr.doc.resolve(tr.mapping.map($rest.pos));
  const [before, now] = [$rest, $now].map($pos => ($pos.depth > 2 ? $pos.node(-2) : null));
  if (!before || !now || !hasRole(before, 'list') || !hasRole(now, 'list') || $now.before(-2) < from) return;
  if (before.type === now.type) return;
  if (!endsInList) tr.setNodeMarkup($now.before(-2), before.type);
  // The line goes on in the last pasted item, and the items below it in a list of their own.
  else if ($now.indexAfter(-2) < now.childCount) tr.split($now.after(-1), 1, [{ type: before.type }]);
}

/** Blocks that are pasted at an edge of a line part it: on their other side nothing of it is left. */
function removeEmptiedLines(tr: Transaction, { $from, $to }: Selection, { openStart, openEnd }: Slice): void {
  const [isBefore, isBehind] = [$from.parentOffset > 0, $to.parentOffset < $to.parent.content.size];
  if (!openEnd && isBefore && !isBehind) removeEmptiedLine(tr, tr.mapping.map($to.pos));
  if (!openStart && isBehind && !isBefore) removeEmptiedLine(tr, $from.pos);
}

/** What a plugin puts in by itself, as behind a task's box, brings its comments and takes on the note's looks, too. */
function pasteByPlugin(view: EditorView, slice: Slice, options: PasteOptions): boolean {
  const { dispatch } = view;
  view.dispatch = tr => {
    if (isPaste(tr) && !(tr.selection instanceof CellSelection)) {
      bringComments(view, tr, options.pasteValue ?? '');
      asPaste(tr, !options.retainStyle);
    }
    dispatch(tr);
  };
  // The page never sees the event of a paste.
  const event = null as never;
  try {
    // Cells go into cells, one by one, where no table plugin has said otherwise.
    return !!view.someProp('handlePaste', hook => hook(view, event, slice)) || pasteCells(view, event, slice);
  } finally {
    view.dispatch = dispatch;
  }
}

function replaceSelection(view: EditorView, pasted: Slice, options: PasteOptions): void {
  const { selection } = view.state;
  const slice = selection instanceof TextSelection ? fitToCaret(pasted, selection) : pasted;
  if (pasteByPlugin(view, slice, options)) {
    const { state } = view;
    if (!(state.selection instanceof CellSelection)) return;
    // The next letter would take the place of all pasted cells.
    const tr = leaveText(state.tr);
    bringComments(view, tr, options.pasteValue ?? '', state.selection);
    view.dispatch(tr.docChanged ? joinUndoStep(tr, state) : tr);
    return;
  }
  const { tr } = view.state;
  const single =
    !slice.openStart && !slice.openEnd && slice.content.childCount === 1 && slice.content.firstChild;
  if (!pasteBesideItem(tr, slice)) {
    if (single) tr.replaceSelectionWith(single, false);
    else {
      placeFirstLine(tr, slice);
      tr.replaceSelection(slice);
    }
    if (!selectAfterPaste(tr, slice) && !single) selectInsertionEnd(tr, slice);
    keepListKind(tr, selection, hasRole(slice.content.lastChild, 'list'));
    removeEmptiedLines(tr, selection, slice);
  }
  bringComments(view, tr, options.pasteValue ?? '');
  view.dispatch(asPaste(tr, !options.retainStyle).scrollIntoView());
}
