/** Each kind of block becomes each other kind, and is inserted, by its menu. */
import { redo, undo, undoDepth } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { textKinds } from '../../base/blocks/textKinds';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { blockTypeOf } from '../../menus/convertMenu/blockTypeOf';
import { matchingGroups, runRow } from '../../menus/insertMenu/insertMenuRows';
import { describeNote } from '../testing/describeNote';
import { showDoc, testInOpenNote, vq } from '../testing/startPage';
import { runToolbarCommand } from '../toolbar/runToolbarItem';

testInOpenNote();

/**
 * Each word carries a format on only part of its letters, so a conversion that drops or moves a
 * format shows up letter by letter. Only the second word has a "w", and no other text in the notes
 * has one, which is how the caret is placed below.
 */
const words = ['on<b>e</b>', '<i>tw</i>o', 'thr<u>ee</u>'];
const items = words.map(word => `<li>${word}</li>`);
const lines = words.map(word => `<p>${word}</p>`).join('');
/**
 * Each markup holds at least the second word and is put between a heading and a last line, which
 * no conversion may touch.
 */
const kinds: Record<string, string> = {
  paragraph: `<div>${words[1]}</div>`,
  heading: `<h2>${words[1]}</h2>`,
  list: `<ul>${items.join('')}</ul>`,
  'numbered list': `<ol>${items.join('')}</ol>`,
  'to-do list': `<ul style="--vq-todo:true;">${items.join('')}</ul>`,
  'list in a list': `<ul>${items[0]}<ul>${items[1]}</ul>${items[2]}</ul>`,
  'item of several lines': `<ul>${items[0]}<li><div>a</div><div>${words[1]}</div></li>${items[2]}</ul>`,
  quote: `<div style="--vq-blockquote:true">${lines}</div>`,
  callout: `<div style="--vq-callout:true">${lines}</div>`,
  code: '<div style="--vq-codeblock:true;">one\ntwo\nthree</div>',
};

/** Each letter with its formats, and where it stands in the note. */
function lettersOf(doc: Node): { letter: string; pos: number }[] {
  // Line breaks are left out because a conversion may turn separate blocks into lines of one block
  // or the reverse, and that is no loss of text. Nodes without text add nothing.
  const letters: { letter: string; pos: number }[] = [];
  doc.descendants((node, pos) => {
    // The names of the marks follow the letter itself, so two lists are equal only if text and
    // formats agree, while startsWith still finds the bare letter.
    const marks = node.marks.map(({ type }) => type.name).join();
    for (const [i, letter] of [...(node.text ?? '')].entries())
      if (letter !== '\n') letters.push({ letter: `${letter}${marks}`, pos: pos + i });
  });
  return letters;
}

test.each(Object.entries(kinds))('%s: it becomes any other kind with all its text', (_, markup) => {
  const { view } = getEditorInstance()!;
  // Failures are gathered rather than thrown at once, so one run names every conversion that goes
  // wrong.
  const wrong: string[] = [];
  const note = `<vq-note><h1>first</h1>${markup}<div>last</div></vq-note>`;
  const doc = generateNoteDoc(note, view.state.schema);
  const before = lettersOf(doc);
  const text = (letters: typeof before) => letters.map(({ letter }) => letter).join(' ');
  // This is an index among the letters, not a position, because conversions shift positions but
  // keep the order of letters. For the paragraph, "first" takes 0 to 4, "t" 5 and "w" 6, so the
  // caret is 7: before the "o" of "two".
  const caret = before.findIndex(({ letter }) => letter.startsWith('w')) + 1;
  const places: number[] = [];
  doc.descendants((node, pos) => {
    // The size of the first block is the position of the second, the one under test. List items at
    // any depth are added, since an item can be converted by itself.
    if (pos === doc.firstChild!.nodeSize || node.type.name === 'li') places.push(pos);
  });
  for (const pos of places) {
    const type = blockTypeOf(doc.nodeAt(pos)!);
    // A conversion elsewhere in the note makes no promise about the caret here, so the caret is
    // compared only if the converted block holds it.
    const isInside = before[caret].pos > pos && before[caret].pos < pos + doc.nodeAt(pos)!.nodeSize;
    for (const { name: blockType } of textKinds.blockMenu()) {
      // The menu doesn't turn a block into what it is.
      if (blockType === (type === 'li' ? doc.resolve(pos).parent.type.name : type)) continue;
      const selection = TextSelection.create(doc, before[caret].pos);
      // The same note is shown anew for each pair, which keeps the collected positions valid and
      // lets no conversion build on the one before.
      showDoc(doc, selection);
      vq().execCommand('convertblock', { pos, blockType } as never);
      const { state } = view;
      // This throws if the new tree breaks the schema, even where the text looks right.
      state.doc.check();
      const after = lettersOf(state.doc);
      const [first, last] = [state.doc.firstChild, state.doc.lastChild];
      // Each entry is false or the name of a fault, and only the names are kept when they are
      // joined.
      const faults = [
        text(after) !== text(before) && 'text',
        // Code takes the caret to its end.
        isInside && blockType !== 'codeblock' && state.selection.head !== after[caret].pos && 'caret',
        !(first!.eq(doc.firstChild!) && last!.eq(doc.lastChild!)) && 'others',
      ];
      // A command may leave the note as it is, and then there is no step of its own to take back.
      // Otherwise one undo must restore the whole note, so a conversion has to be a single step in
      // the history. The state taken before the undo still holds the converted note, for comparing
      // after the redo and for the report.
      if (state.doc !== doc) {
        undo(view.state, view.dispatch);
        faults.push(!view.state.doc.eq(doc) && 'undone');
        redo(view.state, view.dispatch);
        faults.push(!view.state.doc.eq(state.doc) && 'redone');
      }
      const found = faults.filter(Boolean).join();
      if (found) wrong.push(`${blockType} at ${pos}, ${found}: ${describeNote(state)}`);
    }
  }
  expect(wrong).toEqual([]);
});

