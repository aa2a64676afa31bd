/*
 * Gives typed access to threads, comments and mentions that live in a Yjs document. Getters decode
 * the stored value on each read, so an accessor shows what other pages have written since it was
 * made. Setters encode and store, mostly through `change`, which opens a transaction with an
 * origin that describes it; the `auditStatus` and `version` setters of `CommentEntry` open none
 * and count on the caller's. Mentions stand apart from the comments, in a map of threads that
 * holds maps of comments with lists of user ids.
 */
import { type Doc, Array as SharedArray, Map as SharedMap } from 'yjs';
import { decodeText, decodeUuid, encodeText } from './commentCodecs';
import {
  commentFields,
  type FieldMap,
  readField,
  readRange,
  storeField,
  threadFields,
} from './commentFields';
import { createChangeOrigin, type Mention, type NoteMeta, type OriginType } from './commentOrigin';
import { decodeI32, decodeI64, encodeI32, encodeI64 } from './numberCodecs';

/**
 * Lengths are compared first, so a text that merely begins like the other does not count as the
 * same.
 */
const isSame = (a: ArrayLike<number>, b: ArrayLike<number>) =>
  a.length === b.length && Array.from(a).every((byte, i) => byte === b[i]);

/** Reads and writes one part of the comment document, and keeps nothing of it. */
abstract class Accessor {
  constructor(
    protected readonly doc: Doc,
    protected readonly noteMeta: NoteMeta,
  ) {}

  /**
   * Inside a running transaction Yjs joins that one and keeps its origin, so the `type` given here
   * counts only for the outermost call.
   */
  protected change(run: () => void, type: OriginType = 'LOCAL'): void {
    this.doc.transact(run, createChangeOrigin(type, this.noteMeta));
  }
}

export class CommentThread extends Accessor {
  constructor(
    doc: Doc,
    noteMeta: NoteMeta,
    private readonly map: FieldMap,
  ) {
    super(doc, noteMeta);
  }

  get guid(): string {
    return decodeUuid(readField(this.map, threadFields.guid));
  }

  get resolver(): number {
    return decodeI32(readField(this.map, threadFields.resolver));
  }

  get range(): Uint8Array | number[] {
    return readRange(this.map) ?? new Uint8Array();
  }

  set range(range: Uint8Array | number[]) {
    this.change(() => storeField(this.map, threadFields.range, range));
  }

  get status(): number {
    return decodeI32(readField(this.map, threadFields.status));
  }

  get auditStatus(): number {
    return decodeI32(readField(this.map, threadFields.auditStatus));
  }

  /**
   * Carries the origin type AUDIT, unlike the other setters here, which are LOCAL.
   */
  set auditStatus(status: number) {
    this.change(() => storeField(this.map, threadFields.auditStatus, encodeI32(status)), 'AUDIT');
  }

  get quote(): Uint8Array {
    return readField(this.map, threadFields.quote) ?? new Uint8Array();
  }

  set quote(quote: Uint8Array) {
    const stored = readField(this.map, threadFields.quote);
    // A quote is only ever replaced by a different one: with none stored, or with equal bytes, no
    // transaction starts and the update time stays.
    if (!stored || isSame(stored, quote)) return;
    this.change(() => {
      storeField(this.map, threadFields.quote, quote);
      storeField(this.map, threadFields.updateTimestamp, encodeI64(Date.now()));
    });
  }
}

export class CommentEntry extends Accessor {
  constructor(
    doc: Doc,
    noteMeta: NoteMeta,
    private readonly map: FieldMap,
    readonly threadGuid: string,
  ) {
    super(doc, noteMeta);
  }

  get guid(): string {
    return decodeUuid(readField(this.map, commentFields.guid));
  }

  get text(): string {
    return decodeText(readField(this.map, commentFields.text));
  }

  set text(text: string) {
    const bytes = encodeText(text);
    const stored = readField(this.map, commentFields.text);
    if (!stored || isSame(stored, bytes)) return;
    // Text and time change in one transaction, so observers get them together.
    this.change(() => {
      storeField(this.map, commentFields.text, bytes);
      storeField(this.map, commentFields.updateTimestamp, encodeI64(Date.now()));
    });
  }

  get author(): number {
    return decodeI32(readField(this.map, commentFields.author));
  }

  /**
   * Compares the client id in the map's Yjs item with that of this document. A new `Doc` draws a
   * new client id by default, so what the same user wrote in an earlier session does not count.
   */
  get isMadeHere(): boolean {
    return this.map._item?.id.client === this.doc.clientID;
  }

  get createTime(): number {
    return decodeI64(readField(this.map, commentFields.createTimestamp));
  }

  get updateTime(): number {
    return decodeI64(readField(this.map, commentFields.updateTimestamp));
  }

  get status(): number {
    return decodeI32(readField(this.map, commentFields.status));
  }

  set status(status: number) {
    this.change(() => storeField(this.map, commentFields.status, encodeI32(status)));
  }

  get auditStatus(): number {
    return decodeI32(readField(this.map, commentFields.auditStatus));
  }

  /** Part of the caller's transaction. */
  set auditStatus(status: number) {
    storeField(this.map, commentFields.auditStatus, encodeI32(status));
  }

  get version(): number {
    return decodeI32(readField(this.map, commentFields.v));
  }

  /** Part of the caller's transaction. */
  set version(version: number) {
    storeField(this.map, commentFields.v, encodeI32(version));
  }
}

/** Who is mentioned in which comment. */
export class AtMentions extends Accessor {
  private get map(): SharedMap<SharedMap<SharedArray<number>>> {
    return this.doc.getMap('mentions');
  }

  /**
   * Makes the thread's map and the comment's list if they are missing, so even a lookup may write
   * to the document. The returned list is the shared one, not a copy.
   */
  getUserIds(threadGuid: string, commentGuid: string): SharedArray<number> {
    if (!this.map.has(threadGuid)) this.change(() => this.map.set(threadGuid, new SharedMap()));
    const thread = this.map.get(threadGuid)!;
    if (!thread.has(commentGuid)) this.change(() => thread.set(commentGuid, new SharedArray()));
    return thread.get(commentGuid)!;
  }

  add({ threadGuid, commentGuid, to }: Mention): void {
    // The lookup runs inside the transaction, so a comment's first mention and the list made for
    // it go out as one change.
    this.change(() => this.getUserIds(threadGuid, commentGuid).push([to]));
  }

  delete({ threadGuid, commentGuid, to }: Mention): void {
    const ids = this.getUserIds(threadGuid, commentGuid);
    const index = ids.toArray().indexOf(to);
    // Takes out the first match only: deleting 7 from [7, 9, 7] leaves [9, 7].
    if (index >= 0) this.change(() => ids.delete(index, 1));
  }

  /**
   * Like `get`, but only reads: were several pages to make a comment's list as they show it, one list would
   * replace the others, and with them what was added meanwhile.
   */
  known(threadGuid: string, commentGuid: string): Mention[] {
    // The optional calls also cover a stored value that is no map or list; that reads as no
    // mentions.
    const ids = this.map.get(threadGuid)?.get?.(commentGuid);
    return (ids?.toArray?.() ?? []).map(to => ({ threadGuid, commentGuid, to }));
  }

  get(threadGuid: string, commentGuid: string): Mention[] {
    return this.getUserIds(threadGuid, commentGuid)
      .toArray()
      .map(to => ({ threadGuid, commentGuid, to }));
  }
}
