import { isolateHistory } from '@codemirror/commands';
import { Annotation, Transaction } from '@codemirror/state';
import type { EditorView as CodeView, ViewUpdate } from '@codemirror/view';
import type { Node } from 'prosemirror-model';
import { type Transaction as NoteTransaction, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { codeText } from '../../base/blocks/codeBlocks';
import type { CodeHistory } from './CodeHistory';
import { textDiff } from './textDiff';

/** The note's selection must not follow this change of the code's. */
export const blurMark = Annotation.define<boolean>();

/** Keeps a code editor's text and selection the same as its block's. */
export class CodeSync {
  /** The note is taking over what was written here. */
  private isWriting = false;
  /** The note is showing a change of its own: it can't take another meanwhile. */
  private isFollowing = false;

  constructor(
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
    private readonly history: CodeHistory,
    private readonly onDispatch?: (editor: CodeView, tr: NoteTransaction) => void,
  ) {}

  /** The note hears of every change at once: its text, its selection, and what the view adds. */
  toNote(update: ViewUpdate): void {
    const { view } = this;
    const pos = this.getPos();
    if (pos === undefined || this.isFollowing || view.isDestroyed) return;
    const { tr, schema } = view.state;
    const start = pos + 1;
    if (update.docChanged && !this.history.isInStep) {
      update.changes.iterChanges((fromA, toA, fromB, _toB, inserted) => {
        const change = textDiff(update.startState.sliceDoc(fromA, toA), inserted.toString());
        if (!change) return;
        const from = start + fromB + change.from;
        tr.replaceWith(from, from + change.to - change.from, change.text ? schema.text(change.text) : []);
      });
      this.history.record(update, tr);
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

  /** The block has changed: by undo in the note, by a command, or by somebody else. */
  fromNote(editor: CodeView, node: Node, isRemote: boolean, applySettings: () => void): void {
    const wasFollowing = this.isFollowing;
    this.isFollowing = true;
    applySettings();
    if (!this.history.isInStep) this.followText(editor, node, isRemote || this.history.isKeptByNote);
    this.isFollowing = wasFollowing;
  }

  private followText(editor: CodeView, node: Node, isForeign: boolean): void {
    const { state } = editor;
    // At a key press no long text is compared, unless a plugin had more to say.
    if (this.isWriting && node.content.size === state.doc.length) return;
    const text = codeText(node);
    const change = textDiff(state.sliceDoc(), text);
    if (!change) return;
    const own = !isForeign && this.history.stepTo(editor, text);
    if (own) {
      editor.dispatch(own);
      return;
    }
    const { main } = state.selection;
    const changes = state.changes({ from: change.from, to: change.to, insert: change.text });
    editor.dispatch({
      changes,
      selection: main.empty ? { anchor: changes.mapPos(main.head, 1) } : undefined,
      annotations: [
        Transaction.addToHistory.of(!isForeign && !this.history.isUndoneByNote),
        // Undone together with what was typed just before, it would come back beside what the note brings back.
        isolateHistory.of('full'),
      ],
    });
  }
}
