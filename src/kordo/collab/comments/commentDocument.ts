/*
 * Keeps the threads, comments and mentions of a note in one Yjs document and tells listeners what
 * changed. A write runs in a transaction whose origin object carries its type; deep observers hand
 * that object to recordChanges, and the update event then passes it on with the bytes. To sync, a
 * peer sends a snapshot, its state is rebuilt here, and applying the missing part to that copy
 * yields both the update and its origin. This needs garbage collection to be off. Threads and
 * comments stand under separate roots, joined by the thread guid.
 */
import {
  applyUpdate,
  createDocFromSnapshot,
  createSnapshot,
  Doc,
  decodeSnapshot,
  encodeSnapshot,
  encodeStateAsUpdate,
  encodeStateVector,
  Map as SharedMap,
  type Snapshot,
  snapshot,
} from 'yjs';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { type RootName, recordChanges } from './changeRecords';
import { AtMentions, CommentEntry, CommentThread } from './commentAccessors';
import { encodeText, encodeUuid } from './commentCodecs';
import {
  commentFields,
  type FieldMap,
  hasField,
  storeField,
  threadFields,
  writeI32,
  writeI64,
} from './commentFields';
import {
  type CommentChangeOrigin,
  createChangeOrigin,
  type Mention,
  type NoteMeta,
  type OriginType,
} from './commentOrigin';
import { ThreadStatus } from './commentStatus';
import { encodeI32 } from './numberCodecs';

export { createChangeOrigin };

const log = getLogger('comments');

/** Past states stay in the document: the sync rebuilds what a peer has from them. */
export function createCommentDoc(update?: Uint8Array): Doc {
  const doc = new Doc({ gc: false, gcFilter: () => false });
  if (update) applyUpdate(doc, update);
  return doc;
}

type UpdateListener = (update: Uint8Array, noteGuid: string, origin: CommentChangeOrigin) => void;

export interface CommentInput {
  threadGuid: string;
  guid: string;
  author?: number;
  text?: string;
  status?: number;
  createTime?: number;
  updateTime?: number;
  version?: number;
  auditStatus?: number;
}

export interface ThreadInput {
  guid: string;
  range?: Uint8Array | number[];
  status?: number;
  quote?: Uint8Array;
  /** Null clears it. */
  resolver?: number | null;
  auditStatus?: number;
}

/** What others put in a record's place, or beside the records, is none. */
function mapAt<Value>(parent: SharedMap<SharedMap<Value>> | undefined, key: string) {
  const value = parent?.get(key);
  return value instanceof SharedMap ? value : undefined;
}

const mapsIn = (parent: SharedMap<FieldMap> | undefined): FieldMap[] =>
  parent instanceof SharedMap ? [...parent.values()].filter(value => value instanceof SharedMap) : [];

const incomplete = () => new Error('new comment, but no guid nor author provided');

function writeThread(map: FieldMap, { guid, range, status, quote, resolver }: ThreadInput): void {
  // A stored guid marks the record as begun: guid and quote are written once, and a quote in a
  // later input is ignored.
  if (!hasField(map, threadFields.guid)) {
    if (!guid) throw incomplete();
    storeField(map, threadFields.guid, encodeUuid(guid));
    if (quote) storeField(map, threadFields.quote, quote);
  }
  // Stored without comparison, so passing the same range again still makes a new entry in the
  // document.
  if (range !== undefined) storeField(map, threadFields.range, range);
  writeI32(map, threadFields.status, status);
  writeI32(map, threadFields.resolver, resolver);
}

function writeComment(map: FieldMap, input: CommentInput): void {
  const { guid, author, createTime, updateTime, status, text, version, auditStatus } = input;
  // An author of 0 counts as missing here. Once the guid is stored, guid, author and creation time
  // are left alone whatever the input says.
  if (!hasField(map, commentFields.guid)) {
    if (!guid || !author) throw incomplete();
    storeField(map, commentFields.guid, encodeUuid(guid));
    storeField(map, commentFields.author, encodeI32(author));
    writeI64(map, commentFields.createTimestamp, createTime);
  }
  writeI64(map, commentFields.updateTimestamp, updateTime);
  writeI32(map, commentFields.status, status);
  // Empty text is stored; only undefined leaves the old one.
  if (text !== undefined) storeField(map, commentFields.text, encodeText(text));
  writeI32(map, commentFields.v, version);
  writeI32(map, commentFields.auditStatus, auditStatus);
}

/** Owns the document that holds the comment threads of the open note. */
export class commentingDelegator {
  readonly doc: Doc;
  /**
   * What has become of a note that is shared from here. Until it is out, and when no answer has come, nobody would
   * hear of a new thread, and it would be gone with the page.
   */
  upload: 'due' | 'sent' | 'failed' = 'sent';
  private readonly listeners = new Map<string, UpdateListener>();

