import type { Node } from 'prosemirror-model';
import { Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import {
  type AbstractType,
  ContentType,
  type Doc,
  emptySnapshot,
  Item,
  iterateDeletedStructs,
  type Transaction as SharedTransaction,
  type Snapshot,
  snapshot as snapshotOf,
  UndoManager,
  type XmlFragment,
  type YEvent,
} from 'yjs';
import { errorText } from '../../../common/log/errorText';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { getLogger } from '../../base/log/logging';
import { changeDescriber, type VersionColors } from './changeDescriber';
import { type RelativeSelection, relativeSelection, toEditorPosition } from './relativePositionMapping';
import { childrenOf, isVisible, type RenderOptions, renderDoc, type Versions } from './renderShared';
import { replaceChanged } from './replaceChanged';
import { Mapping } from './sharedTypes';
import { adoptShown, writeFragment } from './writeShared';

declare module 'prosemirror-view' {
  interface EditorProps<P = any> {
    /** The shared document is about to be shown: plugins may add to the transaction. */
    onYFragmentSyncToDocBefore?(
      this: P,
      view: EditorView,
      tr: Transaction,
      binding: CollabBinding,
      flags: { firstRender: boolean; forceRender: boolean },
    ): boolean | undefined;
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
const lineTypes = ['p', 'h', 'codeblock'];

type Change = 'rendered' | 'written';

/** Keeps the editor's document and the shared fragment equal, in both directions. */
export class CollabBinding {
  readonly doc: Doc;
  readonly mapping = new Mapping();
  /** The editor's selection before others changed the document, so that it stays with its text. */
  beforeTransactionSelection: RelativeSelection | null = null;
  /** The document that the fragment is equal to. */
  syncedDoc?: Node;
  deferredRenderingTimer?: ReturnType<typeof setTimeout>;
  /** One direction at a time: showing a change must not write it back. */
  private busy?: Change;
  private isBehind = false;
  private _domSelectionInView: boolean | null = null;
  private readonly useFallback: boolean;

  constructor(
    readonly type: XmlFragment,
    readonly view: EditorView,
    readonly getFallbackNode?: () => Node,
  ) {
    this.doc = type.doc!;
    this.useFallback = typeof getFallbackNode === 'function';
    if (getFallbackNode && !getFallbackNode()?.type) throw new Error('getFallbackNode must return a node');
    this.doc.on('beforeAllTransactions', this.keepSelection);
    this.doc.on('afterAllTransactions', this.forgetSelection);
    type.observeDeep(this._typeChanged);
  }

  destroy(): void {
    clearTimeout(this.deferredRenderingTimer);
    this.type.unobserveDeep(this._typeChanged);
    this.doc.off('beforeAllTransactions', this.keepSelection);
    this.doc.off('afterAllTransactions', this.forgetSelection);
  }

  private readonly keepSelection = (): void => {
    // In an empty note there is no text yet that the caret could stay with.
    if (this.busy || !this.syncedDoc || !this.type.length) return;
    this.beforeTransactionSelection ??= relativeSelection(this, this.view.state);
  };

  private readonly forgetSelection = (): void => {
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
      const isRetry = this.isBehind;
      this.isBehind = true;
      try {
        run();
        this.isBehind = false;
      } catch (error) {
        log.error('The shared document could not be shown:', errorText(error));
        if (!isRetry) setTimeout(() => this.isBehind && !this.view.isDestroyed && this._forceRerender());
      }
    });
  }

  private get pluginState() {
    return pluginKeys.ySync.getState(this.view.state);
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
  ): void {
    const { view } = this;
    const tr = replaceChanged(view.state.tr, view.state.doc, doc).setMeta('addToHistory', false);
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
    this.mapping.clear();
    this.render(() => {
      this.show(renderDoc(this.type, this.options()), { firstRender: false, forceRender: false }, tr =>
        tr.setMeta(pluginKeys.ySync, { snapshot: null, prevSnapshot: null }),
      );
    });
  }

  /** Builds the whole document anew, or shows the one that was just written as what others see. */
  _forceRerender(written?: Node): void {
    clearTimeout(this.deferredRenderingTimer);
    if (!written) this.mapping.clear();
    this.render(() => {
      this.show(
        written ?? renderDoc(this.type, this.options()),
        { firstRender: false, forceRender: true },
        tr => tr.setMeta('yForceRender', true).setMeta(pluginKeys.ySync, { deferredRendering: false }),
      );
    });
  }

  _renderSnapshot(
    shown: Snapshot | null,
    prevSnapshot: Snapshot,
    { colors, colorMapping, permanentUserData }: VersionColors,
  ): void {
    const snapshot = shown ?? snapshotOf(this.doc);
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
        const children = (childrenOf(this.type, versions) as AbstractType<any>[]).filter(
          ({ _item }) => !_item?.deleted || isVisible(_item, snapshot) || isVisible(_item, prevSnapshot),
        );
        const doc = renderDoc(this.type, this.options({ versions, mapping: new Mapping() }), children);
        this.show(doc, { firstRender: false, forceRender: false }, () => {}, false);
      }, pluginKeys.ySync);
    });
  }

  _typeChanged = (events: YEvent<any>[], transaction: SharedTransaction): void => {
    iterateDeletedStructs(transaction, transaction.deleteSet, struct => {
      if (!(struct instanceof Item && struct.content instanceof ContentType)) return;
      this.mapping.delete(struct.content.type);
      this.mapping.leftOut.delete(struct.content.type);
    });
    const origin = transaction.origin as { comment?: boolean; deferredRender?: boolean } | null;
    if (origin?.comment || this.busy) return;
    const { snapshot, prevSnapshot } = this.pluginState ?? {};
    if (snapshot || prevSnapshot) {
      this.renderSnapshot(snapshot ?? null, prevSnapshot ?? undefined);
      return;
    }
    if (!events.length) return;
    this.render(() => this.showChange(transaction, !!origin?.deferredRender));
  };

  private showChange(transaction: SharedTransaction, isDeferred: boolean): void {
    const { mapping, type } = this;
    const previous = new Map<AbstractType<any>, Node | readonly Node[]>();
    for (const changed of [...transaction.changed.keys(), ...transaction.changedParentTypes.keys()]) {
      const known = mapping.get(changed);
      if (known) previous.set(changed, known);
      mapping.delete(changed);
    }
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
      this.restoreSelection(tr);
      if (this.beforeTransactionSelection && this._isLocalCursorInView()) tr.scrollIntoView();
    };
    this.show(doc, { firstRender: true, forceRender: false }, decorate, !children);
  }

  /** The first blocks of a long document; nothing when it is short enough to show whole. */
  private firstScreen(): unknown[] | undefined {
    const children = this.type.toArray();
    if (children.length <= shortDocument) return;
    let weight = 0;
    const end = children.findIndex(child => {
      const { nodeName, length } = child as { nodeName?: string; length: number };
      weight += lineTypes.includes(nodeName ?? '') ? 1 : Math.max(length, 1);
      return weight >= firstScreenWeight;
    });
    return end < 0 || end === children.length - 1 ? undefined : children.slice(0, end + 1);
  }

  private restoreSelection(tr: Transaction): void {
    const kept = this.beforeTransactionSelection;
    const { selection } = this.view.state;
    if (!kept) tr.setSelection(Selection.atStart(tr.doc));
    // A selected block moves with the document.
    if (!kept || !(selection instanceof TextSelection || selection instanceof CellSelection)) return;
    const anchor = toEditorPosition(this.doc, this.type, kept.anchor, this.mapping);
    const head = toEditorPosition(this.doc, this.type, kept.head, this.mapping);
    if (anchor === null || head === null) return;
    const size = tr.doc.content.size;
    const $anchor = tr.doc.resolve(Math.min(anchor, size));
    const $head = tr.doc.resolve(Math.min(head, size));
    const inRows = [$anchor, $head].every(({ parent }) => parent.type.name === 'tr');
    let restored: Selection | undefined;
    if (inRows && $anchor.nodeAfter && $head.nodeAfter) restored = new CellSelection($anchor, $head);
    else if (!inRows) restored = TextSelection.between($anchor, $head);
    if (restored && !restored.eq(tr.selection)) tr.setSelection(restored);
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

  /** Writes the editor's document into the shared one. */
  _editorChanged(doc: Node, forceSyncPNode = false, addToHistory = true): void {
    if (this.isBehind) return;
    this.mux('written', () => {
      const changed: Node[] | undefined = forceSyncPNode ? [] : undefined;
      try {
        this.doc.transact(
          () => {
            writeFragment(this.doc, this.type, doc, this.mapping, changed);
          },
          addToHistory ? pluginKeys.ySync : 'notToHistory',
        );
      } catch (error) {
        // The next change compares both documents anew, and writes what is missing.
        this.mapping.clear();
        log.error('The note was not written into the shared document:', errorText(error));
        return;
      }
      this.syncedDoc = doc;
      if (!changed) return;
      const { view } = this;
      view.someProp('onDocUpdateToYFragmentDone', handle =>
        handle(view, this.doc, this.type, doc, this.mapping, changed),
      );
    });
  }
}
