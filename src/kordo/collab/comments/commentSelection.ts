/*
 * Answers two questions about the selection: what a new thread on it would be about, and which
 * threads it touches. For the first, ySelectionCommand checks canCommentSelection and then has
 * selectionAnchor build a range and a quote, which may move the selection on the way. For the
 * second, getThreadIdsAtSelection goes by the kind of selection to the marks in the text or to the
 * comments kept on a block. Lists and tables carry their threads themselves, so their items and
 * cells lead up to them.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import {
  AllSelection,
  type EditorState,
  NodeSelection,
  type Selection,
  TextSelection,
} from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { pageCommands } from '../../base/editor/pageCommands';
import { showsVersion } from '../../base/editor/sharedMetas';
import { isList } from '../../base/lists/lists';
import { hasRole, isClosedBox } from '../../base/schema/nodeRoles';
import { findAnyTable, findDataCell } from '../../base/tables/tableFinders';
import { mapTitle } from '../../base/text/mapTitle';
import { blockCommentsOf } from './commentAnchors';
import { encodePart } from './commentCodecs';
import { ThreadStatus } from './commentStatus';
import { positionToAnchor } from './rangePositions';
import { canCreateThread, delegatorOfNote, sortThreadIdsByCreateTime } from './threadRecords';

/** What a new thread is about; the host hands it back when the comment is written. */
export interface SelectionAnchor {
  range: number[];
  quote: { type: string; text: string };
}

/** The stored quote of a block that has none of its own. */
export const unknownBlockQuote = '未知模块';

export function quoteTextOfNode({ type, attrs, textContent }: Node): string {
  const { name } = type;
  if (hasRole(type, 'line', 'box', 'code', 'list')) return textContent;
  // A picture with the hash `h` and the name `a.png` is quoted as `h|a.png`.
  if (hasRole(type, 'picture', 'attachment')) return `${attrs.hash}|${attrs.filename}`;
  switch (name) {
    case 'onlinevideo':
      return attrs.href ?? '';
    case 'bookmark':
      return attrs.title || attrs.description || '';
    case 'baidupan':
      return attrs.name || attrs.path || '';
    case 'baidumap':
      return mapTitle(attrs);
    case 'mathblock':
      return attrs.latex;
    case 'smarttable':
    case 'table':
      return name;
    default:
      return unknownBlockQuote;
  }
}

/**
 * The search goes from the innermost node outwards and stops below depth 1, so the document itself
 * is never the answer.
 */
function nearest($pos: ResolvedPos, fits: (node: Node) => boolean): { node: Node; pos: number } | null {
  for (let depth = $pos.depth; depth > 0; depth--)
    if (fits($pos.node(depth))) return { node: $pos.node(depth), pos: $pos.before(depth) };
  return null;
}

const isWholeTable = (selection: Selection): selection is CellSelection =>
  selection instanceof CellSelection && selection.isRowSelection() && selection.isColSelection();

const isLine = (node: Node) => hasRole(node, 'line');
const isCode = (node: Node) => hasRole(node, 'code');

/** Whether a new thread may be made from what is selected. */
export function canCommentSelection({ state }: Pick<EditorView, 'state'>): boolean {
  if (!canCreateThread() || showsVersion(state)) return false;
  const { selection, doc } = state;
  // No thread is kept for a chip in the text, nor for a locked word, that is selected alone.
  if (selection instanceof NodeSelection)
    return !selection.node.isInline && (!isLine(selection.node) || quoteTextOfNode(selection.node) !== '');
  if (!(selection instanceof TextSelection)) return isWholeTable(selection);
  const { $from, $to, from, to } = selection;
  // A place outside a table, or in a cell without a type, counts as text.
  const holdsText = ($pos: ResolvedPos) =>
    (findDataCell($pos)?.node.attrs.typeInfo?.type ?? 'text') === 'text';
  if (!holdsText($from) || !holdsText($to)) return false;
  const isInCode = ($pos: ResolvedPos) => nearest($pos, isCode) !== null;
  // textBetween puts nothing between blocks, so a selection over empty lines alone gives an empty
  // string and is refused. In code an empty selection will do.
  return (isInCode($from) && isInCode($to)) || doc.textBetween(from, to) !== '';
}

