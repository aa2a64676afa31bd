import { type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import { NodeSelection, Selection, type Transaction } from 'prosemirror-state';
import { CellSelection, TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { withoutMindMapMarks } from '../../../common/text/mindMapMarks';
import { dropPointAt } from '../../base/clipboard/dropPointAt';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { removeSelected } from '../../base/document/deleteText';
import { isAtEnd, isAtStart } from '../../base/document/places';
import { dragOf, setDrag } from '../../base/editor/frameworkInternals';
import { asDrop, writeBlocksAnew } from '../../base/editor/sharedMetas';
import type { DragRecord } from '../../base/editor/viewHooks';
import { hasRole } from '../../base/schema/nodeRoles';
import { lendCells } from '../../base/tables/LentCells';
import { isInSmartTable } from '../../base/tables/tableFinders';
import { clipboardMarkup } from '../clipboardMarkup.carried';
import { fitToCaret, textOfCell } from '../paste/fitToCaret';
import { readOutsideHtml } from '../paste/pastedHtml';
import { withoutLineEnd } from '../paste/wholeLines';
import { textSlice } from '../textSlice';
import { dropRemovesProtectedNode, getDropContext } from './dragState';
import { copyOf } from './startDrag';

/** The content as the place takes it. */
export function transformForDrop(
  view: EditorView,
  slice: Slice,
  $context: ResolvedPos,
  dragging: DragRecord | null,
): Slice {
  const vqclipboard = !!dragging?.slice;
  return clipboardMarkup().transformPastedSliceChain(slice, view.state, {
    vqclipboard,
    dragging,
    $context,
    drop: true,
  });
}

/** What was dragged in from outside; null for files, which are others' business. */
function outsideContent(view: EditorView, data: DataTransfer, $context: ResolvedPos): Slice | null {
  const [html, text] = ['text/html', 'text/plain'].map(type => withoutMindMapMarks(data.getData(type), type));
  if (!html && !text) return null;
  const isCode = $context.parent.type.name === 'codeblock';
  return html && !(isCode && text)
    ? readOutsideHtml(view, html, $context, { drop: true })
    : textSlice(text, $context);
}

/** Whole lines go above the one at whose start they are dropped. Of any other line the rest stays what it is. */
function draggedContent(selected: Slice, $drop: ResolvedPos): Slice {
  const dragged = textOfCell(selected);
  const lines = withoutLineEnd(dragged);
  const slice = lines ?? dragged;
  if (!hasRole($drop.parent, 'line')) return slice;
  if (lines && isAtStart($drop) && !isAtEnd($drop)) return new Slice(lines.content, 0, 0);
  const fitted = fitToCaret(slice, { $from: $drop, $to: $drop });
  // It begins where it was dropped, and not beside that line.
  return fitted.content.eq(slice.content)
    ? new Slice(slice.content, slice.openStart, fitted.openEnd)
    : fitted;
}

function selectDropped(tr: Transaction, pos: number, single: Node | null, content: Slice): void {
  const $pos = tr.doc.resolve(pos);
  const first = content.content.firstChild;
  const isSmartTable = first?.type.name === 'smarttable';
  const dropped = $pos.nodeAfter;
  if (isSmartTable && !isInSmartTable($pos) && dropped?.type.name === 'smarttable') {
    const { map } = TableMap.get(dropped);
    const start = pos + 1;
    lendCells(tr.setSelection(CellSelection.create(tr.doc, start + map[0], start + map[map.length - 1])));
    return;
  }
  if (single && NodeSelection.isSelectable(single) && dropped?.sameMarkup(single)) {
    tr.setSelection(new NodeSelection($pos));
    return;
  }
  let end = pos;
  tr.mapping.maps[tr.mapping.maps.length - 1].forEach((_from, _to, _newFrom, newTo) => {
    end = newTo;
  });
  tr.setSelection(Selection.near(tr.doc.resolve(end), -1));
}

/** Puts what was dragged where it was dropped. False when the drop is for others: it brings files. */
export function handleDrop(view: EditorView, event: DragEvent): boolean {
  if (!view.editable) return false;
  const dragging = dragOf(view);
  const data = event.dataTransfer;
  const $drop = getDropContext(view, event);
  // A table that others have moved since the pointer did is asked anew which of its lines are there.
  if (dragging?.tableDrag && $drop)
    view.someProp('handleDropCursor', ask => ask(view, $drop.pos, event.clientX, event.clientY, 0));
  setDrag(view, null);
  if (!data || !$drop) return false;
  // The Windows client takes the files itself, and so the picture of which a browser also drags the markup.
  if (!dragging?.slice && data.files.length && platform.getIsWin()) {
    event.preventDefault();
    return true;
  }
  const { selection, doc } = view.state;
  // Only the selection that is being dragged can't take what is dropped.
  if (dragging?.slice && $drop.pos > selection.from && $drop.pos < selection.to) {
    event.preventDefault();
    return true;
  }
  // It has gone meanwhile, by somebody else or with its note: nobody wants it back here.
  if (dragging?.slice && dragging.move && selection.empty) {
    event.preventDefault();
    return true;
  }
  const dragged = dragging?.slice;
  const original = dragged ? draggedContent(dragged, $drop) : outsideContent(view, data, $drop);
  if (!original) return false;
  event.preventDefault();
  const processed = transformForDrop(view, original, $drop, dragging);
  if (dropRemovesProtectedNode(view, original, processed)) return true;
  const isCopy = !!dragged && !dragging?.move;

  const answer = view.someProp('handleDropEvent', handle =>
    handle(view, event, processed, dragging ?? {}, $drop, original),
  );
  if (answer === true) {
    // The handle that was dragged has the focus: what is typed next would go nowhere. After a refusal it would
    // take the place of the block that is still selected.
    if (view.state.doc !== doc) view.focus();
    return true;
  }
  const { insertPos, insertTo, tr = view.state.tr, slice: content = processed } = answer || {};
  const slice = isCopy
    ? new Slice(copyOf(content.content, true), content.openStart, content.openEnd)
    : content;
  const from = insertPos ?? dropPointAt(view, event, $drop.pos, slice);
  const to = insertTo ?? from;

  const stepsBefore = tr.steps.length;
  if (dragging?.move) removeSelected(tr);
  const mapping = tr.mapping.slice(stepsBefore);
  const [start, end] = [mapping.map(from), mapping.map(to)];
  const isClosed = slice.openStart === 0 && slice.openEnd === 0;
  const single = isClosed && slice.content.childCount === 1 ? slice.content.firstChild : null;
  const before = tr.doc;
  if (single) tr.replaceRangeWith(start, end, single);
  else tr.replaceRange(start, end, slice);
  if (tr.doc.eq(before)) return true;

  selectDropped(tr, start, single, slice);
  view.focus();
  view.dispatch(asUndoStep(asDrop(writeBlocksAnew(tr))));
  return true;
}
