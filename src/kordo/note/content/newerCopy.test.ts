/*
 * Lays copies of a note over one that is shown and checks what then stands in it, what is selected
 * and where the caret is. The first tests go through the open editor: `hand` puts in a whole note,
 * a further call lays another over it, and `save` reads the result back. The later ones call
 * showNewerCopy on bare states, with the composed line's earlier forms taken from
 * writtenLinePlugin or given by hand. The open note is shared between tests, so whichever uses it
 * hands in its own content first.
 */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { AllSelection, EditorState, TextSelection } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { storedNote } from '../../../common/testing/storedNotes';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { block, p } from '../../base/testing/noteView';
import { testInOpenNote, vq } from '../../shell/testing/startPage';
import { showNewerCopy } from './newerCopy';
import { earlierForms, writtenLinePlugin } from './writtenLinePlugin';

vi.setConfig({ testTimeout: 120_000 });
testInOpenNote();

const hand = (...parts: string[]) =>
  vq().execCommand('content', { content: `<vq-note>${parts.join('')}</vq-note>` });
/** Without the ids that headings and code get at each reading. */
const save = () =>
  JSON.parse(vq().queryCommandValue('content') as string).value.replace(
    /(?:other-props|--vq-blockId):[^;]*;/g,
    '',
  );

test('a newer copy shows as if the note were opened with it, and the caret stays in its line', () => {
  const change = fc.record({ part: storedNote, stays: fc.boolean(), added: fc.option(storedNote) });
  const changes = fc.array(change, { minLength: 1, maxLength: 4 });
  fc.assert(
    fc.property(changes, fc.nat(3), fc.nat(4), (changes, chosen, letter) => {
      // Each part ends in a line such as `line0`, to give the caret a known place. `letter` goes
      // from 0 to 4 and such a line has five letters, so the caret stays within its text.
      const parts = changes.map(({ part }, i) => `${part}<div>line${i}</div>`);
      // `chosen` isn't cut down to the number of changes here, unlike for the caret's line below.
      // With two changes and a `chosen` of 3, no part is bound to stay, and the caret goes into
      // `line1`, which the copy may lack.
      const copy = changes.map(
        ({ stays, added }, i) => (added ?? '') + (stays || i === chosen ? parts[i] : ''),
      );
      // The copy is laid over a bare dash first, to learn how it is saved without the parts. Laid
      // over the parts afterwards, it has to be saved just the same.
      hand('<div>-</div>');
      hand(...copy);
      const expected = save();
      hand('<div>-</div>');
      hand(...parts);

      const { view } = getEditorInstance()!;
      const placeOf = (line: string) => {
        let place = -1;
        view.state.doc.descendants((node, pos) => {
          if (node.isTextblock && node.textContent === line) place = pos + 1;
        });
        return place;
      };
      const line = `line${chosen % changes.length}`;
      const caret = TextSelection.create(view.state.doc, placeOf(line) + letter);
      view.dispatch(view.state.tr.setSelection(caret));
      hand(...copy);
      expect(save()).toBe(expected);
      // The step hands over the merged note unchecked, so content that the schema forbids would
      // only show here.
      view.state.doc.check();
      if (copy.join('').includes(line)) expect(view.state.selection.from).toBe(placeOf(line) + letter);
    }),
    { numRuns: 25 },
  );
});

test('what is selected stays so only if nothing has changed in it', () => {
  const { view } = getEditorInstance()!;
  const lines = ['<div>one</div>', '<div>two words</div>', '<div>three</div>'];
  const selectedText = () => {
    const { from, to } = view.state.selection;
    return view.state.doc.textBetween(from, to, '|');
  };
  // With a `to` of 0 the whole note is selected. Otherwise places count from the note's start:
  // `one` fills 1 to 4 and `two words` 6 to 15, so 2 to 8 selects `ne|tw`.
  const after = (from: number, to: number, ...copy: string[]) => {
    hand(...lines);
    const { doc, tr } = view.state;
    view.dispatch(tr.setSelection(to ? TextSelection.create(doc, from, to) : new AllSelection(doc)));
    hand(...copy);
    return selectedText();
  };
  const [one, two, three] = lines;
  expect(after(0, 0, ...lines)).toBe('one|two words|three');
  expect(after(0, 0, one, '<div>new</div>', two, three)).toBe('');
  // Here the new line falls between both ends, so the selection shrinks to a caret. In the next
  // case it comes above them and merely moves them along.
  expect(after(2, 8, one, '<div>new</div>', two, three)).toBe('');
  expect(after(2, 8, '<div>new</div>', one, two, three)).toBe('ne|tw');
  expect(after(6, 9, one, '<div>two more words</div>', three)).toBe('two');
});

test('the cell in which one writes stays in the page, with the word that Safari composes there, when others add to it', () => {
  const { view } = getEditorInstance()!;
  const showTable = (text: string) => {
    hand(`<table><tr><td><div>${text}</div></td></tr></table>`);
    return view.dom.querySelector('td')!;
  };
  const cell = showTable('words');
  // The very same element must still be there, not one that looks like it.
  expect(showTable('new words')).toBe(cell);
  expect(cell.textContent).toBe('new words');
});

