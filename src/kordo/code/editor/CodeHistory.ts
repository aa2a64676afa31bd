import { redoDepth, undoDepth } from '@codemirror/commands';
import type { Transaction } from '@codemirror/state';
import type { EditorView as CodeView, ViewUpdate } from '@codemirror/view';
import { closeHistory, undoDepth as noteDepth } from 'prosemirror-history';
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
  /** When these steps are done both texts are the same: neither needs to hear of the other's changes. */
  isInStep = false;
  /** How deep in the note's history stands what was undone here alone, and the note took for writing. */
  private readonly astray = new Set<number>();

  constructor(
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {}

  /** What changes now is in the note's history, and needn't be in the code's. */
  get isKeptByNote(): boolean {
    return !!pluginKeys.yUndo.get(this.view.state);
  }

  /** Undone by the code's history alone, the change would leave the note with text that is missing or there twice. */
  get isUndoneByNote(): boolean {
    return !!codeBlockKey.getState(this.view.state)?.isNotes;
  }

  /** What one key undoes here, one key undoes there: for the note, each such part is one composition. */
  record(update: ViewUpdate, tr: NoteTransaction): void {
    const isUndone = update.transactions.some(made => made.isUserEvent('undo') || made.isUserEvent('redo'));
    if (isUndone || undoDepth(update.state) !== undoDepth(update.startState)) {
      historyPart--;
      closeHistory(tr);
    }
    tr.setMeta('composition', historyPart);
    const depth = noteDepth(this.view.state) + 1;
    if (isUndone) this.astray.add(depth);
    else this.astray.delete(depth);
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
    const isAstray = direction === 'undo' && this.astray.has(noteDepth(view.state));
    // The note's step is the code's last, which its own history has lost, or was undone later: done here alone, the
    // code's would end all redo there.
    const isNotes = !isAstray && !!note?.docChanged && (isCode || direction === 'redo');
    if (parts)
      this.inStep(() => {
        for (let part = 0; part < parts; part++) view.dispatch(noteStep(view.state, direction)!);
        historyCommands[direction](editor);
      });
    else if (own && !isNotes) editor.dispatch(own);
    else if (note && isAstray)
      this.goOn(() => this.inStep(() => this.passOver(codeText(view.state.doc.nodeAt(pos)!))));
    else if (note) this.goOn(() => view.dispatch(note));
  }

  /**
   * What was undone here alone stands in the note's history as written. It is stepped over, together with what
   * the writer did elsewhere before, so that the code reads as it does now.
   */
  private passOver(text: string): void {
    const { view } = this;
    const { doc } = view.state;
    const isPassed = () => {
      const pos = this.getPos();
      const block = pos === undefined ? null : view.state.doc.nodeAt(pos);
      return !!block && codeText(block) === text && !view.state.doc.eq(doc);
    };
    let steps = 0;
    for (let note = noteStep(view.state, 'undo'); note; note = noteStep(view.state, 'undo')) {
      view.dispatch(note);
      steps++;
      if (isPassed()) return;
    }
    // There is nothing else to undo.
    for (; steps > 0; steps--) view.dispatch(noteStep(view.state, 'redo')!);
  }

  private inStep(run: () => void): void {
    this.isInStep = true;
    try {
      run();
    } finally {
      this.isInStep = false;
    }
  }

  /** Steps through the note's own history, which may lead out of the block. */
  private goOn(step: () => void): void {
    step();
    const { $from } = this.view.state.selection;
    if ($from.depth === 0 || $from.before() !== this.getPos()) this.view.focus();
  }
}