/**
 * For a block `end` equals `start`, so both anchors name the same place. The two encoded parts
 * follow each other in one list; if either anchor can't be made, there is no range.
 */
function rangeOf(state: EditorState, start: number, end = start): number[] | null {
  // What is typed right behind a text while the comment is written isn't part of it.
  const [from, to] = [positionToAnchor(state, start), positionToAnchor(state, end, end > start ? -1 : 0)];
  return from && to && [...encodePart(from), ...encodePart(to)];
}

/** What a new thread on the selection would be about. */
function selectionAnchor(view: EditorView): SelectionAnchor | null {
  const { selection, tr } = view.state;
  if (selection instanceof NodeSelection && isLine(selection.node)) {
    const { from, to, node } = selection;
    if (!quoteTextOfNode(node)) return null;
    // A selected line is turned into a selection of its text, and the function starts again on the
    // new state. A line at 5 with the text `two` goes from 5–10 to 6–9. The check before keeps an
    // empty line out.
    view.dispatch(tr.setSelection(TextSelection.create(tr.doc, from + 1, to - 1)));
    return selectionAnchor(view);
  }
  let range: number[] | null = null;
  let quote = { type: 'text', text: '' };
  if (selection instanceof NodeSelection) {
    const { node, $from, from } = selection;
    // The thread on a list item is kept on its list, so the range points there while the quote is
    // that of the item. An item without a list around it gives no range.
    const list = node.type.name === 'li' ? nearest($from, isList) : { pos: from };
    range = list && rangeOf(view.state, list.pos);
    quote = { type: node.type.name, text: quoteTextOfNode(node) };
  } else if (isWholeTable(selection)) {
    const table = findAnyTable(selection.$anchorCell);
    range = table && rangeOf(view.state, table.pos);
    if (table) quote = { type: table.node.type.name, text: quoteTextOfNode(table.node) };
  } else if (!selection.empty) {
    const { from, to } = selection;
    range = rangeOf(view.state, from, to);
    quote.text = tr.doc.textBetween(from, to);
  }
  // A caret, or cells that aren't the whole table, leave the range null, and so nothing comes
  // back.
  return range && { range, quote };
}

export const ySelectionCommand: CommandModule = {
  queryCommandValue({ view }) {
    if (!delegatorOfNote() || !canCommentSelection(view)) return null;
    const anchor = selectionAnchor(view);
    if (!anchor) return null;
    // The host's comment editor takes the focus, and with it the visible selection.
    if (platform.getIsMobile()) pageCommands()?.execCommand('virtualselection', true);
    // The anchor is already made at this point, so the selection may shrink to a caret without
    // changing what the thread is about.
    if (platform.getIsIos()) {
      const { tr, selection } = view.state;
      view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(selection.from))));
    }
    return anchor;
  },
};

const openIn = (marks: Node['marks']): string[] =>
  marks
    .filter(({ type, attrs }) => type.name === 'comment' && attrs.status === ThreadStatus.CREATED)
    .map(({ attrs }) => attrs.id);

/**
 * A comment whose info hasn't been filled in counts as not open, the same as a resolved one.
 */
const openOnBlock = (node: Node | undefined): string[] =>
  node
    ? blockCommentsOf(node)
        .filter(({ id, info }) => id && info?.resolved === false)
        .map(({ id }) => id)
    : [];