test.each([
  ['heading', 'h2', 'h'],
  ['insertunorderedlist', undefined, 'ul'],
  ['blockquote', 'blockquote', 'blockquote'],
])(
  'the toolbar’s %s works in each cell of a table, also in those of its head',
  (command, value, expected) => {
    const { view } = getEditorInstance()!;
    const note = '<vq-note><table><tr><th>head</th></tr><tr><td>cell</td></tr></table></vq-note>';
    const doc = generateNoteDoc(note, view.state.schema);
    // Only "h" of "head" and "c" of "cell" match, so the caret goes once to the start of each
    // cell.
    for (const { letter, pos } of lettersOf(doc).filter(({ letter }) => 'hc'.includes(letter))) {
      showDoc(doc, TextSelection.create(doc, pos));
      runToolbarCommand(command, value);
      const { $from } = view.state.selection;
      const cell = view.state.doc.firstChild!.child(letter === 'h' ? 0 : 1).firstChild!;
      // The letter is compared with itself only to name the cell when the test fails. The offset
      // of 0 means that the caret still stands before the first letter of the new block.
      expect([letter, cell.firstChild!.type.name, $from.parentOffset]).toEqual([letter, expected, 0]);
    }
  },
);

test('all that can be inserted leaves the text, and from the toolbar its line too', () => {
  const { view } = getEditorInstance()!;
  const wrong: string[] = [];
  const note = '<vq-note><h1>first</h1><div>one <b>two</b></div><div>last</div></vq-note>';
  const doc = generateNoteDoc(note, view.state.schema);
  const text = (of: Node) => lettersOf(of).map(({ letter }) => letter);
  // Counted from the start of the second block, 1 is before "one", 4 is right behind it and 8 is
  // the end of "one two".
  for (const offset of [1, 4, 8])
    for (const isFromToolbar of [false, true]) {
      const selection = TextSelection.create(doc, doc.child(0).nodeSize + offset);
      for (const row of matchingGroups('').flatMap(({ rows }) => rows)) {
        showDoc(doc, selection);
        runRow(row, isFromToolbar);
        const { state } = view;
        state.doc.check();
        // A block inserted from the toolbar has to go below the line, which must stay whole. In
        // the other cases the line may be split or added to, and only its text is compared.
        const isBelow = isFromToolbar && row.command && !row.isInline;
        const faults = [
          text(state.doc).join() !== text(doc).join() && 'text',
          isBelow && !state.doc.child(1).eq(doc.child(1)) && 'line',
          !(state.doc.firstChild!.eq(doc.firstChild!) && state.doc.lastChild!.eq(doc.lastChild!)) && 'others',
        ];
        // An insertion may take more than one step, so the history is emptied before the note is
        // compared with the first one.
        while (undoDepth(view.state)) undo(view.state, view.dispatch);
        faults.push(!view.state.doc.eq(doc) && 'undone');
        const found = faults.filter(Boolean).join();
        if (found) wrong.push(`${row.title} at ${offset} ${isFromToolbar}, ${found}: ${describeNote(state)}`);
      }
    }
  expect(wrong).toEqual([]);
});
