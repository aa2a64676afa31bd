import { StateEffect, Transaction } from '@codemirror/state';
import { EditorView, ViewPlugin } from '@codemirror/view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { leaveWord } from '../../../common/dom/inputMethod';
import { writeOnSoon } from '../../base/editor/writeOnSoon';

interface Internals {
  observer: { ignore(change: () => void): void };
  inputState: { composing: number };
}

/** What the framework keeps of the text that Android's keyboards write into, a copy of the code. */
interface Copy {
  editContext: EventTarget;
  /** The word that is being composed, by its start. */
  composing: { editorBase: number } | null;
}

const copyOf = (code: EditorView): Copy | null | undefined =>
  (code as unknown as { observer: { editContext?: Copy | null } }).observer.editContext;

const isKeyboards = (made: Transaction): boolean =>
  /^(input(\.type.*)?|delete.*|select)$/.test(made.annotation(Transaction.userEvent) ?? '');

/**
 * Android's keyboards tell that copy of the words that they compose, and not the page. Who keeps others' changes back
 * meanwhile hears of these words as of all others.
 */
export function passOnWords(code: EditorView): void {
  const copy = copyOf(code)?.editContext;
  if (!copy) return;
  let isTold = false;
  const tell = () => {
    const isComposing = code.compositionStarted;
    if (!isComposing && !isTold) return;
    isTold = isComposing;
    const type = isComposing ? 'compositionupdate' : 'compositionend';
    code.contentDOM.dispatchEvent(new CompositionEvent(type, { bubbles: true }));
  };
  const types = ['compositionstart', 'textupdate', 'compositionend'];
  const hearing = ViewPlugin.define(() => {
    for (const type of types) copy.addEventListener(type, tell);
    return {
      // As long as somebody listens, the web view keeps the copy, and with it the editor and its note.
      destroy() {
        for (const type of types) copy.removeEventListener(type, tell);
      },
    };
  });
  // Coloured anew, the word stands elsewhere in the page.
  code.dispatch({ effects: StateEffect.appendConfig.of([hearing, EditorView.updateListener.of(tell)]) });
}

/**
 * On Android the framework waits a frame to see what the web view makes of Enter, and forgets the key when text comes
 * meanwhile, as it does on a slow phone. With that copy the web view makes nothing of it, so there is nothing to await.
 */
export function enterAtOnce(code: EditorView, event: KeyboardEvent): void {
  if (event.keyCode === 13 && copyOf(code)) Object.assign(event, { synthetic: true });
}

/** The keyboard lets go of the word that it composes, which stays as it is. */
export function endWord(code: EditorView): void {
  const copy = copyOf(code);
  if (!copy?.composing) return;
  const field = code.contentDOM as { editContext?: unknown };
  field.editContext = null;
  field.editContext = copy.editContext;
}

/** Before the line of a word is drawn anew: Safari's engine would write the rest of it over other letters. */
function leaveLine(code: EditorView): void {
  const { observer, inputState } = code as unknown as Internals;
  observer.ignore(() => leaveWord(code.contentDOM));
  inputState.composing = -1;
  code.setState(code.state);
  writeOnSoon(code);
}

/**
 * The one door through which code changes. Android's web view leaves the place of a composed word as it was when
 * others change the code there or move the caret: the next letters would go there, over what stands there by now.
 */
export function update(made: readonly Transaction[], code: EditorView): void {
  const start = copyOf(code)?.composing?.editorBase;
  const { from, to } = code.state.selection.main;
  const changesLine = (one: Transaction) =>
    !isKeyboards(one) && one.changes.touchesRange(code.state.doc.lineAt(from).from, to);
  if (browserChecks.isWebKit && code.composing && made.some(changesLine)) leaveLine(code);
  code.update(made);
  if (start === undefined || made.every(isKeyboards)) return;
  const isLeft = made.some(({ docChanged, selection, changes }) =>
    docChanged ? changes.touchesRange(Math.min(start, from), to) : selection,
  );
  if (isLeft) endWord(code);
}
