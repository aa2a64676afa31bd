import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { Mapping } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { changedBlocks } from '../../base/document/changedBlocks';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { sharedPlacesOf } from '../../base/editor/sharedMetas';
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

/** The line may have been moved while the comment was written. */
export function findQuotedText(state: EditorState, range: readonly number[]) {
  const [anchor, head] = splitRange(range);
  return head && bindingOf(state)?.decodeSelection(anchor, head);
}

/** Marks the text that a range quotes. Fails when its ends are no longer in the note. */
export function markQuotedRange(
  state: EditorState,
  range: readonly number[],
  attrs: { id: string; status: number },
): Transaction {
  const found = findQuotedText(state, range);
  // Somebody may have locked it.
  const read = (from: number, to: number) =>
    state.doc.textBetween(from, to, '', ({ type }) => (type.name === 'crypt' ? '*' : ''));
  if (!found || found.head <= found.anchor || !read(found.anchor, found.head))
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

/** Sets a block thread's entry at the first of its places that still stands; `shown` learns where. */
const markBlock = (
  tr: Transaction,
  { guid, status }: { guid: string; status: number },
  places: readonly (DisplacedPosition | null)[],
  shown?: Map<string, number>,
) =>
  places.some(place => {
    if (!setBlockComment(tr, place, guid, status === ThreadStatus.RESOLVED)) return false;
    shown?.set(guid, place!.absolutePosition!);
    return true;
  });

/** Blocks that threads have left no longer show them. */
function clearOthers(tr: Transaction, shown: ReadonlyMap<string, number>): void {
  if (!shown.size) return;
  tr.doc.descendants((node, pos) => {
    const list = blockCommentsOf(node);
    const left = list.filter(({ id }) => (shown.get(id) ?? pos) === pos);
    if (left.length < list.length) tr.setNodeAttribute(pos, 'comment', left.length ? left : null);
    return !node.isTextblock;
  });
}

/** The blocks that show threads, by those. */
function commentedAmong(blocks: readonly Node[]): Map<string, Node> {
  const commented = new Map<string, Node>();
  const visit = (node: Node) => {
    for (const { id } of blockCommentsOf(node)) commented.set(id, node);
    if (!node.isTextblock) node.forEach(visit);
  };
  blocks.forEach(visit);
  return commented;
}

/** Whether a block reads as another did. What is cut and pasted keeps the file that it shows, and not all it knew of that. */
const readsAs = (old: Node, node: Node): boolean =>
  old.type === node.type &&
  old.textContent === node.textContent &&
  (old.attrs.hash
    ? old.attrs.hash === node.attrs.hash
    : sameAttrs(sharedNodeAttrs(old), sharedNodeAttrs(node)));

const textOf = (block: Node) => block.textContent.split('\n')[0];

/** The first text of a block, and where that stands in it. */
function firstText(block: Node): { line: Node; offset: number } | undefined {
  let found: { line: Node; offset: number } | undefined;
  block.descendants((node, pos, parent) => {
    if (node.isText) found ??= { line: parent!, offset: pos + 1 };
    return !found;
  });
  return found;
}

/** Where the letter right behind a place has gone in a change, if it still stands. */
type LetterNow = (pos: number) => number | undefined;

/**
 * What has become of a block that had a thread: it was moved, or another was made of it. Of a list or box that is no
 * more, the line is left in which its first letter stands.
 */
function findSuccessor(before: Node, old: Node, doc: Node, letterNow: LetterNow): number | undefined {
  const others = new Set<Node>();
  let start: number | undefined;
  before.descendants((node, pos) => {
    if (node === old) start = pos;
    else others.add(node);
    return node !== old && !node.isTextblock;
  });
  const find = (fits: (node: Node) => boolean) => {
    let place: number | undefined;
    doc.descendants((node, pos) => {
      if (place === undefined && !others.has(node) && fits(node)) place = pos;
      return place === undefined && !node.isTextblock;
    });
    return place;
  };
  const same = find(node => readsAs(old, node));
  const first = same === undefined ? firstText(old) : undefined;
  if (!first || start === undefined) return same;
  const letter = letterNow(start + first.offset);
  const line = letter ?? find(node => node.isTextblock && textOf(node) === textOf(first.line));
  if (line === undefined) return;
  const $letter = doc.resolve(letter ?? line + 1);
  let { depth } = $letter;
  while (depth > 0 && $letter.node(depth).type.spec.role !== old.type.spec.role) depth--;
  return $letter.before(depth || $letter.depth);
}

/** Gives a thread's entry to the block that has come in place of the one that had it. */
function followBlock(
  tr: Transaction,
  before: Node,
  old: Node | undefined,
  thread: { guid: string; status: number },
  letterNow: LetterNow,
  shown?: Map<string, number>,
): boolean {
  const place = old && findSuccessor(before, old, tr.doc, letterNow);
  if (place === undefined) return false;
  return markBlock(tr, thread, [{ displacement: false, absolutePosition: place }], shown);
}

/** What this user makes of a commented block takes its threads over. Answers nothing where none has lost its block. */
export function passThreadsOn(
  transactions: readonly Transaction[],
  before: Node,
  { doc, tr }: EditorState,
): Transaction | null {
  const { olds, news } = changedBlocks(before, doc);
  const commented = commentedAmong(olds);
  if (!commented.size) return null;
  const left = commentedAmong(news);
  const mapping = new Mapping(transactions.flatMap(change => change.mapping.maps));
  const letterNow = (pos: number) => {
    const now = mapping.map(pos, 1);
    return mapping.map(pos + 1, -1) > now ? now : undefined;
  };
  for (const [guid, old] of commented) {
    const thread = left.has(guid) ? undefined : delegatorOfNote()?.getThread(guid);
    if (thread && isLive(thread.status)) followBlock(tr, before, old, thread, letterNow);
  }
  return tr.docChanged ? tr : null;
}

/** The blocks with which threads have gone: an undo may bring back those from which they were made. */
const goneBlocks = new WeakMap<CollabBinding, Map<string, Node>>();

export function visitCommentMarks(
  doc: Node,
  visit: (mark: Node['marks'][number], from: number, to: number) => void,
): void {
  doc.descendants((node, pos) => {
    if (!node.isInline) return;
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
  // An older version is drawn without knowing where the note's own blocks stand in it.
  const isVersion = !binding.mapping.size;
  const isTakenBack = !!pluginKeys.yUndo.getState(view.state)?.undoManager.isTakingBack;
  const shown = new Map<string, number>();
  const letterNow = (pos: number) => {
    const found = sharedPlacesOf(tr)?.ofText(pos, 1);
    return found?.isGone ? undefined : found?.pos;
  };
  const gone = goneBlocks.get(binding) ?? new Map<string, Node>();
  goneBlocks.set(binding, gone);
  let blocks: Map<string, Node> | undefined;
  for (const thread of getThreadInfoList(view.state, 0, { range: !isVersion }, binding)) {
    const { guid, status, quoteType, range = [] } = thread;
    if (quoteType === 'text') statuses.set(guid, status);
    else if (isLive(status)) {
      // The block that an undo brings back has the thread again, though what had become of it may still stand.
      let isShown = markBlock(tr, thread, isTakenBack ? [...range].reverse() : range, shown);
      if (!isShown) {
        blocks ??= commentedAmong(doc.children);
        const old = blocks.get(guid);
        const source = old ?? (isTakenBack || isVersion ? gone.get(guid) : undefined);
        isShown = followBlock(tr, doc, source, thread, letterNow, shown);
        if (!isShown && old) gone.set(guid, old);
        if (isShown && !isVersion) onMove();
      }
      if (isShown && status === ThreadStatus.CREATED) displayed.add(guid);
    }
  }
  clearOthers(tr, shown);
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
  const shown = new Map<string, number>();
  for (const thread of [...created, ...updated]) {
    if (!isLive(thread.status)) continue;
    if (thread.quoteType === 'text') statuses.set(thread.guid, thread.status);
    else markBlock(tr, thread, decodeRange(view.state, thread.range), shown);
  }
  clearOthers(tr, shown);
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
  // Bold that was switched on for the next letters stays on.
  view.dispatch(tr.setStoredMarks(view.state.storedMarks).setMeta('addToHistory', false));
}
