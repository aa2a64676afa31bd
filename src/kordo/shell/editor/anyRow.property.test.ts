/** Keys, commands and pastes in any order: each does to the text what it says, and all can be undone and done again. */
import fc from 'fast-check';
import { redo, redoDepth, undo, undoDepth } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { EditorState, Selection, TextSelection } from 'prosemirror-state';
import { test, vi } from 'vitest';
import { isLineHeightMark } from '../../base/document/lineHeightMarks';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { describeNote } from '../testing/describeNote';
import { values } from '../testing/everyPlace';
import { testInOpenNote, vq } from '../testing/startPage';

// One run can take dozens of real edits on a full page and the property makes a hundred runs, so
// the runner's usual few seconds would not do.
vi.setConfig({ testTimeout: 300_000 });
testInOpenNote();

/**
 * Each letter stands here just once, capitals counted apart from small ones, so a letter that is
 * lost, doubled or moved shows in the plain text. The steps write digits only, which can't be
 * taken for letters of the note.
 */
const note =
  '<vq-note><h2>ab cd</h2><div>ef <b>gh</b> ij</div><ul><li>kl mn</li><ul><li>op</li></ul><li>qr</li></ul><div><br/></div>' +
  '<div style="--vq-blockquote:true"><p>st</p><p>uv</p></div><div style="--vq-callout:true"><p>wx</p><p>yz</p></div>' +
  '<ol><li><div>AB</div><div>CD</div></li><li>EF</li></ol><ul style="--vq-todo:true;"><li>GH</li><li style="--vq-checked:true;">IJ</li></ul>' +
  '<div><vq-todo checked="false"/>KL</div><table><tr><td>MN</td><td>OP</td></tr></table><div>QR</div></vq-note>';

/**
 * Spaces, line breaks and signs are dropped, so a step may change these without failing; digits
 * stay, because they are what the steps write.
 */
const letters = (text: string) => text.replace(/[^a-z0-9]/gi, '');
/** Each letter with its own formats: the height of its line is the line's. */
function formatsOf(doc: Node, from = 0, to = doc.content.size): string[] {
  const found: string[] = [];
  // The walk hands over whole text nodes, even those that only partly lie in the range, so the
  // loop clips them. With "ab cd" at position 1 and a range of 0 to 4, it runs from 0 up to 3 and
  // finds a and b, the space being left out. Nodes without text end the loop at once.
  doc.nodesBetween(from, to, ({ text, marks }, pos) => {
    const own = marks.filter(mark => !isLineHeightMark(mark));
    // Only the names of the marks count: another size or colour under the same mark is no
    // difference here.
    const formats = own.map(({ type }) => type.name).join();
    for (let i = Math.max(from - pos, 0); text && i < Math.min(text.length, to - pos); i++)
      if (letters(text[i])) found.push(`${text[i]} ${formats}`);
  });
  return found;
}

/**
 * Gives back a function that looks up the editor when the step runs, as none need be open while
 * these tables are built. The event is cancelable so that a key handler can hold back the
 * browser's own action.
 */
const press =
  (key: string, keyCode: number, shiftKey = false) =>
  () =>
    void getEditorInstance()!.view.dom.dispatchEvent(
      new KeyboardEvent('keydown', { key, keyCode, shiftKey, bubbles: true, cancelable: true }),
    );
const run =
  (name: string, value = values[name]) =>
  () =>
    void vq().execCommand(name as never, value as never);

/** The text that comes in the place of what is selected. */
const writing: Record<string, [text: string, write: () => void]> = {
  letter: [
    '1',
    () => {
      // Goes the way of typed text in ProseMirror: the plugins are offered the letter first, and
      // it is inserted plainly only if none of them takes it. Dispatching at once would pass over
      // every input rule.
      const { view } = getEditorInstance()!;
      const { from, to } = view.state.selection;
      const usual = () => view.state.tr.insertText('1', from, to);
      if (!view.someProp('handleTextInput', take => take(view, from, to, '1', usual))) view.dispatch(usual());
    },
  ],
  Enter: ['', press('Enter', 13)],
  'Shift-Enter': ['', press('Enter', 13, true)],
  word: ['2', run('paste', { values: [{ type: 'text/html', value: '<i>2</i>' }] })],
  lines: ['34', run('paste', { values: [{ type: 'text/plain', value: '3\n4' }] })],
};
/**
 * All letters must outlast these steps; being a key of this table is what makes the test below
 * expect an unchanged text.
 */