test('what another has set on a block comes with the newer copy', () => {
  // Both pictures have one hash, as blocks whose hashes differ don't count as alike. Only the size
  // tells them apart, and that has to come from the copy.
  const picture = (size: number) =>
    `<div>a</div><vq-media hash="${'a'.repeat(32)}" type="image/png" width="${size}" height="${size}"/>`;
  hand(picture(40));
  hand(picture(80));
  expect(save()).toMatch(/height="80px" width="80px"/);
});

test('who writes below a block in a line that the copy lacks has not selected that block, and goes on in bold', () => {
  const { view } = getEditorInstance()!;
  hand('<hr/>', '<div>new</div>', '<div>last</div>');
  const { tr, doc, schema } = view.state;
  // The mark is added after the selection is set, since setting a selection clears the stored
  // marks.
  view.dispatch(tr.setSelection(TextSelection.create(doc, 5)).addStoredMark(schema.marks.bold.create()));
  hand('<hr/>', '<div>last</div>');
  const { selection, storedMarks } = view.state;
  // A selection of the block itself wouldn't be empty, so this tells it from a caret.
  expect(selection.empty).toBe(true);
  expect(storedMarks?.map(({ type }) => type.name)).toEqual(['bold']);
});

const kanji = 'か,かん,かんじ,漢字';

// The bar is the caret, and the forms replace one another there; the last is what is shown. In the
// second row the line went from `left hel right` back to `left he right`. The copy parts from the
// former only by ` and`, so that alone is taken as the work of others, and the result is `left he|
// right and`. Without a copy text, the copy lacks the line.
test.each([
  ['left | right', 'h,he,hel', 'left he right', 'left hel| right'],
  ['left | right', 'h,he,hel,he', 'left hel right and', 'left he| right and'],
  ['left |', 'h,he,hel,he,hey', 'left hel and more', 'left hey| and more'],
  ['left |', 'h,he', 'left and more', 'left he|and more'],
  ['left|', ' h, he, hel', 'left and more', 'left hel| and more'],
  ['|', kanji, 'かん', '漢字|'],
  ['left | right', kanji, 'more left かんじ right', 'more left 漢字| right'],
  ['left |', kanji, 'left かんじ, and more', 'left 漢字|, and more'],
  ['|', kanji, 'かんじ!', '漢字|!'],
  ['|', 'ㅎ,하,한', '하', '한|'],
  ['|', 'n,ni,ni ,ni h', 'ni\u00a0', 'ni h|'],
  ['|', 'h,he', undefined, 'he|'],
  ['|', 'h,he', 'another', 'he|'],
  ['|one two', 'n,no,not', 'one tw', 'not|one tw'],
])('where %s is composed as %s, an older copy with %s leaves %s', (line, forms, copy, expected) => {
  const { schema } = p().type;
  const noteOf = (line?: string) =>
    schema.nodes.doc.create(
      null,
      ['one', line, 'three'].flatMap(text => (text === undefined ? [] : p(text))),
    );
  // `one` takes up places 0 to 5, so the line's text starts at 6; for `left |` the caret comes to
  // 11.
  const start = 6 + line.indexOf('|');
  let state = EditorState.create({ doc: noteOf(line.replace('|', '')), plugins: [writtenLinePlugin()] });
  state = state.apply(state.tr.setSelection(TextSelection.create(state.doc, start)));
  // Replacing from `start` up to the caret swaps the former form for the next, as an input method
  // does. Blanks after a comma belong to the form.
  for (const form of forms.split(','))
    state = state.apply(state.tr.insertText(form, start, state.selection.to));
  const { tr } = state;
  expect(showNewerCopy(tr, noteOf(copy), earlierForms(state))).toBe(true);
  const { parent, parentOffset } = tr.selection.$head;
  const textContent = parent.textContent.replaceAll('\u00a0', ' ');
  expect(`${textContent.slice(0, parentOffset)}|${textContent.slice(parentOffset)}`).toBe(expected);
  // A line too unlike the composed one isn't merged with it: both stay, the composed one first, as
  // in `onehe` `another` `three`.
  const others = copy === 'another' ? copy : '';
  expect(tr.doc.textContent.replaceAll('\u00a0', ' ')).toBe(`one${expected.replace('|', '')}${others}three`);
});

test('a word that is composed doesn’t come along into quite another note', () => {
  const { schema } = p().type;
  const { tr } = EditorState.create({ doc: schema.nodes.doc.create(null, [p('one'), p('secret')]) });
  // Place 11 lies in `secret`. Passing it as an earlier form makes that line count as composed,
  // yet it is dropped, because no filled block of the old note is found again in the copy.
  const $head = tr.doc.resolve(11);
  tr.setSelection(new TextSelection($head));
  expect(showNewerCopy(tr, schema.nodes.doc.create(null, p('two')), [$head])).toBe(false);
  expect(tr.doc.textContent).toBe('two');
});

