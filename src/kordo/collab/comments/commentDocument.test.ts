/*
 * Checks the comment document from three sides: the exact keys and bytes it stores, what its
 * listeners are told, and what two documents exchange to become equal. The tests start from the
 * one-thread document that withThread builds. A peer is simply a second delegator in the same
 * process: it hands over its snapshot, gets an update back and applies it, so the sync path runs
 * without a connection.
 */
import { describe, expect, test, vi } from 'vitest';
import { encodeStateAsUpdate } from 'yjs';
import { encodeQuote, splitRange } from './commentCodecs';
import { commentingDelegator, createCommentDoc } from './commentDocument';
import { CommentStatus, ThreadStatus } from './commentStatus';

const guid = '01234567-89ab-4cde-8f01-23456789abcd';
const other = '11234567-89ab-4cde-8f01-23456789abcd';
const meta = { guid: 'note', shard: 0, userId: 300 };
const now = 1_798_275_245_994;

/**
 * The guid serves as thread and first comment at once, since newThread refuses two different ones.
 * No auditStatus or resolver is given, so their keys stay absent from the maps.
 */
function withThread() {
  const delegator = new commentingDelegator(meta);
  const first = { threadGuid: guid, guid, author: 300, text: 'Où? 😀', createTime: now, updateTime: now };
  delegator.newThread({ ...first, status: 0, version: 1 }, [3, 1, 2, 3], encodeQuote('image', 'h|a.png'));
  return delegator;
}

test('the fields stand where and as other clients read them', () => {
  const delegator = withThread();
  const hex = (bytes: unknown) =>
    Array.from(bytes as Uint8Array, byte => byte.toString(16).padStart(2, '0')).join(' ');
  const thread = delegator.getYThread(guid)!;
  // Status 0 is written although it equals the default, because the key was absent before;
  // resolver, left undefined, gets no key 2.
  expect([...thread.keys()].sort()).toEqual(['0', '1', '3', '6']);
  expect(hex(thread.get('0'))).toBe('01 23 45 67 89 ab 4c de 8f 01 23 45 67 89 ab cd');
  expect(thread.get('1')).toEqual([3, 1, 2, 3]);
  expect(hex(thread.get('3')).startsWith('05 69 6d 61 67 65 68 7c')).toBe(true);
  const comment = delegator.getYComment(guid, guid);
  expect([...comment.keys()].sort()).toEqual(['0', '1', '2', '3', '5', '6', '8']);
  // 300 is 2 * 128 + 44: the low seven bits, 44, go first with the high bit set (ac), then 2.
  expect(hex(comment.get('1'))).toBe('ac 02');
  // Times take eight bytes, lowest first: read backwards, 01 a2 b1 8e a7 aa is 1798275245994.
  expect(hex(comment.get('2'))).toBe('aa a7 8e b1 a2 01 00 00');
  expect(new TextDecoder().decode(comment.get('6') as Uint8Array)).toBe('Où? 😀');
  expect(delegator.getComment(guid, guid)).toMatchObject({ author: 300, createTime: now, text: 'Où? 😀' });
  expect(splitRange(Uint8Array.of(3, 1, 2, 3))).toEqual(splitRange([3, 1, 2, 3]));
});

test('a refused comment leaves nothing behind', () => {
  const delegator = withThread();
  const before = encodeStateAsUpdate(delegator.doc);
  // An unknown guid makes the update a creation, which needs an author. The check runs before the
  // transaction, so not even an empty map for the comment is left.
  expect(() => delegator.updateComment({ threadGuid: guid, guid: other, text: 'x' })).toThrow(
    'no guid nor author',
  );
  expect(() => delegator.newComment({ threadGuid: '', guid: other, author: 1 })).toThrow('is missing');
  expect(encodeStateAsUpdate(delegator.doc)).toEqual(before);
});

test('deleting and reopening keeps the thread, and clears who resolved it', () => {
  const delegator = withThread();
  delegator.updateThread({ guid, resolver: 7, status: ThreadStatus.RESOLVED });
  expect(delegator.getThread(guid)).toMatchObject({ resolver: 7, status: 1 });
  delegator.updateThread({ guid, resolver: null, status: ThreadStatus.DELETE });
  delegator.updateThread({ guid, resolver: null, status: ThreadStatus.CREATED });
  expect(delegator.getThread(guid)).toMatchObject({ resolver: 0, status: 0 });
  expect(delegator.updateThread({ guid: other, status: 0 })).toBe(false);
});

