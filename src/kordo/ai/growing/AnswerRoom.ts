import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { type KeptRange, keepRange } from '../../base/document/keptRanges';
import { stepsToUndo } from '../../base/editor/frameworkInternals';
import { pluginKeys } from '../../base/editor/pluginKeys';

/** The place in the note that an answer was asked for, and the step that made room there. Undone, that takes the answer along. */
export class AnswerRoom {
  /** The note as it was when the answer was asked for. */
  note?: Node;
  /** The same where the line stood empty already: there is no other step to undo. */
  unchanged?: Node;
  private caret?: KeptRange;
  /** The step, in a shared note. */
  private sharedStep?: object;
  /** The step, in any other note, and those of all answers by their requests. */
  private step?: object;
  private readonly steps = new Map<string, object>();
  private isStepUndone = false;

  constructor(private readonly view: EditorView) {}

  /** The first words may take seconds: they go where they were asked for, wherever one writes by then. */
  remember(): void {
    this.forgetCaret();
    const { state } = this.view;
    this.caret = keepRange(this.view, state.selection.to);
    this.note = state.doc;
    this.sharedStep = pluginKeys.yUndo.getState(state)?.undoManager.longStep();
    [this.step] = stepsToUndo(state);
    this.isStepUndone = false;
  }

  private forgetCaret(): void {
    this.caret?.drop();
    this.caret = undefined;
  }

  /** Nobody has gone to write elsewhere since. */
  get hasCaret(): boolean {
    const { caret, view } = this;
    return !caret || (!caret.isGone && view.state.selection.to === caret.from);
  }

  /** The writer has undone the step, or deleted the line that the answer was to begin in. */
  isLost(hasBegun: boolean): boolean {
    if (this.isStepUndone) return true;
    if (!hasBegun) return !!this.caret?.isGone;
    const { sharedStep, view } = this;
    // Undo in a shared note may leave the line, emptied.
    return !!sharedStep && !!pluginKeys.yUndo.getState(view.state)?.undoManager.isUndone(sharedStep);
  }

  /** What the assistant types and takes back is no step to undo: it goes with the one that made room for it. */
  asPartOfStep(tr: Transaction): Transaction {
    return tr.setMeta('addToHistory', false).setMeta(pluginKeys.yUndo, { step: this.sharedStep });
  }

  /** The answer begins. It takes the place of an empty line, and never cuts one that has text. */
  take(): { from: number; to: number; isOwnStep: boolean } {
    const { caret, note, sharedStep } = this;
    const { doc, selection } = this.view.state;
    const $to = caret && !caret.isGone ? doc.resolve(caret.from) : selection.$to;
    let [from, to] = [$to.pos, $to.pos];
    if ($to.depth > 0) {
      const isEmptyLine = $to.depth === 1 && $to.parent.isTextblock && !$to.parent.content.size;
      to = $to.after(1);
      from = isEmptyLine && !caret?.isGone ? $to.before(1) : to;
    }
    this.forgetCaret();
    // Somebody has written in the line that was made for it, or deleted that: no other step would take it away.
    const isOwnStep = !sharedStep && !(from < to && note?.children.includes(doc.nodeAt(from)!));
    return { from, to, isOwnStep };
  }

  /** The answer has begun. */
  noteStep(requestId: string, isOwnStep: boolean): void {
    if (isOwnStep) [this.step] = stepsToUndo(this.view.state);
    if (this.step) this.steps.set(requestId, this.step);
  }

  /** Once the step is undone that made room for an answer, all that is left of it goes, too. */
  takeRest(
    changes: readonly Transaction[],
    before: EditorState,
    after: EditorState,
    refused: string | undefined,
  ): Transaction | null {
    const undone = new Set(stepsToUndo(before));
    for (const step of stepsToUndo(after)) undone.delete(step);
    if (this.step && undone.has(this.step)) this.isStepUndone = true;
    // Redo can't bring back what goes at an undo that changes nothing else: that is left, unless it's of a refused answer,
    // which nobody wants back.
    const canReturn = changes.some(({ docChanged }) => docChanged);
    const { tr, doc } = after;
    doc.forEach(({ attrs, nodeSize }, pos) => {
      const step = this.steps.get(attrs.aiRequestId);
      const start = tr.mapping.map(pos);
      const canGo = canReturn || attrs.aiRequestId === refused;
      if (step && undone.has(step) && canGo) tr.delete(start, start + nodeSize);
    });
    return tr.docChanged ? tr : null;
  }
}
