import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { changedBlocks } from '../../base/document/changedBlocks';
import { followText } from '../../base/document/keptRanges';
import { setCommentYSelectionData } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { isLockedText, locksIn } from '../locksIn';
import { blockCommentsOf, findQuotedText, visitCommentMarks } from './commentAnchors';
import { decodeQuote, encodeQuote } from './commentCodecs';
import { quoteTextOfNode, unknownBlockQuote } from './commentSelection';
import { ThreadStatus } from './commentStatus';
import { decodeRange } from './rangePositions';
import { delegatorOfNote } from './threadRecords';

const locked = '******';

/** Each lock with the threads on it. */
const locksWithThreads = (blocks: readonly Node[]): Set<string> =>
  new Set(
    locksIn(blocks).map(({ attrs, marks }) =>
      [attrs.ciphertext, ...marks.map(({ attrs }) => attrs.id)].join(),
    ),
  );

/** Whether text is locked between two places, or right beside them. */
function hasLock(doc: Node, from: number, to: number): boolean {
  let found = false;
  doc.nodesBetween(Math.max(from - 1, 0), Math.min(to + 1, doc.content.size), node => {
    found ||= isLockedText(node);
  });
  return found;
}

const read = (node: Node, from: number, to: number): string =>
  node.textBetween(from, to, '', leaf => (isLockedText(leaf) ? locked : ''));

function readBlock(node: Node): string {
  const own = quoteTextOfNode(node);
  return own === node.textContent ? read(node, 0, node.content.size) : own;
}

interface Quote {
  text: string;
  from: number;
  to: number;
}

/** What each thread is about, as it can be read in the note. */
function quotesIn(doc: Node): Map<string, Quote> {
  const quotes = new Map<string, Quote>();
  visitCommentMarks(doc, ({ attrs: { id } }, start, to) => {
    const { text, from, to: end } = quotes.get(id) ?? { text: '', from: start, to: start };
    // A lock of an earlier release has no part in the thread whose words are around it.
    quotes.set(id, { text: text + read(doc, doc.textBetween(end, start) ? start : end, to), from, to });
  });
  doc.descendants((node, pos) => {
    for (const { id } of blockCommentsOf(node))
      if (id) quotes.set(id, { text: readBlock(node), from: pos, to: pos + node.nodeSize });
  });
  return quotes;
}

const lacksLock = (quote: string, text: string) => quote.split(locked).length < text.split(locked).length;

function quoteAnew(id: string, text: string, isWanted = (_known: string) => true): void {
  const thread = delegatorOfNote()?.getThread(id);
  if (!thread) return;
  const known = decodeQuote(thread.quote);
  if (known.text !== unknownBlockQuote && isWanted(known.text)) thread.quote = encodeQuote(known.type, text);
}

/** Who has made these threads may not have heard of a lock yet. */
export function hideLocked(doc: Node, isMeant: (id: string) => boolean): void {
  for (const [id, { text }] of quotesIn(doc))
    if (isMeant(id)) quoteAnew(id, text, known => lacksLock(known, text));
}

/**
 * A comment quotes what it is about: what is locked can't be read there either, until that is undone. Who locks may
 * not have heard of the comment yet.
 */
export function followLocks(tr: Transaction, isOwn: boolean, state: EditorState): void {
  const { before, doc } = tr;
  const { olds, news } = changedBlocks(before, doc);
  const [had, has] = [olds, news].map(locksWithThreads);
  const isMore = [...has].some(lock => !had.has(lock));
  const isFewer = [...had].some(lock => !has.has(lock));
  if (isMore || isFewer) readBegun(state);
  const isLess = isOwn && isFewer;
  if (!isMore && !isLess) return;
  const [were, are] = [before, doc].map(quotesIn);
  const isLocked = ({ from, to }: Quote, now?: Quote) => {
    const ends = [followText(tr, from, 1).pos, followText(tr, to, -1).pos];
    if (now) ends.push(now.from, now.to);
    return hasLock(doc, Math.min(...ends), Math.max(...ends));
  };
  for (const id of new Set([...were.keys(), ...are.keys()])) {
    const [old, now] = [were.get(id), are.get(id)];
    const isHidden = isMore && old && isLocked(old, now);
    if (old?.text !== now?.text && (isHidden || (isLess && now))) quoteAnew(id, now?.text ?? locked);
  }
  if (isMore) hideLocked(doc, id => !were.has(id));
  if (isMore && isOwn) hideDeleted();
}

/** A comment that is still being written quotes nothing locked either. */
function readBegun(state: EditorState): void {
  const begun = editorStore.getState().commentNavBar.ySelection;
  if (!begun || begun.quote.text === unknownBlockQuote) return;
  const { range, quote } = begun;
  let text = locked;
  if (quote.type === 'text') {
    const found = findQuotedText(state, range);
    if (found) text = read(state.doc, found.anchor, found.head);
  } else {
    const block = state.doc.nodeAt(decodeRange(state, range)[0]?.absolutePosition ?? state.doc.content.size);
    if (block) text = readBlock(block);
  }
  dispatchToStore(setCommentYSelectionData({ range, quote: { ...quote, text } }));
}

/** Comments that were deleted stand on nothing any more, and may have quoted what is locked now. */
function hideDeleted(): void {
  const delegator = delegatorOfNote();
  delegator?.transact(() => {
    for (const { guid, status } of delegator.getThreads())
      if (status === ThreadStatus.DELETE) quoteAnew(guid, locked);
  }, 'LOCAL');
}

/** Of what somebody has locked while the comment on it was written, a new thread quotes what can be read. */
export function quoteNow(
  state: EditorState,
  threadId: string,
  range: readonly number[],
  text: string,
): string {
  const { doc } = state;
  const from = decodeRange(state, range)[0]?.absolutePosition ?? doc.content.size;
  const block = doc.nodeAt(from);
  const quote =
    quotesIn(doc).get(threadId) ?? (block && { text: readBlock(block), from, to: from + block.nodeSize });
  return quote && text !== unknownBlockQuote && hasLock(doc, quote.from, quote.to) ? quote.text : text;
}