  constructor(
    readonly noteMeta: NoteMeta,
    source?: Doc | Uint8Array,
  ) {
    // A Doc that is passed in is used itself, not copied, and must have garbage collection off for
    // syncing: createDocFromSnapshot throws on a document that has it on.
    this.doc = source instanceof Doc ? source : createCommentDoc(source);
    // Yjs runs deep observers before it emits the update event of the same transaction, so the
    // origin is already filled when tell passes it on, although this handler is registered first.
    this.doc.on('update', (update, origin) => this.tell(update, origin));
    for (const root of ['threads', 'comments', 'mentions'] satisfies RootName[]) {
      this.doc.getMap(root).observeDeep((events, { origin }) => {
        if (!origin?.updated) return;
        // An error stops here, so the listeners still hear the update, if with an incomplete
        // record.
        try {
          recordChanges(root, events, origin, this);
        } catch (error) {
          log.error('A change of the comments was not recorded:', errorText(error));
        }
      });
    }
  }

  private tell(update: Uint8Array, origin: CommentChangeOrigin | null): void {
    if (!origin) {
      log.warn('callback not from observe deep');
      return;
    }
    // A copy is walked, so a listener may remove itself or add others without changing this round.
    for (const listener of [...this.listeners.values()]) listener(update, this.noteMeta.guid, origin);
  }

  /**
   * Nested calls join the outer transaction in Yjs, and the outer origin counts: newThread with
   * its newComment inside gives one update, and an inner type has no effect.
   */
  transact(run: () => void, type: OriginType): void {
    this.doc.transact(run, createChangeOrigin(type, this.noteMeta));
  }

  registerUpdateListner(listener: UpdateListener): string {
    const key = crypto.randomUUID();
    this.listeners.set(key, listener);
    return key;
  }

  /**
   * A key gives true even if nothing stood under it. A function is removed once per call, so one
   * registered twice needs two calls.
   */
  removeUpdateListeners(which: string | UpdateListener): boolean {
    if (typeof which === 'string') {
      this.listeners.delete(which);
      return true;
    }
    const found = [...this.listeners].find(([, listener]) => listener === which);
    return found !== undefined && this.listeners.delete(found[0]);
  }

  newAtMention(mention: Mention): void {
    this.transact(() => this.getAtMentions().add(mention), 'LOCAL');
  }

  getAtMentions(): AtMentions {
    return new AtMentions(this.doc, this.noteMeta);
  }

  getThreads(): CommentThread[] {
    return mapsIn(this.getYThreadRoot()).map(map => this.threadOf(map));
  }

  /**
   * Reads without creating, unlike getYComment with its default, so a lookup puts no empty maps
   * into the document.
   */
  getComment(threadGuid: string, commentGuid: string): CommentEntry | undefined {
    const map = mapAt(mapAt(this.getYCommentRoot(), threadGuid), commentGuid);
    return map && new CommentEntry(this.doc, this.noteMeta, map, threadGuid);
  }

  getComments(threadGuid: string): CommentEntry[] {
    return mapsIn(this.getYCommentRoot().get(threadGuid)).map(
      map => new CommentEntry(this.doc, this.noteMeta, map, threadGuid),
    );
  }

  newThread(first: CommentInput, range: Uint8Array | number[], quote: Uint8Array): CommentThread {
    const { threadGuid, guid } = first;
    if (!threadGuid || !guid) throw new Error('thread guid or comment guid is missing when creating thread');
    if (threadGuid !== guid)
      throw new Error('thread guid should be equal to comment guid when the comment is the first one.');
    this.transact(() => {
      // For a thread that exists already, range and quote are not applied and its record stays as
      // it is.
      this.newYThread(guid, range, quote);
      this.newComment(first);
      // Of two who mention somebody at once, both find it there: made by each, one would replace the other.
      this.getAtMentions().getUserIds(guid, guid);
    }, 'LOCAL');
    return this.getThread(guid)!;
  }

  newComment(input: CommentInput): CommentEntry {
    const { threadGuid, guid } = input;
    if (!threadGuid || !guid)
      throw new Error('thread guid or comment guid is missing when creating/updating new comment');
    // Refused before anything of it is stored.
    if (!this.getComment(threadGuid, guid) && !input.author) throw incomplete();
    this.transact(() => writeComment(this.getYComment(threadGuid, guid, true), input), 'LOCAL');
    return this.getComment(threadGuid, guid)!;
  }

  updateComment(input: CommentInput): CommentEntry {
    return this.newComment(input);
  }

