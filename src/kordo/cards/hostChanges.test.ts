/*
 * Checks what happens to cards when the host or a phone's date sheet changes them while a writer
 * is at work. Notes are built from plain nodes, commands are run directly on the view, and the
 * document is compared afterwards. The tests share a few concerns: that other fields and
 * neighbours stay as they were, that the writer's undo history is left alone, and that a change
 * still finds its card after the text has moved.
 */
import { history, redo, redoDepth, undo, undoDepth } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { NodeSelection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { beforeEach, expect, test } from 'vitest';
import type { CommandModule } from '../base/commands/commandModule';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { makeDatePickedCallback } from '../base/dates/dateChips';
import { followChange } from '../base/document/keptRanges';
import { summaryOf } from '../base/schema/markerGroupFinder';
import { editorStore } from '../base/store/editorStore';
import { openNote, p, schema, shape } from '../base/testing/noteView';
import { standingNote } from '../base/testing/standingNote';
import { encodeLatex } from '../base/text/latexCodec';
import { bookmarkCommand } from './bookmark/bookmarkCommand';
import { dateCommand, deleteDateTaskCommand } from './dates/dateCommands';
import { openMobileDatePicker } from './dates/openMobileDatePicker';
import { mathBlockCommand } from './math/mathBlockCommand';
import { updateWemeetBlock } from './services/meeting';

beforeEach(() => {
  platform.init('web');
  editorConfig.init({ rte: {}, env: { client: 'web' }, user: {} });
  standingNote();
});

function open(...blocks: Node[]): EditorView {
  const view = openNote([], blocks, [history()]);
  view.setProps({
    dispatchTransaction(tr) {
      // The new state is set first, then the kept places follow the transaction. Without the
      // second call the date sheet would go on using the position at which it was opened.
      view.updateState(view.state.apply(tr));
      followChange(view, tr);
    },
  });
  return view;
}

/** With a value in every field that its kind has. */
const whole = (type: string, fields: object): Node => {
  // Each attribute gets a value that names it, such as "its title", so a field that a command
  // drops or resets shows up in the comparison.
  const names = Object.keys(schema.nodes[type].spec.attrs ?? {});
  return schema.nodes[type].create({
    ...Object.fromEntries(names.map(name => [name, `its ${name}`])),
    ...fields,
  });
};

const run = ({ execCommand }: CommandModule<any>, view: EditorView, value: object) =>
  execCommand?.({ name: '', value, state: view.state, dispatch: view.dispatch, view });

const fieldsOf = ({ state }: EditorView, type: string) => {
  const found: Node['attrs'][] = [];
  state.doc.descendants(node => {
    if (node.type.name === type) found.push(node.attrs);
  });
  return found;
};

// Every row gives the card's own fields, what the host sends, the fields that should differ, and
// which of the two equal cards should change. A meeting is found by its guid and changes in both
// places, while a formula and a bookmark change just where the selection is.
test.each<[string, CommandModule<any>, object, given: object, changed: object, which: boolean[]]>([
  [
    'wemeet',
    updateWemeetBlock,
    { guid: 'm' },
    { type: 'update', guid: 'm', name: 'New' },
    { name: 'New' },
    [true, true],
  ],
  [
    'mathblock',
    mathBlockCommand,
    { latex: encodeLatex('x') },
    { type: 'update', latex: 'y' },
    { latex: encodeLatex('y') },
    [true, false],
  ],
  [
    'bookmark',
    bookmarkCommand,
    { href: 'a', hash: 'old' },
    { type: 'update', href: 'a', hash: 'new', title: 'New' },
    { hash: 'new', title: 'New' },
    [true, false],
  ],
  ['date', deleteDateTaskCommand, { task: 't' }, { guid: 't' }, { task: null }, [false, true]],
])(
  'what the host changes of a %s leaves all else of it as it was',
  (type, command, own, given, changed, which) => {
    // An inline card can't stand on its own in the document, so it is put into a paragraph.
    const card = () => (schema.nodes[type].isInline ? p('a ', whole(type, own)) : whole(type, own));
    const view = open(card(), p('between'), card(), p('end'));
    // Selects the first card, at the very start of the document. The date row does without this.
    if (!schema.nodes[type].isInline)
      view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)));
    const before = fieldsOf(view, type);
    expect(run(command, view, given)).toBe(true);
    expect(fieldsOf(view, type)).toEqual(
      before.map((fields, i) => (which[i] ? { ...fields, ...changed } : fields)),
    );
    expect(view.state.doc.textContent).toMatch(/between.*end$/);
  },
);

test('what has changed elsewhere is no step of the writer’s, who can still redo his own', () => {
  const date = whole('date', { task: 't' });
  const view = open(whole('bookmark', { href: 'a' }), whole('wemeet', { guid: 'm' }), p('a|', date));
  view.dispatch(view.state.tr.insertText('b'));
  const written = view.state.doc;
  // Leaves one step to redo, which an ordinary edit would wipe out.
  undo(view.state, view.dispatch);
  // The bookmark stands at 0, and its update applies to the selected card.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)));
  run(bookmarkCommand, view, { type: 'update', href: 'a', title: 'New' });
  run(updateWemeetBlock, view, { type: 'update', guid: 'm', name: 'New' });
  run(deleteDateTaskCommand, view, { guid: 't' });
  const changed = view.state.doc;
  // Three changes from the host have added nothing to undo, and the writer's step can still be
  // redone.
  expect([undoDepth(view.state), redoDepth(view.state)]).toEqual([0, 1]);
  redo(view.state, view.dispatch);
  expect(view.state.doc.textContent).toBe(written.textContent);
  undo(view.state, view.dispatch);
  // Going forth and back again must lead to the very document that the host left, with its changes
  // in it.
  expect(view.state.doc.eq(changed)).toBe(true);
  // Two cards named "New" and one date without its task make three.
  expect(JSON.stringify(changed).match(/"New"|"task":null/g)).toHaveLength(3);
});

