import type { EditorView } from 'prosemirror-view';
import {
  type Doc,
  type Transaction as SharedTransaction,
  UndoManager,
  XmlElement,
  type XmlText,
  YTextEvent,
} from 'yjs';
import { hasRole } from '../../../base/schema/nodeRoles';
import { endFormats } from '../../moves/endFormats';
import { changeFormats } from '../../moves/formatChanges';
import { isReplaced } from '../../moves/formatting';
import { mendingOrigin } from '../../moves/incoming';
import { addedIn, attributesOf, isLive, itemOf, type LetterId, typeIn } from '../../moves/letters';
import type { WhereIs } from '../../moves/rehome';
import type { DocumentMemory } from '../documentMemory';
import {
  type Attributes,
  commentIdsIn,
  commentsAttribute,
  formatsAttribute,
  formatsWithThreads,
  sharedComments,
} from '../sharedMarks';
import { notToHistory } from '../sharedTypes';
import { lostFormats } from './lostFormats';
import { type Commented, lostThreads, type Threads, threadsIn } from './lostThreads';
import { type StrayThreads, strayThreads } from './strayThreads';

const writeThreads = (lost: readonly Commented[]): void => {
  for (const { text, at, length, threads } of lost)
    text.format(at, length, threads.length ? sharedComments(threads) : { [commentsAttribute]: null });
};

/** What the threads need to know of the page that shows the note. */
interface Page {
  readonly view: EditorView;
  /** The note is being replaced by a text that knows nothing of what was said about it. */
  readonly isReplacing: boolean;
  /** Whether this page may mend what others have crossed. */
  readonly putsRight: boolean;
}

/** Keeps comments, and formats, on the words that they were given, whatever others do to these meanwhile. */
export class ThreadKeeper {
  private readonly doc: Doc;
  private readonly whereIs: WhereIs;

  constructor(
    private readonly memory: DocumentMemory,
    private readonly page: Page,
  ) {
    this.doc = memory.ledger.doc;
    this.whereIs = memory.mender.whereIs;
  }

  /** The threads that a letter has had on this page, wherever it stood, and those that came to the lock on it. */
  of(id: LetterId): string[] {
    const { doc } = this;
    const { ledger, threads: known, madeComments: made } = this.memory;
    if (known.isEmpty && !ledger.hasLocks) return [];
    const family = [...ledger.familyOf(id), ...ledger.unlockedFor(id)];
    const onElement = (member: LetterId) => {
      const item = itemOf(doc, member);
      const element = item && typeIn(item);
      const formats = element && (attributesOf(element, () => true)[formatsAttribute] as Attributes);
      return formats ? commentIdsIn(formats) : [];
    };
    const locks = ledger.locksOf(id).flatMap(({ to }) => ledger.familyOf(to));
    const threads = [
      ...family.flatMap(member => [...known.of(member), ...onElement(member)]),
      // Most had come with the words on which they were made.
      ...locks.flatMap(onElement).filter(thread => made.isOn(id, thread) || !known.has(thread)),
    ];
    return [...new Set(threads)].filter(thread => this.stateOf(thread) !== 'deleted');
  }

  /** Takes note of what this user has commented on. */
  noteMade(transaction: SharedTransaction): void {
    const { mender, threads: known, madeComments } = this.memory;
    madeComments.note(
      transaction,
      () => mender.textsBefore(transaction),
      thread => known.has(thread),
    );
  }