const leaving = Object.fromEntries(
  `bold italic fontsize highlight removeformat heading justifycenter lineheight indent outdent insertorderedlist
   insertunorderedlist inserttodolist inserttodo controltodos blockquote callout`
    .split(/\s+/)
    .map(name => [name, run(name)]),
);
Object.assign(leaving, { Tab: press('Tab', 9), 'Shift-Tab': press('Tab', 9, true) });
/**
 * Matched anywhere in a step's name, so "font" covers fontsize and "quote" covers blockquote.
 * These steps may change the formats of letters outside the selection; a new step that may do so
 * has to match here too.
 */
const formatting = /bold|italic|font|highlight|format|heading|quote|callout/;
/** What was cut last. */
let taken = { letters: '', values: [] as object[] };
/**
 * The state is taken before the command runs and is immutable, so the text can still be read from
 * it after the cut. With nothing selected, the last cut stays as it was.
 */
const cut = () => {
  const { state } = getEditorInstance()!.view;
  const { from, to, empty } = state.selection;
  if (empty) return;
  const { html, plain } = JSON.parse(vq().execCommand('cut') as string);
  const values = [
    { type: 'text/html', value: html },
    { type: 'text/plain', value: plain },
  ];
  taken = { letters: letters(state.doc.textBetween(from, to)), values };
};
const deleting = { Backspace: press('Backspace', 8), Delete: press('Delete', 46), cut };

/**
 * A share of the document from 0 to 0.999. As it stays below 1, a position worked out from it lies
 * within any document, whatever the steps before have done to its length.
 */
const part = fc.nat(999).map(part => part / 1000);
type Step = [name: string, a: number, b: number];
/**
 * A name is drawn as often as it is listed, and the keys of the tables add one more each: "letter"
 * comes three times, "Enter" and "cut" twice.
 */
const step = fc.tuple(
  fc.constantFrom(
    ...[
      'move',
      'move',
      'caret',
      'caret',
      'caret',
      'range',
      'range',
      'undo',
      'redo',
      'letter',
      'letter',
      'Enter',
      'cut',
      'paste it',
    ],
    ...Object.keys({ ...writing, ...leaving, ...deleting }),
  ),
  part,
  part,
);
/** Nothing comes between a cut and its paste elsewhere. */
const singly = ([name, a, b]: Step): Step[] =>
  name === 'move'
    ? [
        ['range', a, b],
        ['cut', a, b],
        ['caret', (a + b + 0.5) % 1, b],
        ['paste it', a, b],
      ]
    : [[name, a, b]];

