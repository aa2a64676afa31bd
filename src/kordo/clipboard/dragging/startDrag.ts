import { Fragment, Slice } from 'prosemirror-model';
import { type EditorState, NodeSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { platform } from '../../base/config/platform';
import { dragOf, drawnBy, finishPress, setDrag } from '../../base/editor/frameworkInternals';
import type { DragRecord } from '../../base/editor/viewHooks';
import { hasRole } from '../../base/schema/nodeRoles';
import { headInfosOf } from '../../base/tables/headInfos';
import { getTableCellRect } from '../../base/tables/tableSelection';
import { textSlice } from '../textSlice';

function selectNode(view: EditorView, pos: number): void {
  const { doc, tr } = view.state;
  view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)));
}

/** The draggable node whose element the event came from. */
function draggableNodeAt(view: EditorView, target: EventTarget | null): number | null {
  for (
    let element = target as HTMLElement | null;
    element && element !== view.dom;
    element = element.parentElement
  ) {
    const desc = drawnBy(element);
    if (desc?.node) return desc.node.type.spec.draggable ? desc.posBefore : null;
  }
  return null;
}

/** Says of dragged cells which table they are from, and whether they are whole columns or rows of it. */
function describeCells(view: EditorView, selection: CellSelection): Partial<DragRecord> {
  const { tableInfo, rect } = getTableCellRect(selection.$anchorCell, selection.$headCell);
  const isSmart = tableInfo.node.type.name === 'smarttable';
  const drag: Partial<DragRecord> = { tableType: isSmart ? 'smarttable' : 'table' };
  const handle = view.tableHandlePressed;
  view.tableHandlePressed = null;
  const [isColumns, isRows] = [selection.isColSelection(), selection.isRowSelection()];
  if (handle === 'table' && isColumns && isRows) drag.tableDrag = 'table';
  const { left, right, top, bottom } = rect;
  if (handle === 'column' && isColumns) {
    drag.tableDrag = 'column';
    drag.tableDragCount = right - left;
    if (isSmart) drag.tableHeadInfos = headInfosOf(tableInfo.node).slice(left, right);
  }
  if (handle === 'row' && isRows) {
    drag.tableDrag = 'row';
    drag.tableDragCount = bottom - top;
  }
  return drag;
}

/** Makes the dragged thing the selection and says what is known of it; null when there is nothing to drag. */
function takeHold(view: EditorView, event: DragEvent, pressed: number | null): Partial<DragRecord> | null {
  const { selection } = view.state;
  if (selection instanceof CellSelection) return describeCells(view, selection);
  const at = selection.empty ? null : view.posAtCoords({ left: event.clientX, top: event.clientY });
  const end = selection instanceof NodeSelection ? selection.to - 1 : selection.to;
  if (at && at.pos >= selection.from && at.pos <= end) return {};
  const node = pressed ?? draggableNodeAt(view, event.target);
  if (node === null) return null;
  selectNode(view, node);
  return {};
}

/** Lets the user drop a media file of the note outside the application. */
function offerDownload(view: EditorView, event: DragEvent, data: DataTransfer): void {
  if (!platform.getIsWin() && !platform.getIsWeb()) return;
  const node = view.state.doc.nodeAt(view.posAtDOM(event.target as Node, 0));
  const around = view.state.selection instanceof NodeSelection ? view.state.selection.node : node;
  const media = [node, around].find(candidate => hasRole(candidate, 'attachment', 'picture'));
  const url = media?.attrs.url || media?.attrs.src;
  if (!media || !url) return;
  const isPlainImage = media.type.name === 'img';
  const mime: string = media.attrs.mime || (isPlainImage ? 'image/jpeg' : 'application/octet-stream');
  const extension = isPlainImage ? 'jpg' : media.attrs.mime?.split('/')[1] || 'unknown';
  const name: string = media.attrs.filename || media.attrs.name || `${Date.now()}.${extension}`;
  data.setData('DownloadURL', `${mime}:${name.replaceAll(':', '-')}:${new URL(url, document.baseURI).href}`);
}

/** Words out of one line leave the table, list or quote that they stood in behind. */
function withoutBlocks(slice: Slice): Slice {
  let { content } = slice;
  for (let depth = 0; depth < slice.openStart; depth++) {
    if (content.childCount !== 1) return slice;
    content = content.firstChild!.content;
  }
  return slice.openStart === slice.openEnd && content.firstChild?.isInline ? new Slice(content, 0, 0) : slice;
}

/**
 * What is said of words and blocks stays with them: a copy has no comments. Where it is put, it gets names of its own,
 * by which the page finds cells and sections.
 */
export function copyOf(content: Fragment, isPut = false): Fragment {
  return Fragment.fromArray(
    content.content.map(node => {
      const marks = node.marks.filter(({ type }) => type.name !== 'comment');
      if (node.isText) return node.mark(marks);
      const { comment, ...attrs } = node.attrs;
      const own = isPut ? { ...attrs, blockId: null } : attrs;
      return node.type.create(own, copyOf(node.content, isPut), marks);
    }),
  );
}

function heldSlice(slice: Slice, isCopy: boolean): Slice {
  const held = withoutBlocks(slice);
  return isCopy ? new Slice(copyOf(held.content), held.openStart, held.openEnd) : held;
}

/** What is selected in a code block comes out of it as lines of text. */
function selectedCode({ doc, selection }: EditorState): Slice | null {
  const { $from, $to, from, to, empty } = selection;
  if (empty || $from.parent.type.name !== 'codeblock' || !$from.sameParent($to)) return null;
  return textSlice(doc.textBetween(from, to), doc.resolve(0));
}

/** What others write in the dragged thing meanwhile goes along. */
export function renewDrag(view: EditorView): void {
  const drag = dragOf(view);
  const { selection } = view.state;
  if (!drag?.slice || selection.empty) return;
  drag.slice =
    selectedCode(view.state) ?? heldSlice(view.serializeForClipboard(selection.content()).slice, !drag.move);
  if (!drag.tableHeadInfos || !(selection instanceof CellSelection)) return;
  const { tableInfo, rect } = getTableCellRect(selection.$anchorCell, selection.$headCell);
  drag.tableHeadInfos = headInfosOf(tableInfo.node).slice(rect.left, rect.right);
}

/** Decides what is dragged, and puts it into the drag's data. */
export function startDrag(view: EditorView, event: DragEvent): void {
  const pressed = finishPress(view);
  const data = event.dataTransfer;
  if (!data) return;
  const isCopy = browserChecks.isMac ? event.metaKey : event.ctrlKey;
  const target = event.target as globalThis.Node;
  const code = selectedCode(view.state);
  if (code && (target instanceof Element ? target : target.parentElement)?.closest('.cm-content')) {
    // The code editor has seen to the data. A copy is like text from outside.
    if (!isCopy) setDrag(view, { move: true, slice: code });
    return;
  }
  const hold = takeHold(view, event, pressed);
  if (!hold) return;
  const { dom, text, slice } = view.serializeForClipboard(view.state.selection.content());
  if (!data.files.length) data.clearData();
  data.effectAllowed = 'copyMove';
  data.setData('text/html', dom.innerHTML);
  data.setData('text/plain', text);
  if (hold.tableDrag === 'column' || hold.tableDrag === 'row') {
    const type = `x.drop-as/${hold.tableDrag}`;
    data.setData(type, type);
  }
  setDrag(view, { ...hold, move: !isCopy, slice: heldSlice(slice, isCopy) });
  offerDownload(view, event, data);
}