test('a listener hears what each change was, and not of what is known already', () => {
  const delegator = withThread();
  const heard = vi.fn();
  delegator.registerUpdateListner(heard);
  // The document already holds all of this state, so Yjs emits no update event.
  delegator.applyUpdateMessage(encodeStateAsUpdate(delegator.doc));
  expect(heard).not.toHaveBeenCalled();
  delegator.updateComment({ threadGuid: guid, guid, status: CommentStatus.DELETED });
  delegator.newAtMention({ threadGuid: guid, commentGuid: guid, to: 5 });
  const [changed, mentioned] = heard.mock.calls.map(([, note, origin]) => ({ note, ...origin }));
  expect(changed).toMatchObject({ note: 'note', type: 'LOCAL' });
  expect(changed.updated.commentChangedProperties).toEqual(new Map([[guid, new Set(['status'])]]));
  expect(mentioned.new.mentions).toEqual([{ threadGuid: guid, commentGuid: guid, to: 5 }]);
});

describe('what a peer lacks', () => {
  const missing = (from: commentingDelegator, to: commentingDelegator) =>
    from.getIncrementalUpdateFromStateVector('', to.createStep$1Message())[0];

  test('is nothing for one that has all, and only the new for one that has some', () => {
    const a = withThread();
    const b = new commentingDelegator(meta);
    b.applyUpdateMessage(missing(a, b));
    expect(b.getComment(guid, guid)?.text).toBe('Où? 😀');
    // With nothing to apply, the rebuilt peer emits no update and the empty initial result comes
    // back.
    expect(missing(a, b)).toHaveLength(0);
    a.updateThread({ guid, status: ThreadStatus.RESOLVED });
    const update = missing(a, b);
    expect(update.length).toBeLessThan(80);
    b.applyUpdateMessage(update);
    expect(b.getThread(guid)?.status).toBe(1);
  });

  test('is whom somebody else has mentioned in the same thread at once', () => {
    const a = withThread();
    // b starts from a's full state, so both share the mention entry that newThread made; the two
    // mentions that follow are made without knowledge of each other.
    const b = new commentingDelegator(meta, createCommentDoc(a.encodeMetaDocStateAsUpdate()));
    const mentions = [
      { threadGuid: guid, commentGuid: guid, to: 5 },
      { threadGuid: guid, commentGuid: other, to: 6 },
    ];
    a.newAtMention(mentions[0]);
    b.newAtMention(mentions[1]);
    a.applyUpdateMessage(missing(b, a));
    b.applyUpdateMessage(missing(a, b));
    for (const page of [a, b])
      expect([guid, other].flatMap(comment => page.getAtMentions().known(guid, comment))).toEqual(mentions);
  });

  test('is known for a peer that is ahead, or that others have written to', () => {
    const a = withThread();
    const b = new commentingDelegator(meta, createCommentDoc(a.encodeMetaDocStateAsUpdate()));
    b.newComment({ threadGuid: guid, guid: other, author: 2, text: 'mine' });
    // b's snapshot names b as a writer that a has no entries of; that client is left out before
    // the rebuild.
    expect(() => missing(a, b)).not.toThrow();
    a.applyUpdateMessage(missing(b, a));
    a.updateComment({ threadGuid: guid, guid: other, text: 'changed' });
    // Now a is ahead: its latest write has clocks that b doesn't hold, so b goes back to its own
    // last entry of that client.
    expect(() => missing(b, a)).not.toThrow();
    b.applyUpdateMessage(missing(a, b));
    expect(b.getComment(guid, other)?.text).toBe('changed');
  });
});

test('what others put in place of a record is passed over', () => {
  const delegator = withThread();
  delegator.doc.transact(() => {
    delegator.doc.getMap('threads').set('bad', 'text');
    delegator.getYThread(guid)!.set('2', 'text');
    // 255 has its high bit set, which announces another byte, but none follows, so it decodes to
    // NaN; the text under 2 counts as absent and reads as NaN too.
    delegator.getYThread(guid)!.set('6', Uint8Array.of(255));
  });
  expect(delegator.getThreads()).toHaveLength(1);
  expect(delegator.getThread(guid)?.resolver).toBeNaN();
  expect(delegator.getThread(guid)?.status).toBeNaN();
});