test('any row of steps leaves all text that it doesn’t delete, and is undone and done again to the letter', () =>
  fc.assert(
    fc.property(fc.array(step, { minLength: 1, maxLength: 20, size: 'max' }), steps => {
      // All runs share one view. A newly created state with the same plugins starts with an empty
      // history, so that undoing ends at this run's start and not in the run before.
      const { view } = getEditorInstance()!;
      const start = generateNoteDoc(note, view.state.schema);
      view.updateState(EditorState.create({ doc: start, plugins: view.state.plugins }));
      view.focus();
      // Looks for a place in text forwards and then backwards, since the position itself may fall
      // between blocks.
      const near = (at: number) => {
        const $pos = view.state.doc.resolve(Math.floor(at * view.state.doc.content.size));
        return (Selection.findFrom($pos, 1, true) ?? Selection.findFrom($pos, -1, true))!;
      };
      const textOf = (doc: Node, from = 0, to = doc.content.size) => letters(doc.textBetween(from, to));
      const done: string[] = [];
      const states = [start];
      // Without this a run could paste what an earlier run had cut, and a failure could not be
      // repeated from its steps alone.
      taken = { letters: '', values: [] };
      const fail = (what: string, before: string) => {
        throw new Error(`${what} after ${done.join(', ')}:\n${before}\n${describeNote(view.state)}`);
      };
      // A "move" is spread out into four steps here. With 0.2 and 0.4 it cuts what lies between
      // these shares, sets the caret at 1.1 % 1 = 0.1, and pastes there.
      for (const [name, a, b] of steps.flatMap(singly)) {
        done.push(name);
        const { doc, selection, tr } = view.state;
        const before = describeNote(view.state);
        if (name === 'caret') view.dispatch(tr.setSelection(near(a)));
        else if (name === 'range') {
          // The second share may lie before the first. Without a comparison the sort would go by
          // digits and put 10 before 9.
          const [from, to] = [near(a).from, near(b).from].sort((a, b) => a - b);
          view.dispatch(tr.setSelection(TextSelection.create(doc, from, to)));
        } else if (name === 'undo') undo(view.state, view.dispatch);
        else if (name === 'redo') redo(view.state, view.dispatch);
        else {
          const isPasted = name === 'paste it';
          // Cells go into cells.
          if (isPasted && (!taken.letters || JSON.stringify(taken.values).includes('<table'))) continue;
          const [added, act] = isPasted
            ? [taken.letters, run('paste', { values: taken.values })]
            : (writing[name] ?? ['', leaving[name] ?? deleting[name as 'Delete']]);
          act();
          const now = textOf(view.state.doc);
          // The text before the step, split at the selection: with b selected in "abcd" these are
          // "a", "b" and "cd".
          const [head, middle, tail] = [
            textOf(doc, 0, selection.from),
            textOf(doc, selection.from, selection.to),
            textOf(doc, selection.to),
          ];
          // Steps that leave text must keep all of it, though Tab may also take the place of the
          // selection. Writing, pasting or deleting a selection puts the added text, which may be
          // empty, where the middle was. Deleting at a caret may take one letter on either side,
          // or none when it only joins lines or removes a space: "abc" and "de" may become
          // "abcde", "abde" or "abce".
          const expected =
            name in leaving
              ? [head + middle + tail, ...(name === 'Tab' ? [head + tail] : [])]
              : name in writing || isPasted || middle
                ? [head + added + tail]
                : [head + tail, head.slice(0, -1) + tail, head + tail.slice(1)];
          // Only text selections are judged, since the ends of another kind, such as one of table
          // cells, need not mark out exactly what is selected.
          if (selection instanceof TextSelection && !expected.includes(now)) fail('text', before);
          if (selection instanceof TextSelection && !formatting.test(name) && !(name in deleting)) {
            const [above, below] = [formatsOf(doc, 0, selection.from), formatsOf(doc, selection.to)];
            const formats = formatsOf(view.state.doc);
            // Compares from both ends and leaves out what lies between, be it new or selected.
            // With 5 letters above, 3 below and 9 now, it takes the first 5 and those from index
            // 6. Counting from the length matters when nothing is below: slice(-0) would give the
            // whole list.
            const kept = [...formats.slice(0, above.length), ...formats.slice(formats.length - below.length)];
            if (`${kept}` !== `${[...above, ...below]}`) fail('formats', before);
          }
        }
        view.state.doc.check();
        // Kept for the way back: the history may join several steps into one, so an undo has to
        // land on one of these documents but not on each of them.
        states.push(view.state.doc);
      }
      const end = view.state.doc;
      // The saved markup must read back to the same letters and formats, and writing it a second
      // time must give the same string, so that saving again changes nothing.
      const saved = getVQML(end, end.type.schema);
      const read = generateNoteDoc(saved, end.type.schema);
      const isSame = `${formatsOf(read)}` === `${formatsOf(end)}` && getVQML(read, end.type.schema) === saved;
      if (!isSame) fail('saved', describeNote(EditorState.create({ doc: read })));
      // The steps may have ended in an undo. Going forward to the newest state first makes the way
      // back pass over all that the history holds.
      while (redoDepth(view.state)) redo(view.state, view.dispatch);
      const last = view.state.doc;
      while (undoDepth(view.state)) {
        undo(view.state, view.dispatch);
        if (!states.some(doc => doc.eq(view.state.doc))) fail('undone to what never was', '');
      }
      if (!view.state.doc.eq(start)) fail('undone', describeNote(EditorState.create({ doc: start })));
      while (redoDepth(view.state)) redo(view.state, view.dispatch);
      if (!view.state.doc.eq(last)) fail('done again', describeNote(EditorState.create({ doc: last })));
      // A new change after an undo has to empty the list of what can be done again.
      undo(view.state, view.dispatch);
      writing.letter[1]();
      if (redoDepth(view.state)) fail('can be done again after something new', '');
    }),
    { numRuns: 100 },
  ));
