import fc from 'fast-check';
import { AllSelection, EditorState, TextSelection } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { storedNote } from '../../../common/testing/storedNotes';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { p } from '../../base/testing/noteView';
import { testInOpenNote, vq } from '../../shell/testing/startPage';
import { showNewerCopy } from './newerCopy';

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
      const parts = changes.map(({ part }, i) => `${part}<div>line${i}</div>`);
      const copy = changes.map(
        ({ stays, added }, i) => (added ?? '') + (stays || i === chosen ? parts[i] : ''),
      );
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
  expect(after(2, 8, one, '<div>new</div>', two, three)).toBe('');
  expect(after(2, 8, '<div>new</div>', one, two, three)).toBe('ne|tw');
  expect(after(6, 9, one, '<div>two more words</div>', three)).toBe('two');
});

test('what another has set on a block comes with the newer copy', () => {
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
  view.dispatch(tr.setSelection(TextSelection.create(doc, 5)).addStoredMark(schema.marks.bold.create()));
  hand('<hr/>', '<div>last</div>');
  const { selection, storedMarks } = view.state;
  expect(selection.empty).toBe(true);
  expect(storedMarks?.map(({ type }) => type.name)).toEqual(['bold']);
});

test.each([
  ['left hel| right', 'left he right', 'left hel right'],
  ['left he| right', 'left hel right and', 'left he right and'],
  ['left hey| right', 'left hel right', 'left hey right'],
  ['left hey|', 'left hel and more', 'left hey and more'],
  ['left hey|', 'left here', 'left hey'],
  ['left he|', 'left he and more', 'left he and more'],
  ['left he|', 'left', 'left he'],
  ["soni'h|me", 'sonime more', "soni'hme more"],
])('of a word that is being composed, %s, an older copy adds nothing: %s', (shown, copy, expected) => {
  const [before, behind] = shown.split('|');
  const { schema } = p().type;
  const noteOf = (text: string) => schema.nodes.doc.create(null, p(text));
  const { tr } = EditorState.create({ doc: noteOf(before + behind) });
  tr.setSelection(TextSelection.create(tr.doc, 1 + before.length));
  showNewerCopy(tr, noteOf(copy), true);
  expect(tr.doc.textContent).toBe(expected);
  expect(tr.doc.textBetween(1, tr.selection.head)).toBe(before);
});