/** Of several threads at one place, those whose marked text there is the shortest. */
function closestThreads($anchor: ResolvedPos): string[] {
  const line = nearest($anchor, isLine);
  if (!line) return [];
  // Offsets in `descendants` count from the start of the line's content, so the place of the line
  // and its opening token are taken off. Position 6 in a line at 0 becomes 5.
  const at = $anchor.pos - line.pos - 1;
  const stretches = new Map<string, { start: number; end: number }[]>();
  line.node.descendants((node, offset) => {
    for (const id of openIn(node.marks)) {
      const found = stretches.get(id) ?? [];
      stretches.set(id, found);
      const last = found.at(-1);
      // Other marks cut a thread's text into pieces, and pieces that touch are joined again. In
      // `one two three` a thread on all of it comes as 0–4, 4–7 and 7–13 when another is on `two`,
      // and must count as 13 long, not 3.
      if (last?.end === offset) last.end += node.nodeSize;
      else found.push({ start: offset, end: offset + node.nodeSize });
    }
  });
  const around = [...stretches].flatMap(([id, found]) =>
    found
      .filter(({ start, end }) => start <= at && at < end)
      .map(({ start, end }) => ({ id, length: end - start })),
  );
  // With nothing around the caret this is Infinity, and the filter below has nothing to keep.
  const shortest = Math.min(...around.map(({ length }) => length));
  return [...new Set(around.filter(({ length }) => length === shortest).map(({ id }) => id))];
}

function threadsAtText({ doc, selection }: EditorState): string[] {
  const { $from, $anchor, from, to, empty } = selection;
  const found: string[] = [];
  // A caret takes the marks of what follows it. At the end of a line nothing does, and the marks
  // that ProseMirror gives for the position are used.
  if (empty) found.push(...openIn($from.nodeAfter?.marks ?? $from.marks()));
  else doc.nodesBetween(from, to, node => void found.push(...openIn(node.marks)));
  if (found.length === 1) return found;
  // This counts marked pieces, not threads, so a thread in two pieces comes here as well. The
  // anchor of the selection then decides.
  if (found.length > 1) return closestThreads($anchor);
  return openOnBlock(nearest($from, node => isCode(node) || isClosedBox(node))?.node);
}

/** The threads whose marks stand in a node: those that cover more of its text first, then the earlier. */
export function commentIdsInNode(_state: EditorState, node: Node): string[] {
  const covered = new Map<string, { length: number; start: number }>();
  node.descendants((child, start) => {
    for (const { type, attrs } of child.marks) {
      if (type.name !== 'comment') continue;
      const known = covered.get(attrs.id);
      if (known) known.length += child.nodeSize;
      else covered.set(attrs.id, { length: child.nodeSize, start });
    }
  });
  // With lengths 3, 8 and 3 the order is the 8 first, and then the two others by where they start.
  return [...covered].sort(([, a], [, b]) => b.length - a.length || a.start - b.start).map(([id]) => id);
}

/** The open threads that the selection touches. */
export function getThreadIdsAtSelection(state: EditorState): string[] {
  const { doc, selection } = state;
  const { from, to, $from } = selection;
  // nodeSize - 3 is the last place for a caret when the note ends in a line: two tokens belong to
  // the document and one closes the line. A note of a single block is excepted below, or selecting
  // its whole line would find no thread.
  const isAll = selection instanceof AllSelection || (from === 1 && to >= doc.nodeSize - 3);
  if (doc.childCount > 1 && isAll) return [];
  const isInText = selection instanceof NodeSelection && selection.node.isInline;
  if (isInText || selection instanceof TextSelection) return threadsAtText(state);
  if (selection instanceof NodeSelection) {
    const { node } = selection;
    // A block that can carry comments answers for itself, even if its list is empty. Others are
    // searched for marks in their text.
    if (Array.isArray(node.attrs.comment)) return openOnBlock(node);
    const inside = commentIdsInNode(state, node);
    return inside.length || node.type.name !== 'li' ? inside : openOnBlock(nearest($from, isList)?.node);
  }
  return isWholeTable(selection) ? openOnBlock(findAnyTable(selection.$anchorCell)?.node) : [];
}

export const getSelectedThreadIds = ({ state }: EditorView): string[] =>
  sortThreadIdsByCreateTime(getThreadIdsAtSelection(state));

/**
 * The node has to be selected first, because the command works on the selection.
 */
export function selectNodeForComment(view: EditorView, pos: number): void {
  const { doc, tr } = view.state;
  view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)));
  getEditorInstance()?.execCommand('triggerThreadEditor', {});
}
