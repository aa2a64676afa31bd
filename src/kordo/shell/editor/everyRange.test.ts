/** Whatever is done to text that is selected over several lines, the same is left of it. */
import { undo } from 'prosemirror-history';
import { EditorState, TextSelection } from 'prosemirror-state';
import { beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { setDrag } from '../../base/editor/frameworkInternals';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { describeNote } from '../testing/describeNote';
import { testInOpenNote } from '../testing/startPage';

vi.setConfig({ testTimeout: 60_000 });
testInOpenNote();
beforeAll(() => page.viewport(800, 1600));

const task = (text: string, isDone: boolean) => `<li style="--vq-checked:${isDone};">${text}</li>`;
/**
 * Each kind makes two lines of its two texts, so any one can stand above any other.
 */
const kinds: Record<string, (a: string, b: string) => string> = {
  lines: (a, b) => `<div>${a}</div><div>${b}</div>`,
  headings: (a, b) => `<h2>${a}</h2><h2>${b}</h2>`,
  items: (a, b) => `<ul><li>${a}</li><li>${b}</li></ul>`,
  tasks: (a, b) => `<ul style="--vq-todo:true;">${task(a, true)}${task(b, false)}</ul>`,
  quote: (a, b) => `<div style="--vq-blockquote:true;"><p>${a}</p><p>${b}</p></div>`,
  callout: (a, b) => `<div style="--vq-callout:true;"><p>${a}</p><p>${b}</p></div>`,
};

/** The letters before which a selection begins and ends. */
const ranges: [from: string, to: string][] = [
  ['e', 'h'],
  ['b', 'k'],
  ['d', 'g'],
  ['a', 'j'],
  ['d', 'h'],
];

/**
 * Fetched anew at each call, since no editor is open yet when this line runs.
 */
const view = () => getEditorInstance()!.view;
const press = (type: string, init: object) =>
  view().dom.dispatchEvent(new KeyboardEvent(type, { ...init, bubbles: true, cancelable: true }));
const exec = (name: string, value: unknown) => getEditorInstance()!.execCommand(name, value);

/**
 * Deletions leave nothing behind, while the letter and the paste leave an "x" before the caret.
 * The letter comes as a `keypress`, because ProseMirror itself replaces a selection over several
 * blocks on that event; a `keydown` that a script sends types nothing.
 */
const ways: Record<string, () => void> = {
  Backspace: () => void press('keydown', { key: 'Backspace', keyCode: 8 }),
  Delete: () => void press('keydown', { key: 'Delete', keyCode: 46 }),
  cut: () => void exec('cut', {}),
  'a letter': () => void press('keypress', { key: 'x', charCode: 120 }),
  'a paste': () => void exec('paste', { type: 'text/plain', value: 'x' }),
};

function open(markup: string, ends: readonly string[]): void {
  const { state } = view();
  const doc = generateNoteDoc(`<vq-note>${markup}</vq-note>`, state.schema);
  const places = ends.map(letter => {
    let place = 0;
    doc.descendants(({ text }, pos) => {
      if (text?.includes(letter)) place = pos + text.indexOf(letter);
    });
    return place;
  });
  const selection = TextSelection.create(doc, places[0], places[1]);
  // The plugins stay but their state starts afresh, so one undo can only take back what is done
  // after this.
  view().updateState(EditorState.create({ doc, plugins: state.plugins, selection }));
  view().focus();
}

/**
 * Each kind above each kind, itself included: 36 pairs.
 */
const pairs = Object.keys(kinds).flatMap(above => Object.keys(kinds).map(below => [above, below]));

test.each(pairs)('from %s into %s', (above, below) => {
  const markup = `${kinds[above]('abc', 'def')}${kinds[below]('ghi', 'jkl')}<div>end</div>`;
  for (const ends of ranges) {
    const left = Object.entries(ways).map(([name, run]) => {
      open(markup, ends);
      const { doc } = view().state;
      run();
      view().state.doc.check();
      // Takes away the "x" that was typed or pasted, so that all five ways can be compared. From
      // "b" to "k", each has to leave "a" and "kl" with the caret between them.
      const text = describeNote(view().state).replace('x|', '|');
      undo(view().state, view().dispatch);
      return [name, text, view().state.doc.eq(doc)];
    });
    const [, text] = left[0];
    // Backspace, the first way, sets the measure: the others must leave the same text and caret.
    // The `true` stands for an undo that brings the whole document back in one step.
    expect(left, ends.join()).toEqual(Object.keys(ways).map(name => [name, text, true]));
  }
});

test('a line that is dragged to the start of another goes above it', () => {
  // The selection runs from before "a" to before "c", so it ends in the second item without taking
  // any of its text.
  open(`<div>top</div>${kinds.tasks('ab', 'c')}<div>end</div>`, ['a', 'c']);
  const dataTransfer = new DataTransfer();
  const fire = (type: string, pos: number) => {
    const { left, top, bottom } = view().coordsAtPos(pos);
    const [clientX, clientY] = [left + 1, (top + bottom) / 2];
    const init = { clientX, clientY, dataTransfer, bubbles: true, cancelable: true };
    document.elementFromPoint(clientX, clientY)!.dispatchEvent(new DragEvent(type, init));
  };
  fire('dragstart', view().state.selection.from + 1);
  // Position 1 is the start of "top", inside its paragraph.
  for (const type of ['dragenter', 'dragover', 'drop']) fire(type, 1);
  // No `dragend` is fired here, so the drag is ended by hand.
  setDrag(view(), null);
  const shape = view().state.doc.toString();
  // "ab" comes above as a check list of its own, "top" isn't torn, and "c" stays in its list.
  expect(shape).toBe('doc(todolist(li(p("ab"))), p("top"), todolist(li(p("c"))), p("end"))');
});
