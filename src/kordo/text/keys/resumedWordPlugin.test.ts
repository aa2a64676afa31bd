/*
 * Checks that a word which an input method resumes, after the editor has ended its composition,
 * doesn't stand twice. Each test writes the beginning, starts a second composition without ending
 * the first, and writes the whole word again. Between the two, the document or the caret changes.
 */
import { EditorState, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { expect, test } from 'vitest';
import { followChange } from '../../base/document/keptRanges';
import { p, schema } from '../../base/testing/testEditor';
import { resumedWordPlugin } from './resumedWordPlugin';

/** An editor with a line, and an input method that writes behind its second letter. */
function open(text: string) {
  // Position 3 lies between "b" and "c", as 1 is before the first letter.
  const doc = schema.nodes.doc.create(null, p(text));
  const view: EditorView = new EditorView(document.body.appendChild(document.createElement('div')), {
    state: EditorState.create({
      doc,
      selection: TextSelection.create(doc, 3),
      plugins: [resumedWordPlugin()],
    }),
    // The view gets its new state first, so followChange meets the changed document.
    dispatchTransaction(tr) {
      view.updateState(view.state.apply(tr));
      followChange(view, tr);
    },
  });
  const compose = (type: string, data = '') =>
    view.dom.dispatchEvent(new CompositionEvent(`composition${type}`, { data, bubbles: true }));
  // Composition events alone change no text here, so letters are put in separately, at the caret.
  const write = (letters: string) => view.dispatch(view.state.tr.insertText(letters));
  return { view, compose, write };
}

// Changes are positions in "abnicd", where "ni" takes up 3 to 5. Without the plugin's work, the
// unchanged case would end as "abninihcd".
test.each<[string, [from: number, to: number, text: string] | undefined, string]>([
  ['nothing', undefined, 'abnihcd'],
  ['words above', [1, 1, 'X'], 'Xabnihcd'],
  ['words right before it', [3, 3, 'X'], 'abXnihcd'],
  ['words behind it', [7, 7, 'X'], 'abnihcdX'],
  ['a deletion above', [1, 3, ''], 'nihcd'],
  ['a deletion behind it', [5, 7, ''], 'abnih'],
  ['the deletion of it', [3, 5, ''], 'abnihcd'],
  // Whose letters these are can't be told any more: all stay.
  ['words in it', [4, 4, 'X'], 'abnXinihcd'],
  ['the deletion of a letter of it', [3, 4, ''], 'abinihcd'],
])('a word that goes on stands once, and takes nobody’s letters, after %s', async (_, change, expected) => {
  const { view, compose, write } = open('abcd');
  compose('start');
  compose('update', 'n');
  write('n');
  compose('update', 'ni');
  write('i');
  // The web view has let go of the word, the input method hasn't.
  compose('start');
  if (change) {
    const [from, to, text] = change;
    const { tr } = view.state;
    view.dispatch(text ? tr.insertText(text, from, to) : tr.delete(from, to));
  }
  compose('update', 'nih');
  write('nih');
  compose('end', 'nih');
  // Lets work that is already queued as a microtask run before the text is compared.
  await Promise.resolve();
  expect(view.state.doc.textContent).toBe(expected);
  view.destroy();
});

// Hangul shows that the old letters needn't begin the new ones: a syllable changes as a whole, or
// gives its last consonant to the next.
test.each([
  ['n', 'ni'],
  ['하', '한'],
  ['한', '하나'],
])('"%s" that goes on as "%s" where a command has led the caret stands once', async (begun, goesOn) => {
  const { view, compose, write } = open('abcd');
  compose('start');
  compose('update', begun);
  write(begun);
  // The caret moves to a new last line, so the beginning has to vanish from the first: "abncd"
  // becomes "abcd", with "ni" below.
  const { tr, doc } = view.state;
  tr.insert(doc.content.size, p());
  view.dispatch(tr.setSelection(TextSelection.atEnd(tr.doc)));
  compose('start');
  compose('update', goesOn);
  write(goesOn);
  compose('end', goesOn);
  await Promise.resolve();
  expect(view.state.doc.textContent).toBe(`abcd${goesOn}`);
  view.destroy();
});