const row = (...cells: string[]) => block('tr', ...cells.map(text => block('td', p(text))));
const head = (...cells: string[]) => block('tr', ...cells.map(text => block('th', p(text))));
const table = (...rows: string[][]) => block('table', ...rows.map(cells => row(...cells)));

test.each([
  ['line below what has no text', [block('hr'), p('word')], [block('hr')], 'word'],
  ['table’s new row', [table(['a', 'b'], ['word', ''])], [table(['a', 'b'])], 'abword'],
  ['new table', [p('a'), table(['word', ''])], [p('a')], 'aword'],
  ['cell where another writes', [table(['word', 'stays'])], [table(['new', 'stays'])], 'wordnewstays'],
  [
    'head cell',
    [block('table', head('word', 'stays'))],
    [block('table', head('new', 'stays'))],
    'wordnewstays',
  ],
])('a word that is composed stays, though the copy lacks it: in a %s', (_, shown, copy, expected) => {
  const { tr } = EditorState.create({ doc: block('doc', ...shown) });
  tr.doc.descendants((node, pos) => {
    if (node.text === 'word') tr.setSelection(TextSelection.create(tr.doc, pos + node.nodeSize));
  });
  expect(showNewerCopy(tr, block('doc', ...copy), [tr.selection.$head])).toBe(true);
  expect(tr.doc.textContent).toBe(expected);
  expect(tr.selection.$head.parent.textContent).toBe('word');
  tr.doc.descendants(({ type, childCount }) => {
    // The word gets a line of its own within the cell, above `new`; a cell added beside it would
    // make three.
    if (type.name === 'tr') expect(childCount).toBe(2);
  });
});

const list = (kind: string, ...items: string[]) => block(kind, ...items.map(text => block('li', p(text))));

test.each<[string, Node, (text: string) => Node[]]>([
  ['plain', list('ul', 'words'), text => [p(text)]],
  ['plain below the list', list('ul', 'a', 'words'), text => [list('ul', 'a'), p(text)]],
  ['a list item', p('words'), text => [list('ul', text), p('new')]],
  ['in another kind of list', list('ul', 'a', 'words'), text => [list('ol', 'a', text)]],
])('a line that is %s in the copy stands once, with the caret', (_, shown, copyOf) => {
  let state = EditorState.create({ doc: block('doc', p('one'), shown), plugins: [writtenLinePlugin()] });
  state = state.apply(state.tr.setSelection(TextSelection.atEnd(state.doc)));
  const written = state.apply(state.tr.insertText('!'));
  // In turn: nothing is being composed, the copy lacks the `!`, and the copy has it already. In
  // the second case the copy's line is found by its earlier form `words`, and the `!` is put in
  // after it.
  for (const [{ tr }, earlier, text, line] of [
    [state, [], 'words', 'words'],
    [written, earlierForms(written), 'words', 'words!'],
    [written, earlierForms(written), 'words!', 'words!'],
  ] as const) {
    showNewerCopy(tr, block('doc', p('one'), ...copyOf(text)), earlier);
    const { $head } = tr.selection;
    expect([$head.parent.textContent, $head.parentOffset]).toEqual([line, line.length]);
    expect(tr.doc.textContent.match(/words/g)).toHaveLength(1);
  }
});

// In the last case `words, too` stands where the line was, but the word must follow the exact text
// `words` further down.
test.each([
  [
    'part the list',
    [list('ul', 'a', 'words'), p('b'), list('ul', 'c', 'much more')],
    'a,words!,b,c,much more',
  ],
  [
    'make the list plain',
    ['a', 'words', 'b', 'c', 'much more'].map(text => p(text)),
    'a,words!,b,c,much more',
  ],
  [
    'move the line, and write one like it',
    [list('ul', 'a', 'words, too', 'b', 'c', 'words', 'much more')],
    'a,words, too,b,c,words!,much more',
  ],
])(
  'who composes a word in a list goes on there, and sees each line once, when others %s',
  (_, copy, expected) => {
    const shown = block('doc', p('one'), list('ul', 'a', 'words', 'b', 'c', 'much more'));
    let state = EditorState.create({ doc: shown, plugins: [writtenLinePlugin()] });
    state.doc.descendants((node, pos) => {
      if (node.text !== 'words') return;
      state = state.apply(state.tr.setSelection(TextSelection.create(state.doc, pos + node.nodeSize)));
    });
    // The host may hand over one copy after the other that lacks the word's last letters.
    for (const word of ['!', '!?', '!?!']) {
      // Only the newest letter is typed, so the line grows from `words!` to `words!?!` while the
      // copy keeps saying `words`.
      state = state.apply(state.tr.insertText(word.at(-1)!));
      const { tr } = state;
      expect(showNewerCopy(tr, block('doc', p('one'), ...copy), earlierForms(state))).toBe(true);
      // The next round starts from the merged note, so the caret and the line's earlier form have
      // to outlast each merge.
      state = state.apply(tr);
      expect(state.doc.textBetween(0, state.doc.content.size, ',')).toBe(
        `one,${expected.replace('!', word)}`,
      );
      expect(state.selection.$head.parent.textContent).toBe(`words${word}`);
    }
  },
);
