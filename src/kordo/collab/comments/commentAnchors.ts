import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { CollabBinding } from '../binding/CollabBinding';
import type { DisplacedPosition } from '../binding/relativePositionMapping';
import { sameAttrs, sharedNodeAttrs } from '../binding/sharedAttrs';
import { encodePart, splitRange } from './commentCodecs';
import { ThreadStatus } from './commentStatus';
import { bindingOf, decodeRange, positionToAnchor } from './rangePositions';
import { delegatorOfNote, getThreadInfoList, type ThreadInfo } from './threadRecords';

/** A thread as the commented block knows it. */
export interface BlockComment {
  id: string;
  info: { resolved: boolean };
}

/** A thread with its range as the comment document stores it. */
export interface ChangedThread extends Omit<ThreadInfo, 'range'> {
  range: Uint8Array | number[];
}

export const blockCommentsOf = ({ attrs }: Node): BlockComment[] =>
  Array.isArray(attrs.comment) ? attrs.comment : [];

export function addCommentMark(
  tr: Transaction,
  from: number,
  to: number,
  attrs: { id: string; status: number },
): Transaction {
  return tr.addMark(from, to, tr.doc.type.schema.marks.comment.create(attrs), { canAddCommentMark: true });
}

export class QuoteIsGone extends Error {}

/** Marks the text that a range quotes. Fails when its ends are no longer in the note. */
export function markQuotedRange(
  state: EditorState,
  range: readonly number[],
  attrs: { id: string; status: number },
): Transaction {
  const [anchor, head] = splitRange(range);
  const binding = bindingOf(state);
  // The line may have been moved while the comment was written.
  const found = binding && head && binding.decodeSelection(anchor, head);
  if (!found || found.head <= found.anchor || !state.doc.textBetween(found.anchor, found.head))
    throw new QuoteIsGone('the quoted text is gone');
  return addCommentMark(state.tr, found.anchor, found.head, attrs).setMeta('addToHistory', false);
}

/** Tells the block at a place of a thread; answers whether there is one. */
export function setBlockComment(
  tr: Transaction,
  place: DisplacedPosition | null,
  id: string,
  resolved: boolean,
): boolean {
  const pos = place?.absolutePosition;
  if (!place || place.displacement || typeof pos !== 'number') return false;
  const node = pos <= tr.doc.content.size ? tr.doc.nodeAt(pos) : null;
  if (!node || !('comment' in node.attrs)) return false;
  const list = blockCommentsOf(node);
  const known = list.find(comment => comment.id === id);
  if (known?.info?.resolved === resolved) return true;
  const entry = { ...known, id, info: { resolved } };
  tr.setNodeAttribute(pos, 'comment', known ? list.map(c => (c === known ? entry : c)) : [...list, entry]);
  return true;
}

/** Gives a thread one more place where its block may be; the newest goes first. */
export function addRangeAnchor(threadId: string, view: EditorView, pos: number): boolean {
  const thread = delegatorOfNote()?.getThread(threadId);
  const anchor = thread && positionToAnchor(view.state, pos);
  if (!thread || !anchor) return false;
  const isSame = (part: Uint8Array) =>
    part.length === anchor.length && part.every((byte, i) => byte === anchor[i]);
  if (!splitRange(thread.range).some(isSame))
    thread.range = Uint8Array.from([...encodePart(anchor), ...thread.range]);
  return true;
}

const isLive = (status: number) => status === ThreadStatus.CREATED || status === ThreadStatus.RESOLVED;

/** Sets a block thread's entry at the first of its places that still stands. */
const markBlock = (
  tr: Transaction,
  { guid, status }: { guid: string; status: number },
  places: (DisplacedPosition | null)[],
) => places.some(place => setBlockComment(tr, place, guid, status === ThreadStatus.RESOLVED));

/** The blocks that show threads, by those. */
function commentedBlocks(doc: Node): Map<string, Node> {
  const blocks = new Map<string, Node>();
  doc.descendants(node => {
    for (const { id } of blockCommentsOf(node)) blocks.set(id, node);
    return !node.isTextblock;
  });
  return blocks;
}

/** Whether a block reads as another did. What is cut and pasted keeps the file that it shows, and not all it knew of that. */
const readsAs = (old: Node, node: Node): boolean =>
  old.type === node.type &&
  old.textContent === node.textContent &&
  (old.attrs.hash
    ? old.attrs.hash === node.attrs.hash
    : sameAttrs(sharedNodeAttrs(old), sharedNodeAttrs(node)));