  /** Gives letters back the threads and formats that somebody overwrote or deleted who hadn't seen them. */
  lossesToGiveBack(events: readonly unknown[], transaction: SharedTransaction): () => void {
    const { doc, whereIs, page } = this;
    const { mender, ledger, threads: known, madeComments: made, cutWords } = this.memory;
    const { origin, deleteSet } = transaction;
    const isElsewhere = !transaction.local;
    // What is put right, or tidied by the library, was never anybody's note.
    const isMeant = origin && origin !== mendingOrigin && deleteSet.clients.size;
    if (!isElsewhere && !isMeant) return () => {};
    const texts = mender.textsBefore(transaction);
    const wasThere = mender.stoodBefore(transaction);
    const isNew = addedIn(transaction);
    known.learnFrom(texts, wasThere);
    if (!isElsewhere && !page.isReplacing && !(origin instanceof UndoManager)) return () => {};
    made.read();
    const buried = isElsewhere
      ? known.learnBuried(texts, item => (isNew(item) || wasThere(item)) && !isReplaced(item, isNew), whereIs)
      : [];
    const changed = isElsewhere ? events.filter(event => event instanceof YTextEvent) : [];
    // Who makes code of a line takes its comments away.
    const home: WhereIs = id => {
      const now = whereIs(id) ?? ledger.unlockedAs(id);
      return now !== undefined && this.isCode(now) && !this.isCode(id) ? undefined : now;
    };
    const sameAs = (id: LetterId) => {
      const isInCode = this.isCode(id);
      return this.sameWords(id).filter(member => !isInCode || this.isCode(member));
    };
    const touched = known.isEmpty && made.isEmpty ? [] : [...mender.textsAfter(transaction)];
    const returned = touched.flatMap(text => known.ofNew(text, wasThere, sameAs));
    const sure = returned.map(([id, threads]): Threads[number] => [
      id,
      threads.filter(thread => this.stateOf(thread) === 'there'),
    ]);
    const passedOn = buried.flatMap(([id, threads]) =>
      this.passedOn(id, cutWords.successorOf(id) ?? ledger.unlockedAs(id), threads),
    );
    const hadThread = (id: LetterId, thread: string) =>
      made.isOn(id, thread) || sameAs(id).some(member => known.of(member).includes(thread));
    const strays: StrayThreads = new Map(
      changed.flatMap(({ target }) => [...strayThreads(target as XmlText, hadThread)]),
    );
    const back = [...sure, ...passedOn];
    const records = page.putsRight ? made.passOn(back, id => cutWords.sameAs(id)) : [];
    const lost = lostThreads(doc, changed, texts, wasThere, home, this.stateOf, {
      returned: back,
      strays,
      made,
      touched,
    });
    const had = ledger.hasLocks ? [...texts].flatMap(text => threadsIn(text, wasThere)) : [];
    const onLocks = this.threadsOnLocks([...had, ...buried]);
    const formats = lostFormats(changed, wasThere, (item, other) => ledger.hadSeen(item, other));
    return () => {
      if (!(lost.length || formats.size || records.length || onLocks.length)) return;
      if (!page.putsRight && !page.isReplacing) return;
      known.dropStrays(strays);
      doc.transact(transaction => {
        made.tell(records);
        writeThreads(lost);
        for (const write of onLocks) write();
        changeFormats(doc, formats);
        endFormats(transaction);
      }, notToHistory);
    };
  }

  /** Somebody has commented on words that another, who didn't know of that, has locked: the lock has the thread. */
  private threadsOnLocks(letters: Threads): (() => void)[] {
    const { doc, whereIs } = this;
    const { ledger, madeComments: made } = this.memory;
    const found = new Map<XmlElement<Attributes>, Set<string>>();
    for (const [id, threads] of letters) {
      if (!threads.length || whereIs(id) !== undefined) continue;
      // Who unlocks a text for good may take that back.
      const lock = ledger.isUnlocked(id)
        ? ledger.blocksAbout(id).find(block => whereIs(block) !== undefined)
        : ledger.lockKeeping(id)?.to;
      const block = lock === undefined ? undefined : whereIs(lock);
      const element = block === undefined ? undefined : typeIn(itemOf(doc, block)!);
      if (!(element instanceof XmlElement)) continue;
      if (!found.has(element)) found.set(element, new Set());
      for (const thread of threads)
        if (this.stateOf(thread) !== 'deleted' && !made.isBeside(id, thread)) found.get(element)!.add(thread);
    }
    return [...found].flatMap(([lock, threads]) => {
      const formats = formatsWithThreads(lock, [...threads]);
      return formats ? [() => lock.setAttribute(formatsAttribute, formats)] : [];
    });
  }

  /** All that are the same letter to this user, also those that were pasted for it once it was cut. */
  private sameWords(id: LetterId): LetterId[] {
    const { cutWords, ledger } = this.memory;
    return cutWords.sameAs(id).flatMap(member => ledger.familyOf(member));
  }

  private readonly stateOf = (thread: string) =>
    this.page.view.someProp('threadState', state => state(thread));

  private isCode(id: LetterId): boolean {
    const { doc } = this;
    const { lines } = this.memory;
    const item = itemOf(doc, id);
    return hasRole(lines.nodeTypeOf(item && lines.around(item)), 'code');
  }

  /** What others have made on a letter that was cut goes on with the one that was pasted for it. */
  private passedOn(cut: LetterId, pasted: LetterId | undefined, threads: readonly string[]): Threads {
    if (pasted === undefined || (this.isCode(pasted) && !this.isCode(cut))) return [];
    // The note tells of a thread before the comments do.
    return [[pasted, threads.filter(thread => this.stateOf(thread) !== 'deleted')]];
  }

  /** Words were pasted on which others had commented after they were cut. */
  commentPasted(pasted: readonly [cut: LetterId, pasted: LetterId][]): void {
    const { doc } = this;
    const { threads: known } = this.memory;
    if (known.isEmpty || !pasted.length) return;
    const returned = pasted.flatMap(([cut, copy]) =>
      this.passedOn(
        cut,
        copy,
        this.sameWords(cut).flatMap(id => known.of(id)),
      ),
    );
    const lost = lostThreads(doc, [], new Set(), isLive, this.whereIs, this.stateOf, { returned });
    if (lost.length) doc.transact(() => writeThreads(lost), notToHistory);
  }
}
