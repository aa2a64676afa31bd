import { getState, type Transaction, UndoManager, type XmlFragment } from 'yjs';
import { hiddenElementsOf } from '../../binding/sharedTypes';
import { type Formatting, formattingOf } from '../formatting';
import type { Mover } from '../Mover';
import { linkRows } from './returnedCells';
import type { Knowledge, Step } from './Step';
import { takeBack } from './takeBack';

interface Options {
  /** The origin of this user's changes. */
  origin: unknown;
  captureTimeout: number;
  moverFor(transaction: Transaction): Mover;
  knowledge: Knowledge;
}

/** A step that grows while this user makes others. */
export interface LongStep {
  made?: Step;
}

/**
 * The history of one user of a shared note. The library's manager keeps the steps and restores what one has
 * deleted; what goes is decided here, since an element that this user made may hold the words of others.
 */
export class SharedUndoManager extends UndoManager {
  /** A step was taken back, and the note shows it. */
  onTakenBack?: (step: Step) => void;
  /** Whether taking back the last step has changed the note. */
  private hasChanged = false;
  private readonly moverFor: Options['moverFor'];
  private readonly knowledge: Knowledge;

  constructor(fragment: XmlFragment, { origin, captureTimeout, moverFor, knowledge }: Options) {
    let captured: Transaction;
    super([fragment, hiddenElementsOf(fragment.doc!)], {
      trackedOrigins: new Set([origin]),
      captureTimeout,
      deleteFilter: () => false,
      captureTransaction: transaction => {
        captured = transaction;
        return !this.isTakingBack || this.hasChanged;
      },
    });
    this.moverFor = moverFor;
    this.knowledge = knowledge;
    this.on('stack-item-added', ({ stackItem: { meta } }) => {
      const { store } = this.doc;
      meta.set('known', new Map([...store.clients.keys()].map(id => [id, getState(store, id)])));
      meta.set('formatting', formattingOf(captured));
    });
    this.on('stack-item-updated', ({ stackItem: { meta } }) => {
      const { before, after, beside }: Formatting = meta.get('formatting');
      const later = formattingOf(captured);
      for (const [id, formats] of later.before) before.set(id, { ...formats, ...before.get(id) });
      for (const [id, formats] of later.after) after.set(id, { ...after.get(id), ...formats });
      for (const [text, letters] of later.beside) beside.set(text, letters);
    });
  }

  get isTakingBack(): boolean {
    return this.undoing || this.redoing;
  }

  override undo(): Step | null {
    return this.takeBackLast('undoStack', 'undoing', () => super.undo());
  }

  override redo(): Step | null {
    return this.takeBackLast('redoStack', 'redoing', () => super.redo());
  }

  /** The step that was just made or, where a new one was to begin, that one. */
  longStep(): LongStep {
    return { made: this.lastChange ? this.undoStack.at(-1) : undefined };
  }

  /** Whether this user has undone it while it grew. */
  isUndone({ made }: LongStep): boolean {
    return !!made && !this.undoStack.includes(made);
  }

  /** What is written meanwhile belongs to that step. It ends neither the last one nor what can be redone. */
  writeWithin(step: LongStep, write: () => void): void {
    const { undoStack, redoStack, lastChange } = this;
    const { made } = step;
    this.undoStack = made ? [made] : [];
    this.redoStack = [];
    this.lastChange = made ? Number.POSITIVE_INFINITY : 0;
    try {
      write();
    } finally {
      step.made = this.undoStack[0];
      if (!made && step.made) undoStack.push(step.made);
      Object.assign(this, { undoStack, redoStack, lastChange });
    }
  }

  /** Passes over steps of which others have left nothing. */
  private takeBackLast(stack: 'undoStack' | 'redoStack', flag: 'undoing' | 'redoing', restore: () => void) {
    const steps = this[stack];
    for (let step = steps.pop(); step; step = steps.pop()) {
      const taken = step;
      this.hasChanged = false;
      try {
        this.doc.transact(transaction => {
          const mover = this.moverFor(transaction);
          linkRows(transaction, taken, mover.lines);
          this[stack] = [taken];
          restore();
          this[stack] = steps;
          this[flag] = true;
          this.hasChanged = takeBack(mover, taken, this.knowledge);
        }, this);
      } finally {
        this[stack] = steps;
        this[flag] = false;
      }
      if (!this.hasChanged) continue;
      this.onTakenBack?.(step);
      return step;
    }
    return null;
  }
}