/**
 * Somebody has moved a block in the moment in which another commented on it, and doesn't know the thread. Gives its
 * entry to the block that has come in place of the one that had it.
 */
function followMove(
  tr: Transaction,
  before: Node,
  old: Node | undefined,
  { guid, status }: ThreadInfo,
): boolean {
  if (!old) return false;
  const known = new Set<Node>();
  before.descendants(node => {
    known.add(node);
    return !node.isTextblock;
  });
  let place: number | undefined;
  tr.doc.descendants((node, pos) => {
    if (!known.has(node) && readsAs(old, node)) place ??= pos;
    return !node.isTextblock;
  });
  if (place === undefined) return false;
  const found = { displacement: false, absolutePosition: place };
  return setBlockComment(tr, found, guid, status === ThreadStatus.RESOLVED);
}

function visitCommentMarks(
  doc: Node,
  visit: (mark: Node['marks'][number], from: number, to: number) => void,
): void {
  doc.descendants((node, pos) => {
    if (!node.isText) return;
    for (const mark of node.marks) if (mark.type.name === 'comment') visit(mark, pos, pos + node.nodeSize);
  });
}

/** Gives the marks of known threads the state of their thread; tells of each mark whose thread is known. */
function updateMarks(
  tr: Transaction,
  statuses: ReadonlyMap<string, number>,
  onMark?: (id: string, status: number) => void,
): void {
  if (!statuses.size) return;
  visitCommentMarks(tr.doc, (mark, from, to) => {
    const { id } = mark.attrs;
    const status = statuses.get(id);
    if (status === undefined) return;
    if (mark.attrs.status !== status) {
      tr.removeMark(from, to, mark);
      addCommentMark(tr, from, to, { id, status });
    }
    onMark?.(id, status);
  });
}

/**
 * Brings the marks and entries of a document that was rendered anew in line with the comment document.
 * Answers the open threads that show in it.
 */
export function computeDisplayedThreads(
  view: EditorView,
  tr: Transaction,
  binding: CollabBinding,
  onMove: () => void,
): Set<string> {
  const displayed = new Set<string>();
  const statuses = new Map<string, number>();
  const { doc } = view.state;
  let blocks: Map<string, Node> | undefined;
  for (const thread of getThreadInfoList(view.state, 0, { range: true }, binding)) {
    const { guid, status, quoteType, range = [] } = thread;
    if (quoteType === 'text') statuses.set(guid, status);
    else if (isLive(status)) {
      const isMarked = markBlock(tr, thread, range);
      if (!isMarked) blocks ??= commentedBlocks(doc);
      const isMoved = !isMarked && followMove(tr, doc, blocks?.get(guid), thread);
      if (isMoved) onMove();
      if ((isMarked || isMoved) && status === ThreadStatus.CREATED) displayed.add(guid);
    }
  }
  updateMarks(tr, statuses, (id, status) => {
    if (status === ThreadStatus.CREATED) displayed.add(id);
  });
  return displayed;
}

/** Carries changes of the comment document over to the note's marks and entries. */
export function applyThreadChanges(
  view: EditorView,
  created: readonly ChangedThread[],
  updated: readonly ChangedThread[],
  deleted: readonly { guid: string }[],
): void {
  const { tr } = view.state;
  const gone = new Set(deleted.map(({ guid }) => guid));
  const statuses = new Map<string, number>();
  for (const thread of [...created, ...updated]) {
    if (!isLive(thread.status)) continue;
    if (thread.quoteType === 'text') statuses.set(thread.guid, thread.status);
    else markBlock(tr, thread, decodeRange(view.state, thread.range));
  }
  // Who can't write now takes no marks out of the note: they only cease to show.
  if (!view.editable) for (const id of gone) statuses.set(id, ThreadStatus.DELETE);
  updateMarks(tr, statuses);
  if (gone.size) {
    visitCommentMarks(tr.doc, (mark, from, to) => {
      if (view.editable && gone.has(mark.attrs.id)) tr.removeMark(from, to, mark);
    });
    tr.doc.descendants((node, pos) => {
      const list = blockCommentsOf(node);
      const left = list.filter(({ id }) => !gone.has(id));
      if (left.length < list.length) tr.setNodeAttribute(pos, 'comment', left.length ? left : null);
    });
  }
  view.dispatch(tr.setMeta('addToHistory', false));
}