test('a card that is made of a link in a passage of a book comes below the passage', () => {
  // Both paragraphs carry the same summary, which makes them one passage. A card put right behind
  // the first would tear it apart.
  const summary = summaryOf('userExperience', { guid: 'g' });
  const { nodes } = schema;
  const linked = schema.text('one', [schema.mark('link', { href: 'a' })]);
  const view = open(nodes.p.create({ summary }, linked), nodes.p.create({ summary }, schema.text('two')));
  // Position 2 is behind the "o" of the linked "one".
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 2)));
  run(bookmarkCommand, view, { type: 'transform', url: 'a' });
  expect(view.state.doc.children.map(({ type }) => type.name)).toEqual(['p', 'p', 'bookmark']);
});

test('a meeting that the host deletes goes wherever it stands, and nothing beside it', () => {
  const meeting = () => whole('wemeet', { guid: 'm' });
  // The meeting stands twice in a row, alone, and next to another meeting, so a deletion that
  // shifts the positions behind it would miss one or hit a neighbour.
  const view = open(
    meeting(),
    meeting(),
    p('a'),
    meeting(),
    whole('wemeet', { guid: 'n' }),
    meeting(),
    p('b'),
  );
  run(updateWemeetBlock, view, { type: 'del', guid: 'm' });
  // The bar in `shape` marks the cursor, whose place doesn't matter here.
  expect(shape(view).replace('|', '')).toBe('p(a) wemeet p(b)');
});

test('a phone’s sheet changes the date for which it was opened, wherever that has gone', () => {
  const date = (timestamp: number) => schema.nodes.date.create({ timestamp });
  // The paragraph opens at 0 and "a" takes 1 to 2, so the first date stands at 2 and the second at
  // 4.
  const view = open(p('a', date(1), 'b', date(2), 'c'));
  openMobileDatePicker({ view, timeStamp: 1, pos: 2, guid: null, newly: false, wasWriting: false });
  const state = editorStore.getState();
  // Takes the sheet's handler from the store, where the sheet itself would get it.
  const { onChange } = state.mobileContainer.menus.mapStateToProps(state) as { onChange(time: number): void };
  const times = () => fieldsOf(view, 'date').map(({ timestamp }) => timestamp);
  onChange(3);
  // Two characters in front move the first date from 2 to 4, and the next pick has to find it
  // there.
  view.dispatch(view.state.tr.insertText('xy', 1));
  onChange(4);
  expect([times(), view.state.doc.textContent]).toEqual([[4, 2], 'xyabc']);
  // The app hands over a copy from before.
  view.dispatch(view.state.tr.setNodeMarkup(4, null, { timestamp: 1 }));
  // Confirming compares the chip with the last pick, 4, finds 1 and sets the day again.
  state.mobileContainer.menus.rightButtonConfig!.handler();
  expect(times()).toEqual([4, 2]);
  // Deletes the first date. A later pick must then change nothing, neither the text that has moved
  // into its place nor the other date.
  view.dispatch(view.state.tr.delete(4, 5));
  onChange(5);
  expect([times(), view.state.doc.textContent]).toEqual([[2], 'xyabc']);
});

const pickInSheet = (view: EditorView, pos: number) => {
  // `wasWriting` says that the text had the focus when the sheet opened.
  openMobileDatePicker({ view, timeStamp: 1, pos, guid: null, newly: true, wasWriting: true });
  const state = editorStore.getState();
  const { onChange } = state.mobileContainer.menus.mapStateToProps(state) as { onChange(time: number): void };
  onChange(3);
};

test.each<[string, pick: (view: EditorView, pos: number) => void]>([
  ['as it is', () => {}],
  ['once another day is picked', (view, pos) => makeDatePickedCallback(view, pos)('date', 3)],
  ['once one is picked in a phone’s sheet', pickInSheet],
])('behind a new date one writes on in the format of the text before: %s', (_, pick) => {
  const marks = [schema.mark('bold'), schema.mark('link', { href: 'a' })];
  // The three characters of "on " end at position 4, where the command puts the date and where
  // each way of picking looks for it.
  const view = open(p(schema.text('on |', marks)));
  run(dateCommand, view, {});
  pick(view, 4);
  // Inserted text takes the stored marks, which a change of the date's attributes would drop
  // unless they are set again.
  view.dispatch(view.state.tr.insertText(' at 5'));
  const { children } = view.state.doc.firstChild!;
  expect(children.map(({ type }) => type.name)).toEqual(['text', 'date', 'text']);
  // Bold carries on behind the date, but the link ends before it.
  expect(children[2].marks.map(({ type }) => type.name)).toEqual(['bold']);
});
