import type { ResolvedPos } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { metaOf } from '../../../base/editor/frameworkInternals';

/** These say how a plugin's follow-up belongs to its transaction, not what the whole one is. */
const followUpOnly = ['appendedTransaction', 'addToHistory'];

/**
 * Lets several commands run one after another on a scratch state, and shows the outcome as one
 * transaction. Hand them `state` and `dispatch` as if they were the view's.
 */
export class VirtualView {
  state: EditorState;
  done = false;
  dispatched = false;
  readonly _tr: Transaction;

  constructor(
    readonly view: EditorView,
    /** Positions to keep track of: always those of the scratch state's document. */
    readonly $: Record<string, ResolvedPos> = {},
    readonly closeHistory = false,
  ) {
    this.state = view.state;
    this._tr = view.state.tr;
  }

  /** The combined transaction, undispatched; the object is finished with it. */
  get tr(): Transaction {
    this.update({ done: true });
    return this._tr;
  }

  readonly dispatch = (transaction: Transaction): void => {
    this.update({ dispatched: true });
    const { state, transactions } = this.state.applyTransaction(transaction);
    for (const applied of transactions) this.fold(applied, applied !== transaction);
    this.state = state;
  };

  commit<T>(result: T): T {
    this.update({ done: true });
    if (this.dispatched) {
      if (this.closeHistory) this._tr.setMeta('addToHistory', false);
      this.view.dispatch(asUndoStep(this._tr));
    }
    return result;
  }

  update(flags: { done?: boolean; dispatched?: boolean }): void {
    if (this.done) throw new Error('VirtualView: invalid use after done');
    Object.assign(this, flags);
  }

  /** Plugins may answer a transaction with one of their own, which then belongs in here too. */
  private fold(applied: Transaction, isFollowUp: boolean): void {
    const tr = this._tr;
    for (const [name, $pos] of Object.entries(this.$)) {
      this.$[name] = applied.doc.resolve(applied.mapping.map($pos.pos));
    }
    tr.doc = applied.doc;
    tr.time = applied.time;
    tr.steps.push(...applied.steps);
    tr.docs.push(...applied.docs);
    tr.mapping.appendMapping(applied.mapping);
    for (const [key, value] of Object.entries(metaOf(applied))) {
      if (!isFollowUp || !followUpOnly.includes(key)) tr.setMeta(key, value);
    }
    if (applied.selectionSet || !tr.selection.eq(applied.selection)) tr.setSelection(applied.selection);
    if (tr.storedMarks !== applied.storedMarks) tr.setStoredMarks(applied.storedMarks);
    if (applied.scrolledIntoView) tr.scrollIntoView();
  }
}