  /**
   * What a peer lacks, by the snapshot of what it has: new entries, and the deletions that it hasn't seen.
   * A plain comparison of clocks would send it every deletion each time.
   */
  getIncrementalUpdateFromStateVector(
    _label: string,
    encoded: Uint8Array,
  ): [update: Uint8Array, origin: CommentChangeOrigin] {
    // The bytes must be a snapshot as createStep$1Message makes it, with the deletions, not a bare
    // state vector.
    const had = this.filterUnknownStateVector(this.doc.store.clients, decodeSnapshot(encoded));
    const peer = createDocFromSnapshot(this.doc, had, createCommentDoc());
    // Holds the entries past the peer's clocks, but the whole set of deletions; applying it to the
    // copy below sifts out those the peer has.
    const missing = encodeStateAsUpdate(this.doc, encodeStateVector(had.sv));
    const rebuilt = new commentingDelegator(this.noteMeta, peer);
    // Stays empty when the copy learns nothing, since no update event comes then.
    let result: [Uint8Array, CommentChangeOrigin] = [
      new Uint8Array(),
      createChangeOrigin('REMOTE', this.noteMeta),
    ];
    rebuilt.registerUpdateListner((update, _guid, origin) => {
      result = [update, origin];
    });
    rebuilt.applyUpdateMessage(missing);
    peer.destroy();
    return result;
  }

  /** The snapshot as far as this document can rebuild it. */
  filterUnknownStateVector(clients: Doc['store']['clients'], { ds, sv }: Snapshot): Snapshot {
    const known = new Map<number, number>();
    for (const [client, clock] of sv) {
      // Clients without entries here are dropped, as their state can't be rebuilt. With a last
      // entry at clock 10 and length 3, the end is 13: clock 12 or 13 stays, 15 falls back to 10.
      const last = clients.get(client)?.at(-1);
      if (!last) continue;
      // A peer that is ahead gets the last entry whole.
      known.set(client, clock > last.id.clock + last.length ? last.id.clock : clock);
    }
    return createSnapshot(ds, known);
  }

  encodeMetaDocStateAsUpdate(): Uint8Array {
    return encodeStateAsUpdate(this.doc);
  }

  applyUpdateMessage(update: Uint8Array, noteMeta = this.noteMeta, type: OriginType = 'REMOTE'): void {
    applyUpdate(this.doc, update, createChangeOrigin(type, noteMeta));
  }

  createStep$1Message(): Uint8Array {
    return encodeSnapshot(snapshot(this.doc));
  }

  /**
   * Opens no transaction of its own: called outside transact, the change has no origin and no
   * listener is told.
   */
  newYThread(guid: string, range: Uint8Array | number[], quote: Uint8Array): FieldMap {
    const known = this.getYThread(guid);
    if (known) return known;
    const map: FieldMap = new SharedMap();
    // The map joins the document before it is filled, because hasField and readField can't see the
    // fields of a map that isn't in one yet.
    this.getYThreadRoot().set(guid, map);
    writeThread(map, { guid, range, status: ThreadStatus.CREATED, quote });
    return map;
  }

  getThread(guid: string): CommentThread | undefined {
    const map = this.getYThread(guid);
    return map && this.threadOf(map);
  }

  /**
   * Never creates a thread: an unknown guid gives false and no transaction.
   */
  updateThread(input: ThreadInput, type: OriginType = 'LOCAL'): boolean {
    const map = this.getYThread(input.guid);
    if (!map) return false;
    this.transact(() => writeThread(map, input), type);
    return true;
  }

  getYThread(guid: string): FieldMap | undefined {
    return mapAt(this.getYThreadRoot(), guid);
  }

  getYThreadRoot(): SharedMap<FieldMap> {
    return this.doc.getMap('threads');
  }

  getYCommentRoot(): SharedMap<SharedMap<FieldMap>> {
    return this.doc.getMap('comments');
  }

  /**
   * By default a read through here may write too: missing maps are made on the way. With create
   * false and no comments for the thread, the result is a detached map, and what is set on it
   * doesn't reach the document.
   */
  getYComment(threadGuid: string, commentGuid: string, create = true): FieldMap {
    const root = this.getYCommentRoot();
    if (!create && !root.has(threadGuid)) return new SharedMap();
    if (!root.has(threadGuid)) root.set(threadGuid, new SharedMap<FieldMap>());
    const comments = root.get(threadGuid)!;
    if (!comments.has(commentGuid)) {
      if (!create) throw new Error('Unreachable code!');
      comments.set(commentGuid, new SharedMap());
    }
    return comments.get(commentGuid)!;
  }

  getYCommentsForThread(threadGuid: string): SharedMap<FieldMap> | undefined {
    const root = this.getYCommentRoot();
    if (!root.has(threadGuid) && this.threadExists(threadGuid))
      root.set(threadGuid, new SharedMap<FieldMap>());
    return root.get(threadGuid);
  }

  threadExists(guid: string): boolean {
    return this.getYThreadRoot().has(guid);
  }

  private threadOf(map: FieldMap): CommentThread {
    return new CommentThread(this.doc, this.noteMeta, map);
  }
}
