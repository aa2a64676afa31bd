/*
 * Drives the pass phrase popover through its DOM, against an editor view that holds one paragraph,
 * "one two three". The helpers select and lock a word, fill in and send whichever form is open,
 * and read the outcome back from the note and the store. The work behind a form is asynchronous,
 * so the tests poll for its effects before they go on.
 */
import { NodeSelection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { setEditorInstance } from '../base/editor/editorInstance';
import { kordoL10n } from '../base/l10n/localizer';
import { dismissCryptPopover } from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { openNote, p } from '../base/testing/noteView';
import { standingNote } from '../base/testing/standingNote';
import { CryptPopover } from './CryptPopover';
import { encryptText } from './cipher/textCipher';
import { cryptCommand } from './cryptCommand';
import { cryptFeature } from './cryptFeature';

let view: EditorView;
let root: Root;
// The store, local storage and the editor instance are shared by the whole module, so each test
// sets up its own note and clears `pwHash` first.
beforeEach(() => {
  localStorage.removeItem('pwHash');
  editorConfig.init({ env: { client: 'web' }, rte: { locale: 'en' }, user: {} } as never);
  platform.init('web');
  kordoL10n.setLocale('en');
  standingNote();
  view = openNote([cryptFeature], [p('one two three')]);
  setEditorInstance({ view } as never);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<CryptPopover />);
});
// The popover is dismissed and unmounted before the instance and the view that it reads are taken
// away.
afterEach(() => {
  dispatchToStore(dismissCryptPopover());
  root.unmount();
  setEditorInstance(undefined);
  view.destroy();
});

/** The note with a "*" for each text that is locked. */
const shown = () => view.state.doc.textBetween(0, view.state.doc.content.size, ' ', '*');
const hints = () => {
  const found: unknown[] = [];
  view.state.doc.descendants(({ type, attrs }) => void (type.name === 'crypt' && found.push(attrs.hint)));
  return found;
};
/** Who is done writes on in the note. */
const isDone = () => !editorStore.getState().cryptPopover.show && view.hasFocus();
const fields = () => document.querySelectorAll<HTMLInputElement>('form input');

function select(text: string): void {
  // The paragraph's content starts at position 1, so "two" at index 4 is selected from 5 to 8. A
  // locked text counts as one "*" and takes one position, which keeps index and position in step.
  const from = 1 + view.state.doc.textBetween(1, view.state.doc.content.size - 1, ' ', '*').indexOf(text);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, from + text.length)));
}

function lock(text: string): void {
  select(text);
  const { state, dispatch } = view;
  cryptCommand.execCommand!({ name: 'crypt', value: undefined, state, dispatch: dispatch.bind(view), view });
}

async function submit(...texts: string[]): Promise<void> {
  // The number of fields tells the forms apart: three for a new pass phrase, one for a known one
  // or for unlocking.
  await expect.poll(() => fields().length).toBe(texts.length);
  // React puts its own `value` setter on the element to track changes. Writing through the
  // prototype's setter goes past it, so the input event counts as a change.
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!;
  for (const [i, text] of texts.entries()) {
    set!.call(fields()[i], text);
    fields()[i].dispatchEvent(new Event('input', { bubbles: true }));
  }
  // The button is disabled while the pass phrase is empty or the form is busy, so this waits until
  // React has taken in the values.
  await expect
    .poll(() => document.querySelector<HTMLButtonElement>('form [type="submit"]')?.disabled)
    .toBe(false);
  document.querySelector('form')!.requestSubmit();
}

const problem = () => document.querySelector('form [role="alert"]')?.textContent;
const press = async (name: RegExp) => {
  // The button is looked up again at each poll and once more for the click, since a render may
  // have replaced it.
  const find = () =>
    [...document.querySelectorAll('button')].find(({ textContent }) => name.test(textContent!));
  await expect.poll(find).toBeTruthy();
  find()!.click();
};

test('only a pass phrase that was given twice alike locks a text, and the same opens it again', async () => {
  // The paragraph changes its type while the form is open, and the lock must still find "two".
  lock('two');
  // Somebody makes its line a heading, and a paragraph again.
  for (const kind of ['h', 'p']) view.dispatch(view.state.tr.setNodeMarkup(0, view.state.schema.nodes[kind]));
  // Nothing, another case and a trailing space are all refused: the two entries must be exactly
  // alike.
  for (const again of ['', 'Pass', 'pass ']) {
    await submit('pass', again, 'my hint');
    await expect.poll(problem).toBeTruthy();
    expect(shown()).toBe('one two three');
  }
  await submit('pass', 'pass', 'my hint');
  await expect.poll(isDone).toBe(true);
  expect(shown()).toBe('one * three');

  // The next text gets the same one, with its hint; another is asked for again first.
  lock('three');
  // A pass phrase other than the remembered one locks nothing and leads to the question whether to
  // try again.
  await submit('other');
  await press(/try entering/i);
  expect(shown()).toBe('one * three');
  await submit('pass');
  await expect.poll(isDone).toBe(true);
  expect(shown()).toBe('one * *');
  expect(hints()).toEqual(['my hint', 'my hint']);

  // The rear block comes first: putting "three" back at 7 makes the note longer behind position 5,
  // which therefore still points at the other block.
  for (const pos of [7, 5]) {
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
    view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key: ' ' })));
    await press(/permanently/i);
    await submit('wrong');
    await expect.poll(problem).toBeTruthy();
    await submit('pass');
    await expect.poll(isDone).toBe(true);
  }
  expect(shown()).toBe('one two three');
});

test('a text that one selects while the page looks at the pass phrase for another stays readable', async () => {
  lock('two');
  // The first round goes through the form for a new pass phrase, the second through the one for a
  // known pass phrase, as the first has already left it remembered.
  for (const phrases of [['pass', 'pass', ''], ['pass']]) {
    await submit(...phrases);
    select('one');
    // No less work than the page has.
    for (let i = 0; i < 4; i++) await encryptText('pass', 'one');
    // Neither the word the form was opened for nor the one selected since has been locked.
    expect(shown()).toBe('one two three');
    lock('three');
  }
  await submit('pass');
  await expect.poll(isDone).toBe(true);
  expect(shown()).toBe('one two *');
});
