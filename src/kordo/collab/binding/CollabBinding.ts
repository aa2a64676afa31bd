import { Fragment, type Node, type ResolvedPos } from 'prosemirror-model';
import { type EditorState, type Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { Transform } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import {
  ContentType,
  type Doc,
  decodeRelativePosition,
  decodeStateVector,
  emptySnapshot,
  encodeRelativePosition,
  Item,
  iterateDeletedStructs,
  type Transaction as SharedTransaction,
  type Snapshot,
  snapshot as snapshotOf,
  UndoManager,
  XmlElement,
  type XmlFragment,
  XmlText,
} from 'yjs';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { codeText } from '../../base/blocks/codeBlocks';
import { replaceChanged } from '../../base/document/replaceChanged';
import { pluginKeys } from '../../base/editor/pluginKeys';
import {
  asNoChange,
  asUnshownChange,
  knowsPlaces,
  markForcedRender,
  showsVersion,
} from '../../base/editor/sharedMetas';
import { placeAfter, type Stretch, textEdits } from '../../base/text/textEdits';
import type { CutWords } from '../moves/CutWords';
import type { MergeMender } from '../moves/crossing/MergeMender';
import { endFormats } from '../moves/endFormats';
import { mendingOrigin } from '../moves/incoming';
import type { LetterId, Lines, SharedType } from '../moves/letters';
import type { MoveLedger } from '../moves/MoveLedger';
import { Mover } from '../moves/Mover';
import { type JoinedRest, recordPastedLocks, recordWrite, type WriteDetails } from '../moves/recordWrite';
import type { WhereIs } from '../moves/rehome';
import type { Lock } from '../moves/spans';
import type { TypedWords } from '../moves/TypedWords';
import { adoptAlike, adoptShown } from './adoptShown';
import { changeAtCaret } from './changeAtCaret';
import { changeDescriber, type VersionColors } from './changeDescriber';
import { memoryOf } from './documentMemory';
import { joinShared } from './joining/joinShared';
import { laterVersions, noteJoined } from './joining/sharedVersions';
import { findElement, findSelection, type KeptSelection, keepSelection } from './keptSelection';
import {
  type DisplacedPosition,
  relativeSelection,
  toEditorPositionWithDisplacement,
  toRelativePosition,
} from './relativePositionMapping';
import { type RenderOptions, renderDoc, type Versions } from './renderShared';
import { SelectionKeeper } from './SelectionKeeper';
import { hiddenAttributes } from './sharedMarks';
import { Mapping, notToHistory } from './sharedTypes';
import type { ThreadState } from './threads/lostThreads';
import { ThreadKeeper } from './threads/ThreadKeeper';
import { writeFragment } from './writeShared';

declare module 'prosemirror-view' {
  interface EditorProps<P> {
    /** The shared document is about to be shown: plugins may add to the transaction. */
    onYFragmentSyncToDocBefore?(
      this: P,
      view: EditorView,
      tr: Transaction,
      binding: CollabBinding,
      flags: { firstRender: boolean; forceRender: boolean },
    ): boolean | undefined;
    threadState?(this: P, thread: string): ThreadState | undefined;
    /** Blocks were written anew into the shared document. */
    onDocUpdateToYFragmentDone?(
      this: P,
      view: EditorView,
      doc: Doc,
      type: XmlFragment,
      written: Node,
      mapping: Mapping,
      changed: Node[],
    ): boolean | undefined;
  }
}

const log = getLogger('binding');

/** How much of a long document shows at once, and when the rest follows. */
const firstScreenWeight = 20;
const shortDocument = 10;
const restDelay = 2000;

type Change = 'rendered' | 'written';

/** How the editor's document has come to what it is, which the two documents alone don't tell. */
export interface ChangeOrigin {
  /** What was selected until then. */
  before?: Selection;
  isLock?: boolean;
  isByClipboard?: boolean;
  /** The assistant has written. */
  isAnswer?: boolean;
}

interface EditorChange extends ChangeOrigin {
  forceSyncPNode?: boolean;
  addToHistory?: boolean;
}

/** Keeps the editor's document and the shared fragment equal, in both directions. */
export class CollabBinding {
  readonly doc: Doc;
  /** The editor's selection before others changed the document, so that it stays with its text. */
  beforeTransactionSelection: KeptSelection | null = null;
  /** The document that the fragment is equal to. */
  syncedDoc?: Node;
  deferredRenderingTimer?: ReturnType<typeof setTimeout>;
  /** One direction at a time: showing a change must not write it back. */
  private busy?: Change;
  /** The editor lacks what the shared document holds: nothing is written, and nothing may be typed. */
  isBehind = false;
  onBehind?: (isBehind: boolean) => void;
  readonly lines: Lines;
  readonly whereIs: WhereIs;
  readonly ledger: MoveLedger;
  private readonly mender: MergeMender;
  private readonly typed: TypedWords;
  readonly threads: ThreadKeeper;
  private readonly selection: SelectionKeeper;
  private readonly cutWords: CutWords;
  /** A change that waits to be shown together with what mends it. */
  private waiting?: SharedTransaction;
  /** The nodes of the elements that have changed since the last render. */
  private previous: NonNullable<RenderOptions['previous']> = new Map();
  /** What the note looked like here before a version was shown, and what was selected in it. */
  private beforeVersion?: { previous: RenderOptions['previous']; selection: KeptSelection };
  isReplacing = false;
  private _domSelectionInView: boolean | null = null;
  private readonly useFallback: boolean;

  constructor(
    readonly type: XmlFragment,
    readonly view: EditorView,
    readonly getFallbackNode?: () => Node,
    readonly mapping = new Mapping(),
  ) {
    this.doc = type.doc!;
    this.useFallback = typeof getFallbackNode === 'function';
    if (getFallbackNode && !getFallbackNode()?.type) throw new Error('getFallbackNode must return a node');
    const memory = memoryOf(this.doc, view.state.schema);
    this.lines = memory.lines;
    this.ledger = memory.ledger;
    this.typed = memory.typed;
    this.cutWords = memory.cutWords;
    this.mender = memory.mender;
    this.whereIs = this.mender.whereIs;
    this.threads = new ThreadKeeper(memory, this);
    this.selection = new SelectionKeeper(this, view, this.mender);
    this.doc.on('beforeObserverCalls', this.mendMerge);
    this.doc.on('beforeAllTransactions', this.keepSelection);
    this.doc.on('afterTransaction', this.followUnseen);
    this.doc.on('afterAllTransactions', this.endChange);
    type.observeDeep(this._typeChanged);
  }

  destroy(): void {
    clearTimeout(this.deferredRenderingTimer);
    this.type.unobserveDeep(this._typeChanged);
    this.doc.off('beforeObserverCalls', this.mendMerge);
    this.doc.off('beforeAllTransactions', this.keepSelection);
    this.doc.off('afterTransaction', this.followUnseen);
    this.doc.off('afterAllTransactions', this.endChange);
  }

  private readonly keepSelection = (): void => {
    // In an empty note there is no text yet that the caret could stay with.
    if (this.busy || this.isBehind || !this.syncedDoc || !this.type.length) return;
    if (showsVersion(this.view.state)) return;
    this.beforeTransactionSelection ??= this.selection.keep();
  };

  private readonly mendMerge = (transaction: SharedTransaction): void => {
    if (transaction.local) {
      if (!transaction.origin) this.mender.noteTidied(transaction);
      return;
    }
    try {
      if (this.mender.mend(transaction, this.view.editable)) this.waiting = transaction;
    } catch (error) {
      log.error('Changes that crossed could not be put right:', errorText(error));
    }
  };

  /** Who only reads changes nothing; but the note may be read-only for a while to somebody who has written in it. */
  get putsRight(): boolean {
    return !this.isBehind && (this.view.editable || this.mender.hasWritten);
  }

  /** The others, who know so much of each writer, are about to hear what this page did while it was cut off. */
  beforeAnswer(known: Uint8Array, isPresent: (client: number) => boolean): void {
    if (!this.putsRight) return;
    try {
      this.mender.alignRowsOfOthers(decodeStateVector(known), isPresent);
    } catch (error) {
      log.error('The rows of others could not follow the columns:', errorText(error));
    }
  }

  othersLeft(writers: readonly number[]): void {
    if (!this.putsRight) return;
    try {
      this.mender.answerFor(writers);
    } catch (error) {
      log.error('What others wrote last could not be put right:', errorText(error));
    }
  }

  /** A place of the note in the form that is kept and sent: it follows what others write. */
  encodePosition(pos: number, assoc = 0): Uint8Array {
    return encodeRelativePosition(toRelativePosition(pos, this.type, this.mapping, assoc));
  }

  decodePosition(bytes: Uint8Array): DisplacedPosition {
    return toEditorPositionWithDisplacement(this.doc, this.type, decodeRelativePosition(bytes), this.mapping);
  }

  encodeSelection(state: EditorState): { anchor: Uint8Array; head: Uint8Array } {
    const { anchor, head } = relativeSelection(this, state);
    return { anchor: encodeRelativePosition(anchor), head: encodeRelativePosition(head) };
  }

  /** Finds the text between two such places, also in a line that was moved since, or behind a lock. */
  decodeSelection(anchor: Uint8Array, head: Uint8Array) {
    const { doc, type, mapping, lines, ledger } = this;
    const whereIs: WhereIs = id => {
      const now = this.whereIs(id);
      const lock = now === undefined ? ledger.lockKeeping(id) : undefined;
      return lock ? this.whereIs(lock.to) : (now ?? ledger.unlockedAs(id));
    };
    const selection = { anchor: decodeRelativePosition(anchor), head: decodeRelativePosition(head) };
    return findSelection({ doc, type, mapping, lines, ledger, whereIs }, selection);
  }

  pastedAs(id: LetterId): LetterId | undefined {
    return this.cutWords.successorOf(id);
  }

  moverFor(transaction: SharedTransaction): Mover {
    return new Mover(transaction, this.ledger, this.lines);
  }

  private readonly endChange = (): void => {
    // What mends a change may touch nothing that the note shows, and then nobody is told of it.
    if (this.waiting) this.showMerge(this.waiting, true);
    this.beforeTransactionSelection = null;
  };

  private mux(change: Change, run: () => void): void {
    if (this.busy) return;
    this.busy = change;
    try {
      run();
    } finally {
      this.busy = undefined;
    }
  }

  /**
   * Brings the shared document into the editor. Until that has worked nothing is written: what the editor
   * lacks would be taken for deleted.
   */
  private render(run: () => void): void {
    this.mux('rendered', () => {
      const wasBehind = this.isBehind;
      try {
        run();
        this.isBehind = false;
      } catch (error) {
        this.isBehind = true;
        log.error('The shared document could not be shown:', errorText(error));
        if (!wasBehind) setTimeout(() => this.isBehind && !this.view.isDestroyed && this._forceRerender());
      }
      if (wasBehind || this.isBehind) this.onBehind?.(this.isBehind);
    });
  }

  /** What changes the editor's document now comes from the shared one. */
  get isRendering(): boolean {
    return this.busy === 'rendered';
  }

  private get pluginState() {
    return pluginKeys.ySync.getState(this.view.state)!;
  }

  /** The note as it is, while an older version of it shows. */
  noteNow(): Node {
    return renderDoc(
      this.type,
      this.options({ mapping: new Mapping(), previous: this.beforeVersion?.previous }),
    );
  }

  /** The note has changed below the version that is on show, or was drawn over it. */
  showVersionAgain(): void {
    if (!showsVersion(this.view.state)) return;
    const { snapshot, prevSnapshot } = this.pluginState;
    this.renderSnapshot(snapshot ?? null, prevSnapshot ?? undefined);
  }

  private tellUnshownChange(): void {
    const { view } = this;
    view.dispatch(asUnshownChange(view.state.tr).setMeta(pluginKeys.ySync, { isChangeOrigin: true }));
  }

  private options(more?: Partial<RenderOptions>): RenderOptions {
    const { mapping, useFallback } = this;
    return { schema: this.view.state.schema, mapping, useFallback, ...more };
  }

  /** Shows a document. What plugins add to it counts as shown: only what the user changes is written. */
  private show(
    doc: Node,
    flags: { firstRender: boolean; forceRender: boolean },
    decorate: (tr: Transaction) => void,
    isWhole = true,
    shown?: SharedTransaction,
  ): void {
    const { view } = this;
    const { state } = view;
    const nameOf = (block: Node) => this.mapping.elementOf(block) ?? block;
    const tr = replaceChanged(state.tr, state.doc, doc, nameOf).setMeta('addToHistory', false);
    if (isWhole)
      knowsPlaces(tr, {
        ofNode: this.selection.findNode,
        ofText: this.selection.textFinder(state.doc, shown),
      });
    decorate(tr);
    view.someProp('onYFragmentSyncToDocBefore', handle => handle(view, tr, this, flags));
    view.dispatch(tr);
    this.syncedDoc = view.state.doc;
    if (isWhole) adoptShown(this.type, view.state.doc, this.mapping);
  }

  renderSnapshot(snapshot: Snapshot | null, prevSnapshot: Snapshot = emptySnapshot): void {
    const { view } = this;
    view.dispatch(view.state.tr.setMeta(pluginKeys.ySync, { snapshot, prevSnapshot }));
  }

  unrenderSnapshot(): void {
    const { previous, selection } = this.beforeVersion ?? {};
    this.beforeVersion = undefined;
    this.mapping.clear();
    this.render(() => {
      const doc = renderDoc(this.type, this.options({ previous }));
      this.show(doc, { firstRender: false, forceRender: false }, tr => {
        asNoChange(tr).setMeta(pluginKeys.ySync, { snapshot: null, prevSnapshot: null });
        const found = selection && findSelection(this, selection);
        if (!found) return;
        const [$anchor, $head] = [found.anchor, found.head].map(pos => tr.doc.resolve(pos));
        tr.setSelection(TextSelection.between($anchor, $head));
      });
    });
  }

  /** Builds the whole document anew, or shows the one that was just written as what others see. */
  _forceRerender(written?: Node): void {
    clearTimeout(this.deferredRenderingTimer);
    // Where a picture's data is, and what is folded, only this page knows: also of what others have just changed.
    const previous = new Map([...this.previous, ...this.mapping]);
    if (!written) this.mapping.clear();
    this.render(() => {
      this.show(
        written ?? renderDoc(this.type, this.options({ previous })),
        { firstRender: false, forceRender: true },
        tr => markForcedRender(tr).setMeta(pluginKeys.ySync, { deferredRendering: false }),
      );
    });
    this.showVersionAgain();
  }

  _renderSnapshot(
    shown: Snapshot | null,
    prevSnapshot: Snapshot,
    { colors, colorMapping, permanentUserData }: VersionColors,
  ): void {
    const snapshot = shown ?? snapshotOf(this.doc);
    this.beforeVersion ??= {
      previous: new Map(this.mapping),
      selection: keepSelection(this, this.view.state),
    };
    this.mapping.clear();
    this.render(() => {
      this.doc.transact(transaction => {
        // Splits what several users have deleted together.
        permanentUserData?.dss.forEach(deleted => {
          iterateDeletedStructs(transaction, deleted, () => {});
        });
        const versions: Versions = {
          snapshot,
          prevSnapshot,
          describeChange: changeDescriber({ colors, colorMapping, permanentUserData }),
        };
        const doc = renderDoc(this.type, this.options({ versions, mapping: new Mapping() }));
        this.show(doc, { firstRender: false, forceRender: false }, asNoChange, false);
      }, pluginKeys.ySync);
    });
  }

  /** What somebody locked after it was cut is pasted as the locked block. */
  private lockPasted(pasted: readonly [cut: LetterId, pasted: LetterId][]): void {
    const locks = new Map<Lock, LetterId[]>();
    for (const [cut, letter] of pasted) {
      const lock = this.ledger.lockKeeping(cut);
      if (lock) locks.set(lock, [...(locks.get(lock) ?? []), letter]);
    }
    if (!locks.size) return;
    this.doc.transact(transaction => {
      const mover = this.moverFor(transaction);
      mover.move.isMending = true;
      mover.erase([...locks.values()].flat());
      for (const [lock, letters] of locks) {
        mover.bringLock(lock, letters[0], true);
        for (const id of letters) mover.lock(id, lock.to);
      }
      mover.finish();
    }, notToHistory);
  }

  _typeChanged = (events: readonly unknown[], transaction: SharedTransaction): void => {
    const giveBackLosses = this.threads.lossesToGiveBack(events, transaction);
    this.followType(events, transaction);
    giveBackLosses();
  };

  /** Somebody has commented on a line that is gone: the library tells nobody. */
  private readonly followUnseen = (transaction: SharedTransaction): void => {
    const isSeen = transaction.local || transaction.changedParentTypes.has(this.type as SharedType);
    if (!isSeen && transaction.deleteSet.clients.size) this.threads.lossesToGiveBack([], transaction)();
  };

  private followType(events: readonly unknown[], transaction: SharedTransaction): void {
    iterateDeletedStructs(transaction, transaction.deleteSet, struct => {
      if (!(struct instanceof Item && struct.content instanceof ContentType)) return;
      this.mapping.delete(struct.content.type);
      this.mapping.leftOut.delete(struct.content.type);
    });
    const origin = transaction.origin as { comment?: boolean } | null;
    if (origin?.comment || this.busy) return;
    for (const changed of [...transaction.changed.keys(), ...transaction.changedParentTypes.keys()]) {
      const known = this.mapping.get(changed);
      if (known) this.previous.set(changed, known);
      this.mapping.delete(changed);
    }
    if (transaction === this.waiting) return;
    const mended = transaction.origin === mendingOrigin ? this.waiting : undefined;
    this.showMerge(mended ?? transaction, !!mended || events.length > 0);
  }

  private showMerge(shown: SharedTransaction, hasChanged: boolean): void {
    this.waiting = undefined;
    if (showsVersion(this.view.state)) {
      if (hasChanged) this.tellUnshownChange();
      this.showVersionAgain();
      return;
    }
    if (!hasChanged) return;
    if (this.isBehind) this._forceRerender();
    else this.render(() => this.showChange(shown, !!shown.origin?.deferredRender));
  }

  private showChange(transaction: SharedTransaction, isDeferred: boolean): void {
    const { mapping, type, previous } = this;
    this.previous = new Map();
    const children = isDeferred ? this.firstScreen() : undefined;
    const doc = renderDoc(type, this.options({ previous }), children);
    if (children) mapping.delete(type);
    clearTimeout(this.deferredRenderingTimer);
    if (children) this.deferredRenderingTimer = setTimeout(() => this._forceRerender(), restDelay);

    const isUndoRedoOperation = transaction.origin instanceof UndoManager;
    const decorate = (tr: Transaction) => {
      tr.setMeta(pluginKeys.ySync, {
        isChangeOrigin: true,
        isUndoRedoOperation,
        deferredRendering: !!children,
      });
      this.selection.restore(tr, this.beforeTransactionSelection, transaction);
      // What was switched on for the next letters.
      if (!isUndoRedoOperation) tr.setStoredMarks(this.view.state.storedMarks);
      if (this.beforeTransactionSelection && this._isLocalCursorInView()) tr.scrollIntoView();
    };
    this.show(doc, { firstRender: true, forceRender: false }, decorate, !children, transaction);
  }

  /** The first blocks of a long document; nothing when it is short enough to show whole. */
  private firstScreen(): unknown[] | undefined {
    const children = this.type.toArray();
    if (children.length <= shortDocument) return;
    let weight = 0;
    const end = children.findIndex(child => {
      weight += this.lines.holdsText(child) ? 1 : Math.max((child as SharedType)._length, 1);
      return weight >= firstScreenWeight;
    });
    return end < 0 || end === children.length - 1 ? undefined : children.slice(0, end + 1);
  }

  _isLocalCursorInView(): boolean {
    if (!this.view.hasFocus()) return false;
    if (this._domSelectionInView === null) {
      setTimeout(() => {
        this._domSelectionInView = null;
      });
      this._domSelectionInView = this._isDomSelectionInView();
    }
    return this._domSelectionInView;
  }

  _isDomSelectionInView(): boolean {
    const selection = this.view.dom.ownerDocument.getSelection();
    if (!selection?.anchorNode || !selection.focusNode) return false;
    const range = document.createRange();
    range.setStart(selection.anchorNode, selection.anchorOffset);
    range.setEnd(selection.focusNode, selection.focusOffset);
    if (!range.getClientRects().length && range.collapsed) range.selectNodeContents(range.startContainer);
    const { bottom, right, left, top } = range.getBoundingClientRect();
    const { clientWidth, clientHeight } = document.documentElement;
    return (
      bottom >= 0 &&
      right >= 0 &&
      left <= (window.innerWidth || clientWidth) &&
      top <= (window.innerHeight || clientHeight)
    );
  }

  /**
   * The editor holds the note already. What the shared document has of it stands for the same blocks. Answers
   * whether the note shows all of that: it may have been shared, and commented, before.
   */
  begin(note: Node): boolean {
    const isFirst = !this.type.length || this.mapping.nodeOf(this.type) === note;
    if (isFirst) this._editorChanged(note, { addToHistory: false });
    else this.replacing(() => this._editorChanged(note, { addToHistory: false }));
    return isFirst;
  }

  private replacing(write: () => void): void {
    this.isReplacing = true;
    try {
      write();
    } finally {
      this.isReplacing = false;
    }
  }

  /** Another text takes the note's place. Words that are in both keep their comments. */
  replaceNote(write: () => void): void {
    this.replacing(write);
    this._forceRerender();
  }

  /** Blocks that read the same stay what they are to the others, whatever was said about them. */
  private adoptUnchanged(note: Node): void {
    const { type, mapping } = this;
    const shared = mapping.nodeOf(type) ?? renderDoc(type, this.options());
    const { comment } = shared.type.schema.marks;
    const { doc } = new Transform(shared).removeMark(0, shared.content.size, comment);
    adoptAlike(type, doc.children, note, mapping);
  }

  /**
   * Two devices have shared different versions of one note, and both stand there: they become one. Answers false while
   * that can't be done, or is left to the page that brought the later one: its user may be writing there.
   */
  joinVersions(isLeftToOthers = false): boolean {
    const { view, doc, type, mapping } = this;
    const later = laterVersions(doc);
    if (!later.length) return true;
    if (isLeftToOthers && !later.some(({ writers }) => writers.has(doc.clientID))) return false;
    const { state } = view;
    const isWhole = state.doc === this.syncedDoc && !this.pluginState.deferredRendering;
    if (!isWhole || this.isBehind || !view.editable || view.composing || showsVersion(state)) return false;
    // The view can show one node for two blocks that read the same.
    const previous = new Map(mapping);
    mapping.clear();
    const whole = renderDoc(type, this.options({ previous }));
    const joined = joinShared(whole, later, doc, mapping);
    const note = whole.copy(Fragment.from(joined.blocks));
    try {
      this.writeJoined(whole, note, joined.changes);
    } catch (error) {
      log.error('Two versions of the note stay side by side:', errorText(error));
      this._forceRerender();
      return true;
    }
    this.showJoined(whole, note, joined.twins);
    return true;
  }

  /** Others may be doing the same: of two blocks that read alike, all must delete the same one, and move the other. */
  private writeJoined(whole: Node, note: Node, changes: ReadonlyMap<Node, Node>): void {
    const { doc, type, mapping } = this;
    const write = (change: (transaction: SharedTransaction) => void) =>
      doc.transact(transaction => {
        change(transaction);
        endFormats(transaction);
        this.recordMoves(transaction, { isReplaced: 'joined' });
      }, notToHistory);
    this.mux('written', () => {
      write(transaction => {
        noteJoined(doc);
        for (const [block, now] of changes)
          writeFragment(doc, mapping.elementOf(block) as XmlElement, now, mapping);
        const left = new Set(note.children);
        for (const block of whole.children)
          if (!left.has(block) && !changes.has(block)) mapping.elementOf(block)!._item!.delete(transaction);
      });
      write(() => writeFragment(doc, type, note, mapping));
    });
  }

  /** The caret stays with its words, which may stand in another version's line now. */
  private showJoined(whole: Node, note: Node, twins: ReadonlyMap<Node, Node>): void {
    const { anchor, head } = this.view.state.selection;
    const $head = whole.resolve(Math.min(head, whole.content.size));
    const line = this.mapping.elementOf(twins.get($head.parent) ?? $head.parent);
    this.render(() =>
      this.show(note, { firstRender: false, forceRender: false }, tr => {
        tr.setMeta(pluginKeys.ySync, { isChangeOrigin: true });
        const start = line && $head.parent.isTextblock ? findElement(this, line) : null;
        if (start === null) return;
        const edits = textEdits(codeText($head.parent), codeText(tr.doc.nodeAt(start)!));
        const [from, to] = [anchor, head].map(pos => {
          const place = start + 1 + placeAfter(edits, pos - $head.start());
          return tr.doc.resolve(Math.min(Math.max(place, 0), tr.doc.content.size));
        });
        tr.setSelection(TextSelection.between(from, to));
      }),
    );
  }

  /** Writes the editor's document into the shared one. */
  _editorChanged(
    doc: Node,
    {
      forceSyncPNode = false,
      addToHistory = true,
      before,
      isLock = false,
      isByClipboard = false,
      isAnswer = false,
    }: EditorChange = {},
  ): void {
    if (this.isBehind) return;
    this.beforeVersion = undefined;
    const { view, mapping, type } = this;
    const changed: Node[] = [];
    let isWritten = false;
    let pasted: [LetterId, LetterId][] = [];
    this.mux('written', () => {
      const { selection } = view.state;
      const isCurrent = view.state.doc === doc && !this.isReplacing;
      const atCaret = isCurrent ? changeAtCaret(before, selection) : undefined;
      try {
        if (this.isReplacing) this.adoptUnchanged(doc);
        this.doc.transact(
          transaction => {
            writeFragment(this.doc, type, doc, mapping, {
              rewritten: changed,
              ...atCaret,
              isReplaced: this.isReplacing,
              isAnswer,
              isGrowing: !!pluginKeys.ySync.getState(view.state)?.step,
            });
            endFormats(transaction);
            this.recordMoves(transaction, {
              typed: isAnswer ? this.linesBetween(0, view.state.doc.content.size) : this.typedOver(before),
              isLock,
              isReplaced: this.isReplacing,
              rest: atCaret?.$rest && this.joinedRest(atCaret.$rest, atCaret.$caret),
            });
            pasted = this.cutWords.note(
              transaction,
              () => this.mender.textsBefore(transaction),
              () => this.mender.textsAfter(transaction),
              isByClipboard,
            );
            this.threads.noteMade(transaction);
          },
          addToHistory ? pluginKeys.ySync : notToHistory,
        );
        this.syncedDoc = doc;
        isWritten = true;
      } catch (error) {
        // The next change compares both documents anew, and writes what is missing.
        const leftOut = [...mapping.leftOut];
        mapping.clear();
        for (const child of leftOut) mapping.leftOut.add(child);
        log.error('The note was not written into the shared document:', errorText(error));
      }
    });
    if (isWritten) {
      this.lockPasted(pasted);
      this.threads.commentPasted(pasted);
    }
    // A block is written anew by other changes than a drop too, and would lose its threads as well.
    if (isWritten && (forceSyncPNode || changed.length))
      view.someProp('onDocUpdateToYFragmentDone', handle =>
        handle(view, this.doc, type, doc, mapping, changed),
      );
  }

  /** Where the lines hold what has just taken the place of a selection. */
  private typedOver(before: Selection | undefined): Map<XmlElement, Stretch> {
    const { selection } = this.view.state;
    const isTyped = before && !before.empty && selection.empty && selection.from > before.from;
    return isTyped ? this.linesBetween(before.from, selection.from) : new Map();
  }

  private linesBetween(start: number, end: number): Map<XmlElement, Stretch> {
    const lines = new Map<XmlElement, Stretch>();
    this.view.state.doc.nodesBetween(start, end, (node, pos) => {
      const line = node.inlineContent && this.mapping.elementOf(node);
      if (line instanceof XmlElement)
        lines.set(line, { from: Math.max(start - pos - 1, 0), to: end - pos - 1 });
      return !node.inlineContent;
    });
    return lines;
  }

  private joinedRest($rest: ResolvedPos, $caret: ResolvedPos): JoinedRest | undefined {
    const [from, to] = [$rest, $caret].map(({ parent }) => this.mapping.elementOf(parent));
    const size = $rest.parent.content.size - $rest.parentOffset;
    return from instanceof XmlElement && to instanceof XmlElement ? { from, to, size } : undefined;
  }

  private recordMoves(transaction: SharedTransaction, details: WriteDetails): void {
    const { mapping, lines } = this;
    const mover = this.moverFor(transaction);
    const carried = recordWrite(mover, {
      ...details,
      isHidden: element => mapping.leftOut.has(element),
      hiddenFormats: formats => hiddenAttributes(lines.schema, formats),
    });
    if (!details.isLock) recordPastedLocks(mover);
    // Another may be bringing back what this user has cut, pasted and locked.
    if (mover.locks.length)
      for (const [cut, pasted] of this.cutWords.pairs()) {
        const lock = this.ledger.lockOn(pasted);
        if (lock && mover.locks.includes(lock)) mover.lock(cut, lock.to);
      }
    this.typed.note(transaction);
    for (const element of carried) {
      mapping.leftOut.add(element);
      // It may have parted a text.
      for (const sibling of (element.parent as XmlFragment).toArray())
        if (sibling instanceof XmlText) mapping.delete(sibling);
    }
    mover.finish();
  }
}
