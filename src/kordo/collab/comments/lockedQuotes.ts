import type { Node } from 'prosemirror-model';
import { blockCommentsOf, visitCommentMarks } from './commentAnchors';
import { decodeQuote, encodeQuote } from './commentCodecs';
import { quoteTextOfNode } from './commentSelection';
import { delegatorOfNote } from './threadRecords';

const locked = '******';
const isLock = ({ type }: Node) => type.name === 'crypt';

function countLocks(doc: Node): number {
  let count = 0;
  doc.descendants(node => {
    if (isLock(node)) count++;
  });
  return count;
}

/** What each thread is about, as it can be read in the note. */
function quotesIn(doc: Node): Map<string, string> {
  const quotes = new Map<string, string>();
  const ranges = new Map<string, [from: number, to: number]>();
  visitCommentMarks(doc, ({ attrs: { id } }, from, to) => ranges.set(id, [ranges.get(id)?.[0] ?? from, to]));
  for (const [id, [from, to]] of ranges)
    quotes.set(
      id,
      doc.textBetween(from, to, '', leaf => (isLock(leaf) ? locked : '')),
    );
  doc.descendants(node => {
    for (const { id } of blockCommentsOf(node)) if (id) quotes.set(id, quoteTextOfNode(node));
  });
  return quotes;
}

/** A comment quotes what it is about: what is locked can't be read there either, until that is undone. */
export function followLocks(before: Node, after: Node): void {
  const more = countLocks(after) - countLocks(before);
  if (!more) return;
  const [were, are] = [before, after].map(quotesIn);
  for (const id of new Set([...were.keys(), ...are.keys()])) {
    const text = are.get(id) ?? (more > 0 ? locked : undefined);
    const thread = delegatorOfNote()?.getThread(id);
    if (thread && text !== undefined && text !== were.get(id))
      thread.quote = encodeQuote(decodeQuote(thread.quote).type, text);
  }
}
