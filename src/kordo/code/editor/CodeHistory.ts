import { redoDepth, undoDepth } from '@codemirror/commands';
import type { Transaction } from '@codemirror/state';
import type { EditorView as CodeView, ViewUpdate } from '@codemirror/view';
import { closeHistory } from 'prosemirror-history';
import type { Transaction as NoteTransaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { codeText } from '../../base/blocks/codeBlocks';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { codeBlockKey } from '../codeBlockKey';
import {
  codeStep,
  type HistoryDirection,
  historyCommands,
  noteStep,
  noteStepsTo,
  staysInCode,
} from './historySteps';

/** Counts down, for input methods count up. */
let historyPart = -1;

/** Makes one history of a code editor's and the note's. */
export class CodeHistory {
  /** Both histories are taking the same step: neither text needs to hear of the other's change. */
  isInStep = false;
  /** The last edit was an undo that the note took for writing: its history can't lead on from here. */
  private isAstray = false;
  private isInNoteHistory = false;

  constructor(
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {}

  /** What changes now is in the note's history, and needn't be in the code's. */
  get isKeptByNote(): boolean {
    return this.isInNoteHistory || !!pluginKeys.yUndo.get(this.view.state);
  }

  /** The note steps back or on: the code's history must not undo that. */
  get isNoteStepping(): boolean {
    return !!codeBlockKey.getState(this.view.state)?.isHistoryStep;
  }

  /** What one key undoes here, one key undoes there: for the note, each such part is one composition. */
  record(update: ViewUpdate, tr: NoteTransaction): void {
    const isUndone = update.transactions.some(made => made.isUserEvent('undo') || made.isUserEvent('redo'));
    if (isUndone || undoDepth(update.state) !== undoDepth(update.startState)) {
      historyPart--;
      closeHistory(tr);
    }
    tr.setMeta('composition', historyPart);
    this.isAstray = isUndone;
  }

  /** The step of the code's own history that gives this text. */
  stepTo(editor: CodeView, text: string): Transaction | undefined {
    const { state } = editor;
    const steps = [
      undoDepth(state) && codeStep(editor, 'undo'),
      redoDepth(state) && codeStep(editor, 'redo'),
    ];
    return steps.find(step => step && step.newDoc.toString() === text) || undefined;
  }

  /**
   * The block's last edit is undone. When it also is the note's last, or a part of it, both histories step back
   * together, so that undo goes on outside where it ended here; when nothing is left here, the note's goes on.
   */
  step(editor: CodeView, direction: HistoryDirection): void {
    const { view } = this;
    const pos = this.getPos();
    if (editor.state.readOnly || pos === undefined) return;
    // A shared note has one history for all that this user wrote, in code or beside it.
    const shared = pluginKeys.yUndo.getState(view.state)?.undoManager;
    if (shared) {
      this.goOn(() => shared[direction]());
      return;
    }
    const own = codeStep(editor, direction);
    const note = noteStep(view.state, direction);
    const isCode = !!note?.docChanged && staysInCode(note, pos);
    const parts = own ? noteStepsTo(view.state, direction, pos, own.newDoc.toString()) : 0;
    // What was undone last outside comes back first: done again here alone, the code would end all redo there.
    const isNextOutside = direction === 'redo' && !!note?.docChanged && !isCode;
    if (parts) {
      this.isInStep = true;
      try {
        for (let part = 0; part < parts; part++) view.dispatch(noteStep(view.state, direction)!);
        historyCommands[direction](editor);
      } finally {
        this.isInStep = false;
      }
    } else if (own && !isNextOutside) editor.dispatch(own);
    else if (note && isCode && this.isAstray)
      this.goOn(() => this.passOver(codeText(view.state.doc.nodeAt(pos)!), direction));
    else if (note) this.goOn(() => view.dispatch(note));
  }

  /**
   * What was undone here alone stands in the note's history as written. It is stepped over, together with what
   * the writer did elsewhere before, so that the code reads as it does now.
   */
  private passOver(text: string, direction: HistoryDirection): void {
    const { view } = this;
    const { doc } = view.state;
    const isPassed = () => {
      const pos = this.getPos();
      const block = pos === undefined ? null : view.state.doc.nodeAt(pos);
      return !!block && codeText(block) === text && !view.state.doc.eq(doc);
    };
    let steps = 0;
    for (let note = noteStep(view.state, direction); note; note = noteStep(view.state, direction)) {
      view.dispatch(note);
      steps++;
      if (isPassed()) return;
    }
    // There is nothing else to undo.
    const back = direction === 'undo' ? 'redo' : 'undo';
    for (; steps > 0; steps--) view.dispatch(noteStep(view.state, back)!);
  }

  /** Steps through the note's own history, which may lead out of the block. */
  private goOn(step: () => void): void {
    this.isInNoteHistory = true;
    try {
      step();
    } finally {
      this.isInNoteHistory = false;
    }
    const { $from } = this.view.state.selection;
    if ($from.depth === 0 || $from.before() !== this.getPos()) this.view.focus();
  }
}
