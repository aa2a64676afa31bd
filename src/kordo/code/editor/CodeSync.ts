import { Annotation, type Transaction } from '@codemirror/state';
import type { EditorView as CodeView, ViewUpdate } from '@codemirror/view';
import { closeHistory } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { type Transaction as NoteTransaction, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { type CodeChange, changeCodeAtOnce, codeText, mostSteps } from '../../base/blocks/codeBlocks';
import { asPaste } from '../../base/editor/sharedMetas';
import { textDiff } from '../textDiff';

/** The note's selection must not follow this change of the code's. */
export const blurMark = Annotation.define<boolean>();

/** Counts down, for the note's own count up. The history takes -1 for none. */
let composition = -1;

const isTyped = (made: Transaction) => made.isUserEvent('input.type') || made.isUserEvent('delete');

/**
 * Makes one step to undo, as in text, of what is typed in one go and of each word that an input method composes. Others
 * may have locked meanwhile what was cut and is pasted here.
 */
function markStep(tr: NoteTransaction, made: readonly Transaction[]): void {
  if (made.some(({ docChanged }) => docChanged) && !made.every(isTyped)) closeHistory(tr);
  if (made.some(part => part.isUserEvent('input.paste'))) asPaste(tr);
  if (made.some(part => part.isUserEvent('input.type.compose.start'))) composition--;
  if (made.some(part => part.isUserEvent('input.type.compose'))) tr.setMeta('composition', composition);
}

/** Keeps a code editor's text and selection the same as its block's. */
export class CodeSync {
  /** The note is taking over what was written here. */
  private isWriting = false;
  /** The note is showing a change of its own: it can't take another meanwhile. */
  private isFollowing = false;

  constructor(
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
    private readonly onDispatch?: (editor: CodeView, tr: NoteTransaction) => void,
  ) {}

  /** The note hears of every change at once: its text, its selection, and what the view adds. */
  toNote(update: ViewUpdate): void {
    const { view } = this;
    const pos = this.getPos();
    if (pos === undefined || this.isFollowing || view.isDestroyed) return;
    const { tr, schema } = view.state;
    const start = pos + 1;
    if (update.docChanged) {
      const changes: CodeChange[] = [];
      update.changes.iterChanges((from, to, _from, _to, inserted) => {
        changes.push({ from, to, text: inserted.toString() });
      });
      if (changes.length > mostSteps) changeCodeAtOnce(closeHistory(tr), pos, changes);
      else
        update.changes.iterChanges((fromA, toA, fromB, _toB, inserted) => {
          const change = textDiff(update.startState.sliceDoc(fromA, toA), inserted.toString());
          if (!change) return;
          const from = start + fromB + change.from;
          tr.replaceWith(from, from + change.to - change.from, change.text ? schema.text(change.text) : []);
        });
      markStep(tr, update.transactions);
    }
    if (update.view.hasFocus && !update.transactions.some(made => made.annotation(blurMark))) {
      const { from, to } = update.state.selection.main;
      const selection = TextSelection.create(tr.doc, start + from, start + to);
      if (!selection.eq(tr.selection)) tr.setSelection(selection);
      if (update.selectionSet || update.focusChanged) this.onDispatch?.(update.view, tr);
    }
    if (!tr.docChanged && !tr.selectionSet) return;
    this.isWriting = tr.docChanged;
    view.dispatch(tr);
    this.isWriting = false;
  }

  /** The block has changed: by undo, by a command, or by somebody else. */
  fromNote(editor: CodeView, node: Node, applySettings: () => void): void {
    const wasFollowing = this.isFollowing;
    this.isFollowing = true;
    applySettings();
    this.followText(editor, node);
    this.isFollowing = wasFollowing;
  }

  private followText(editor: CodeView, node: Node): void {
    const { state } = editor;
    // At a key press no long text is compared, unless a plugin had more to say.
    if (this.isWriting && node.content.size === state.doc.length) return;
    const change = textDiff(state.sliceDoc(), codeText(node));
    if (!change) return;
    const { main } = state.selection;
    const changes = state.changes({ from: change.from, to: change.to, insert: change.text });
    // What changed above and below the caret is one change here: only the note knows where the caret is in it.
    const { $from, $to } = this.view.state.selection;
    const [from, to] = [$from.parentOffset, $to.parentOffset];
    const isHere = editor.hasFocus && $from.parent === node && $to.parent === node;
    const written = main.anchor > main.head ? { anchor: to, head: from } : { anchor: from, head: to };
    const kept = main.empty ? { anchor: changes.mapPos(main.head, 1) } : undefined;
    editor.dispatch({ changes, selection: isHere ? written : kept });
  }
}
