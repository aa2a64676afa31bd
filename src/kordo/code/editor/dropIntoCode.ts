import type { EditorView as CodeView } from '@codemirror/view';
import type { Fragment, Slice } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { FoldState } from '../../base/blocks/foldedBlocks';
import { asUndoStep } from '../../base/commands/undoSteps';
import { blockText } from '../../base/document/findNodes';
import { dragOf } from '../../base/editor/frameworkInternals';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { asDrop } from '../../base/editor/sharedMetas';
import { hasRole } from '../../base/schema/nodeRoles';

function isFoldedHeading({ openStart, openEnd, content }: Slice): boolean {
  const only = content.childCount === 1 ? content.firstChild : null;
  return !openStart && !openEnd && only?.type.name === 'h' && only.attrs.opened === FoldState.Close;
}

/** What is dragged, without the cell or whatever else it was selected in. */
function draggedContent({ content, openStart, openEnd }: Slice): Fragment {
  let inner = content;
  for (let open = Math.min(openStart, openEnd); open > 1 && inner.childCount === 1; open--)
    inner = inner.child(0).content;
  return inner;
}

/** Only writing becomes code: a picture, a file or a table would be lost. */
function isWriting(content: Fragment): boolean {
  let isText = content.size > 0;
  content.descendants(node => {
    isText &&= node.isText || node.isTextblock || hasRole(node, 'list', 'item', 'box');
    return isText;
  });
  return isText;
}

const isWelcome = (slice: Slice) => !isFoldedHeading(slice) && isWriting(draggedContent(slice));

function setDragState(
  view: EditorView,
  state: { dragging: boolean; dropping: boolean; preventingDrop: boolean },
) {
  view.dispatch(view.state.tr.setMeta(pluginKeys.dragDrop, state));
}

/** A drag of the note's own comes over the code. Others are the code editor's business. */
export function onDragEnter(view: EditorView): boolean {
  const slice = dragOf(view)?.slice;
  if (slice) setDragState(view, { dragging: true, dropping: false, preventingDrop: !isWelcome(slice) });
  return false;
}

/** Moves what is dragged into the code, as one step to undo. */
export function handleDrop(
  view: EditorView,
  code: CodeView,
  event: DragEvent,
  slice: Slice,
  pos: number,
): void {
  const at = code.posAtCoords({ x: event.clientX, y: event.clientY });
  if (at === null) return;
  const text = draggedContent(slice)
    .content.map(node => node.text ?? blockText(node))
    .join('\n');
  const { tr, schema, selection } = view.state;
  const place = pos + 1 + at;
  if (!text || (place > selection.from && place < selection.to)) return;
  tr.deleteSelection();
  const start = tr.mapping.map(place);
  tr.insert(start, schema.text(text)).setSelection(TextSelection.create(tr.doc, start + text.length));
  view.dispatch(asUndoStep(asDrop(tr)));
}

/**
 * Moves selected code within its block, with what others have written in it since the drag began: the drag's own
 * data are of that time.
 */
function moveSelected(code: CodeView, { clientX, clientY, altKey, ctrlKey }: DragEvent): boolean {
  const { state } = code;
  if (state.readOnly || (browserChecks.isMac ? altKey : ctrlKey)) return false;
  const { from, to } = state.selection.main;
  const at = code.posAtCoords({ x: clientX, y: clientY }, false);
  const changes = state.changes([
    { from, to },
    { from: at, insert: state.sliceDoc(from, to) },
  ]);
  const selection = { anchor: changes.mapPos(at, -1), head: changes.mapPos(at, 1) };
  code.dispatch({ changes, selection, userEvent: 'move.drop' });
  return true;
}

export function onDrop(view: EditorView, code: CodeView, event: DragEvent, pos: number | undefined): boolean {
  const drag = dragOf(view);
  if (!drag?.slice) return false;
  const { $from, $to } = view.state.selection;
  const isOwn = $from.depth > 0 && $from.sameParent($to) && $from.before() === pos;
  if (isOwn && !moveSelected(code, event)) return false;
  event.preventDefault();
  if (!isOwn && drag.move && pos !== undefined && isWelcome(drag.slice))
    handleDrop(view, code, event, drag.slice, pos);
  setDragState(view, { dragging: false, dropping: false, preventingDrop: false });
  view.dragging = null;
  return true;
}
