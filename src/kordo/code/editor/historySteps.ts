import { redo, undo } from '@codemirror/commands';
import type { Transaction } from '@codemirror/state';
import type { EditorView as CodeView } from '@codemirror/view';
import { history, redo as redoNote, undo as undoNote } from 'prosemirror-history';
import type { EditorState, Transaction as NoteTransaction } from 'prosemirror-state';
import { ReplaceStep } from 'prosemirror-transform';
import { codeText } from '../../base/blocks/codeBlocks';

export type HistoryDirection = 'undo' | 'redo';

export const historyCommands = { undo, redo };

/** What a history would do, without doing it. */
export function codeStep(editor: CodeView, direction: HistoryDirection): Transaction | undefined {
  let step: Transaction | undefined;
  historyCommands[direction]({
    state: editor.state,
    dispatch(tr) {
      step = tr;
    },
  });
  return step;
}

export function noteStep(state: EditorState, direction: HistoryDirection): NoteTransaction | undefined {
  let step: NoteTransaction | undefined;
  (direction === 'undo' ? undoNote : redoNote)(state, tr => {
    step = tr;
  });
  return step;
}

/** The step changes the text of the block at the position, and nothing else. */
export const staysInCode = ({ steps, docs }: NoteTransaction, pos: number): boolean =>
  steps.every((step, index) => {
    const block = docs[index].nodeAt(pos);
    if (!(step instanceof ReplaceStep) || !block) return false;
    return step.from > pos && step.to < pos + block.nodeSize && !isOpen(step);
  });

const isOpen = ({ slice }: ReplaceStep) => slice.openStart > 0 || slice.openEnd > 0;

/** The code of the block at the position, as the step leaves it. */
function codeAfter({ doc, mapping }: NoteTransaction, pos: number): string | undefined {
  const block = doc.nodeAt(mapping.map(pos));
  return block ? codeText(block) : undefined;
}

/**
 * How many of the note's next steps give the block this code; none may do so. A command, or the focus that went
 * and came, has ended a step there in the middle of what the code holds for one.
 */
export function noteStepsTo(
  state: EditorState,
  direction: HistoryDirection,
  pos: number,
  code: string,
): number {
  const { key } = history().spec;
  let at = state.reconfigure({ plugins: state.plugins.filter(({ spec }) => spec.key === key) });
  for (let steps = 1; ; steps++) {
    const note = noteStep(at, direction);
    if (!note?.docChanged) return 0;
    if (codeAfter(note, pos) === code) return steps;
    if (!staysInCode(note, pos)) return 0;
    at = at.apply(note);
  }
}
