/*
 * Runs ProseMirror editors that are bound to Yjs documents, lets them change one note without
 * hearing of each other, and checks that they end with the same text, marks, attributes and
 * carets. A test opens clients with a starting note, edits through change, passes updates on by
 * synchronize or by hand, and compares the strings that read gives. Edits stay apart until such an
 * exchange, so the order of changes and exchanges is what a test is about. Updates passed by hand
 * go through applyOthersUpdate, applyKeptUpdate or plain applyUpdate, depending on where they come
 * from. Undo is driven through each client's own undo manager.
 */
import { Fragment, type Node, Slice } from 'prosemirror-model';
import { type Command, NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import { addColumnBefore, addRowAfter, deleteColumn, deleteRow } from 'prosemirror-tables';
import { afterEach, describe, expect, test } from 'vitest';
import {
  applyUpdate,
  createDocFromSnapshot,
  Doc,
  encodeStateAsUpdate,
  snapshot,
  XmlElement,
  XmlText,
} from 'yjs';
import { asUndoStep } from '../../base/commands/undoSteps';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { asDrop } from '../../base/editor/sharedMetas';
import { block, p, schema, shape } from '../../base/testing/noteView';
import { noteFragment } from '../binding/sharedTypes';
import { type Client, closeAll, openShared, started, synchronize } from '../testing/testClients';
import { applyKeptUpdate, applyOthersUpdate } from './incoming';

afterEach(closeAll);

/**
 * Only the first client is opened with blocks; the second gets them by the exchange. Both
 * therefore share the same Yjs items, and later edits on either side refer to common ground.
 */
async function pair(...blocks: Node[]): Promise<[Client, Client]> {
  const [a, b] = [openShared(blocks), openShared()];
  await started();
  synchronize(a, b);
  return [a, b];
}

/** Puts the caret behind a text; behind none, into the first empty line. */
function caretBehind({ view }: Client, text: string): void {
  // The walk goes in document order and ??= keeps the first hit, so a text that occurs twice means
  // its first place. In p(one) p(two) the text "two" is found in the block at 5, which gives 5 + 1
  // + 0 + 3 = 9.
  let found: number | undefined;
  view.state.doc.descendants((node, pos) => {
    // An empty search text would match at 0 in any line, so it counts only for a textblock without
    // children. Offsets in textContent are used as positions, which holds where no inline node
    // without text stands before the match.
    const at = node.isTextblock && (text || !node.childCount) ? node.textContent.indexOf(text) : -1;
    if (at >= 0) found ??= pos + 1 + at + text.length;
  });
  // A text that is nowhere leaves found undefined, and resolving that throws, so a mistyped place
  // ends the test instead of editing elsewhere.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, found!)));
}

/**
 * Works on the transaction it is given; the result is ignored, so a change may return the
 * transaction, a boolean or nothing.
 */
type Change = (tr: Transaction) => unknown;

/**
 * Makes one edit that undo takes back as one step. With null the caret stays where the last edit
 * or incoming update left it, which is how tests check that it has gone along with a moved line.
 */
function change(client: Client, behind: string | null, make: Change): void {
  if (behind !== null) caretBehind(client, behind);
  // Read only after the caret was placed, because dispatching replaces the view's state and a
  // transaction from the old one could not be applied.
  const { tr } = client.view.state;
  make(tr);
  client.view.dispatch(asUndoStep(tr));
}

/**
 * Lets a ProseMirror command write into the transaction at hand. It gets an object with just the
 * selection and that transaction, and a dispatch that does nothing: commands act only when a
 * dispatch is passed, and by then the steps are in tr already. It suits commands that read nothing
 * else of the state.
 */
const command =
  (run: Command): Change =>
  tr =>
    run({ selection: tr.selection, tr } as never, () => {});
/**
 * Without positions insertText replaces the selection and leaves the caret behind the new text, so
 * several calls in a row continue one word.
 */
const typing =
  (text: string): Change =>
  tr =>
    tr.insertText(text);
/** Several runs, which have to stay in their order. */
const typingBold: Change = tr =>
  tr.insert(tr.selection.from, [
    schema.text('B'),
    schema.text('b', [schema.marks.bold.create()]),
    schema.text('C'),
  ]);
/**
 * Start and end of the outermost block around the caret. Within a list or table that is the whole
 * list or table, not the line.
 */
const outer = ({ selection: { $from } }: Transaction) => [$from.before(1), $from.after(1)] as const;
/**
 * Changes the type in place and passes no attributes, so the heading gets its defaults. The caret
 * has to be in a top-level line.
 */
const heading: Change = tr => tr.setNodeMarkup(outer(tr)[0], schema.nodes.h);
/**
 * Puts the caret's line, with its content and attributes, into a new list that replaces the whole
 * outermost block.
 */
const listItem: Change = tr =>
  tr.replaceWith(...outer(tr), block('ul', block('li', tr.selection.$from.parent)));
const enter: Change = tr => tr.split(tr.selection.from);
/**
 * The slice is open by one level at both ends, so the first text joins the line before the caret
 * and the last one joins the rest. Pasting "new." and "more " into "one |two." gives "one new."
 * and "more two.".
 */
const pasting =
  (...texts: string[]): Change =>
  tr =>
    tr.replaceSelection(new Slice(Fragment.from(texts.map(text => p(text))), 1, 1));
/**
 * Lifts the caret's line up to the top level, which cuts the list in two around it if items stand
 * on both sides.
 */
const outOfList: Change = tr => tr.lift(tr.selection.$from.blockRange()!, 0);
/**
 * Deletes the letters before the caret and splits there. The argument of split is read after the
 * deletion, when the selection has been mapped. In "My dog |barks at night" a length of 5 removes
 * " dog " and leaves "My" and "barks at night".
 */
const enterOver =
  (length: number): Change =>
  tr =>
    tr.delete(tr.selection.from - length, tr.selection.from).split(tr.selection.from);
/**
 * Rebuilds the line as three blocks, with the two letters before the caret in a quote. With the
 * caret at offset 5 the parts are 0 to 3, 3 to 5, and 5 to the end, since slice runs to the end
 * when its second bound is undefined.
 */
const quoteTwoLetters: Change = tr => {
  const { parent, parentOffset: end } = tr.selection.$from;
  const [before, word, behind] = [[0, end - 2], [end - 2, end], [end]].map(([from, to]) =>
    p(parent.textContent.slice(from, to)),
  );
  tr.replaceWith(...outer(tr), [before, block('blockquote', word), behind]);
};
const deleteBlock: Change = tr => tr.delete(...outer(tr));
const backspace: Change = tr => tr.delete(tr.selection.from - 1, tr.selection.from);
/**
 * The copy goes in first, at the very end, so it shifts nothing before it and the caret still
 * marks the original when that is deleted. Like a real drag this writes new content instead of
 * moving the old.
 */
const dragToEnd: Change = tr =>
  tr.insert(tr.doc.content.size, tr.selection.$from.node(1)).delete(...outer(tr));
const history = ({ view }: Client) => pluginKeys.yUndo.getState(view.state)!.undoManager;
/**
 * Drops the caret signs that shape puts into its string, so pages with different carets can be
 * compared.
 */
const read = ({ view }: Client) => shape(view).replaceAll('|', '');

/**
 * Collects the text of nodes with any mark, links included. Neighbouring text with equal marks is
 * one node, so a single entry also shows that a run was not broken up.
 */
function boldIn({ view }: Client): string[] {
  const found: string[] = [];
  view.state.doc.descendants(node => void (node.marks.length && found.push(node.text!)));
  return found;
}

const list = (...texts: string[]) => block('ul', ...texts.map(text => block('li', p(text))));
const row = (...texts: string[]) => block('tr', ...texts.map(text => block('td', p(text))));
const lines = () => [p('one'), p('two'), p('three')];
/** All others have left the note. */
const nobody = () => false;

describe('B types while A, not knowing of it,', () => {
  // Each entry holds its name, the note, where A edits and how, the text behind which B writes,
  // and what both must read at the end. BB marks what B writes before the exchange, and ! what it
  // types afterwards.
  const crossings: [string, Node[], [string, Change], string, string][] = [
    ['makes the line a heading', lines(), ['two', heading], 'two', 'p(one) h(twoBB!) p(three)'],
    ['makes it a list item', lines(), ['two', listItem], 't', 'p(one) ul(li(p(tBB!wo))) p(three)'],
    ['makes an empty line a list item', [p('one'), p('')], ['', listItem], '', 'p(one) ul(li(p(BB!)))'],
    ['splits the line before', [p('one more two')], ['more ', enter], 'two', 'p(one more ) p(twoBB!)'],
    ['splits the line behind', [p('one two more')], ['one ', enter], 'on', 'p(onBB!e ) p(two more)'],
    [
      'splits the line by lines that end alike',
      [p('one two.')],
      ['one ', pasting('new.', 'more ')],
      'two.',
      'p(one new.) p(more two.BB!)',
    ],
    [
      'splits the line at a word near its start',
      [p('My dog barks at night')],
      ['dog ', enterOver(5)],
      'My',
      'p(MyBB!) p(barks at night)',
    ],
    [
      'splits the line around a short quote',
      [p('今天的天气很好我们去公园')],
      ['天气', quoteTwoLetters],
      '今天的',
      'p(今天的BB!) blockquote(p(天气)) p(很好我们去公园)',
    ],
    ['deletes the line', lines(), ['two', deleteBlock], 'two', 'p(one) p(BB!) p(three)'],
    ['drags the line', lines(), ['one', dragToEnd], 'one', 'p(two) p(three) p(oneBB!)'],
    ['drags another past it', lines(), ['one', dragToEnd], 'three', 'p(two) p(threeBB!) p(one)'],
    [
      'takes the item before out of the list',
      [list('first of all', 'two', 'three')],
      ['two', outOfList],
      'three',
      'ul(li(p(first of all))) p(two) ul(li(p(threeBB!)))',
    ],
  ];

  test.each(crossings)('%s', async (_what, note, [where, edit], behind, expected) => {
    // Runs each crossing with one plain run and with three runs of which the middle one is bold,
    // so words that arrive out of order or lose a run would show.
    for (const [words, written] of [
      ['BB', typing('BB')],
      ['BbC', typingBold],
    ] as const) {
      const [a, b] = await pair(...note);
      change(a, where, edit);
      change(b, behind, written);
      synchronize(a, b);
      // The caret has gone along.
      change(b, null, typing('!'));
      synchronize(a, b);
      // Only the first BB is replaced; the sign behind it stays and proves that B's caret is at
      // the end of its own words.
      const result = expected.replace('BB', words);
      expect([read(a), read(b)]).toEqual([result, result]);
    }
  });

  // In a line that was split they stay in the first part.
  const goneLines = crossings.filter(([what]) => !what.startsWith('splits'));
  // The cases are picked by the start of their names, so renaming an entry to begin with "splits",
  // or no longer so, changes whether it runs here and in the test below.
  test.each(goneLines)(
    '%s, and B leaves in that moment',
    async (_what, note, [where, edit], behind, expected) => {
      const [a, b] = await pair(...note);
      change(a, where, edit);
      // Kept from before A hears of B, so that B can later learn of the reshaping alone and
      // respond to it by itself.
      const reshaped = encodeStateAsUpdate(a.doc);
      // B writes BBX, deletes X, adds Y and undoes that, which leaves BB. A thus receives letters
      // that are already gone again, and none of them may turn up in the new line.
      change(b, behind, typing('BBX'));
      change(b, null, backspace);
      change(b, null, typing('Y'));
      history(b).undo();
      // Goes one way only, so B has not heard of A's change when it leaves. The callback answers
      // that the others are still there, which leaves the words to B for now.
      for (const update of b.outbox) applyOthersUpdate(a.doc, update, 'REMOTE', () => true);
      const { binding } = pluginKeys.ySync.getState(a.view.state)!;
      // From here on nobody else will bring B's words along. A has to do it, and in the shared
      // document, because a page opened later must read them too.
      binding!.othersLeft([b.doc.clientID]);
      const late = openShared();
      await started();
      synchronize(late, a);
      const result = expected.replace('!', '');
      expect([read(a), read(late)]).toEqual([result, result]);
      // It was only out of sight, and has answered too.
      applyOthersUpdate(b.doc, reshaped, 'REMOTE', () => true);
      // By now both A and B have dealt with the same words. The second round carries whatever the
      // first one set off, so words brought along twice would be seen here.
      for (let round = 0; round < 2; round++) synchronize(a, b);
      expect([read(a), read(b)]).toEqual([result, result]);
    },
  );

  test.each(goneLines)(
    '%s, and B has left the note since',
    async (_what, note, [where, edit], behind, expected) => {
      const [a, b] = await pair(...note);
      change(a, where, edit);
      change(b, behind, typing('BBX'));
      change(b, null, backspace);
      const result = expected.replace('!', '');
      const [reopened, late] = [openShared(), openShared()];
      await started();
      // A closes the note too, and the host hands over what A did when the page has what B wrote.
      synchronize(b, reopened);
      // The reopened page holds B's words and now hears of A's change, while A below hears of the
      // words after its own change. Both have to reach the same note without having heard of each
      // other.
      applyKeptUpdate(reopened.doc, encodeStateAsUpdate(a.doc), {}, nobody);
      applyOthersUpdate(a.doc, encodeStateAsUpdate(b.doc), 'REMOTE', nobody);
      synchronize(late, a);
      expect([read(a), read(late), read(reopened)]).toEqual([result, result, result]);
      // B opens the note again, and answers for these words too.
      synchronize(a, b, reopened);
      expect([read(a), read(b), read(reopened)]).toEqual([result, result, result]);
    },
  );
});

describe('what B writes over a line goes where A, not knowing of it,', () => {
  // Depth 2 is the table row, and position 1 is the start of a table that opens the note. The
  // resolved position belongs to the document before the deletion, so it still gives the row to
  // insert.
  const dragRow: Change = tr => {
    const { $from } = tr.selection;
    tr.delete($from.before(2), $from.after(2)).insert(1, $from.node(2));
  };
  test.each<[string, Node[], Change, string]>([
    ['drags the line', [p('old'), p('two')], dragToEnd, 'p(two) p(new!)'],
    ['makes it a heading', [p('old'), p('two')], heading, 'h(new!) p(two)'],
    [
      'drags its row',
      [block('table', row('a', 'b'), row('c', 'old'))],
      dragRow,
      'table(tr(td(p(c)) td(p(new!))) tr(td(p(a)) td(p(b))))',
    ],
  ])('%s', async (_what, note, edit, expected) => {
    // Empties the line but leaves it standing, so what B types next has no old letter beside it to
    // hold on to.
    const empty: Change = tr => tr.delete(tr.selection.$from.start(), tr.selection.$from.end());
    // The change of A comes behind the new words, or before them.
    for (const [first, then] of [
      [typing('new'), '!'],
      [null, 'new!'],
    ] as const) {
      const [a, b] = await pair(...note);
      change(b, 'old', empty);
      if (first) change(b, null, first);
      change(a, 'old', edit);
      synchronize(a, b);
      change(b, null, typing(then));
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual([expected, expected]);
      // Undoes until the stack is empty, which returns null and ends the loop. The old word must
      // come back where A has moved the line, not where it stood when B deleted it.
      while (history(b).undo());
      synchronize(a, b);
      expect(read(a)).toBe(expected.replace('new!', 'old'));
    }
  });
});

test('a selected block stays selected where another moves it, and no other takes its place', async () => {
  const [a, b] = await pair(p('one'), p('two'), p('three'));
  const selected = () => {
    const { selection } = b.view.state;
    return selection instanceof NodeSelection ? selection.node.textContent : undefined;
  };
  // The first line takes up 0 to 5, so position 5 selects the block "two".
  b.view.dispatch(b.view.state.tr.setSelection(NodeSelection.create(b.view.state.doc, 5)));
  // The order goes from one, two, three to one, three, two, then three, two, one, then two, one,
  // three. The selected block is itself moved once, and twice another is moved past it.
  for (const moved of ['two', 'one', 'three']) {
    change(a, moved, dragToEnd);
    synchronize(a, b);
    expect(selected()).toBe('two');
  }
  change(a, 'two', heading);
  synchronize(a, b);
  expect(selected()).toBe('two');
  change(a, 'two', deleteBlock);
  synchronize(a, b);
  // When the block is deleted no node selection may be left, not even one on the block that now
  // stands at its position.
  expect(selected()).toBeUndefined();
});

test('an item that is selected with the list below it stays so when another writes there', async () => {
  const [a, b] = await pair(
    block('ul', block('li', p('one')), block('ul', block('li', p('two'))), block('li', p('three'))),
  );
  const { doc, tr } = b.view.state;
  // The first item takes up 1 to 8 and the inner list 8 to 17, so the selection ends between
  // blocks and not in a text. One letter typed in the inner list must move the end to 18 and leave
  // the start at 1.
  b.view.dispatch(tr.setSelection(new TextSelection(doc.resolve(1), doc.resolve(17))));
  change(a, 'two', typing('B'));
  synchronize(a, b);
  const { selection } = b.view.state;
  expect([selection.from, selection.to]).toEqual([1, 18]);
});

describe('B ticks a box, or aligns a line, while A, not knowing of it,', () => {
  // Sets attributes on all nodes of a type and keeps their others, since setNodeMarkup replaces
  // the whole set. Passing null keeps the type. Node sizes don't change, so positions from the
  // walk stay right while the transaction grows.
  const set =
    (type: string, attrs: object): Change =>
    tr =>
      tr.doc.descendants((node, pos) => {
        if (node.type.name === type) tr.setNodeMarkup(pos, null, { ...node.attrs, ...attrs });
      });
  // Depth 2 is the list item, and position 1 is before the first item of a list that opens the
  // note.
  const itemToTop: Change = tr => {
    const { $from } = tr.selection;
    tr.delete($from.before(2), $from.after(2)).insert(1, $from.node(2));
  };
  const withBox = p(schema.nodes.todo.create(), 'two');
  const todos = (...texts: string[]) => block('todolist', ...texts.map(text => block('li', p(text))));
  // The last column names the attribute whose values are compared after A's change and B's have
  // met.
  const crossings: [string, Node[], Change, Change, string][] = [
    ['makes the line a heading', [withBox, p('end')], heading, set('todo', { checked: true }), 'checked'],
    ['makes it a list item', [withBox, p('end')], listItem, set('todo', { checked: true }), 'checked'],
    ['drags the item', [todos('one', 'two')], itemToTop, set('li', { checked: true }), 'checked'],
    ['drags the line', [p('two'), p('end')], dragToEnd, set('p', { textAlign: 'center' }), 'textAlign'],
  ];
  const valuesOf = ({ view }: Client, name: string) => {
    const found: unknown[] = [];
    // The callback must not return false, which tells descendants to skip the children of a node.
    // Without void an unchecked item would do just that, and values below it would be missed.
    view.state.doc.descendants(({ attrs }) => void (attrs[name] && found.push(attrs[name])));
    return found;
  };

  test.each(crossings)('%s', async (_what, note, edit, ticks, name) => {
    const [a, b] = await pair(...note);
    const values = (client: Client) => valuesOf(client, name);
    change(b, null, ticks);
    const ticked = values(b);
    // Two empty lists would be equal as well, so this makes sure that there is a value to lose.
    expect(ticked.length).toBeGreaterThan(0);
    change(a, 'two', edit);
    synchronize(a, b);
    expect([values(a), values(b)]).toEqual([ticked, ticked]);
    // What A knows of is A's to change.
    change(a, 'two', edit);
    // Where the note has no box this changes nothing, and the comparison covers only the repeated
    // move. Where it has one, A's later value must win over the tick that A had already received.
    change(a, null, set('todo', { checked: false }));
    synchronize(a, b);
    expect(values(b)).toEqual(values(a));
  });

  test.each(crossings)('%s, and B has left the note since', async (_what, note, edit, ticks, name) => {
    const [a, b] = await pair(...note);
    change(b, null, ticks);
    // Adds a mark beside the attribute, so that both have to be carried over in one go. The
    // results are compared with B's own page, which shows exactly what B had set.
    change(b, 'two', tr => tr.addMark(tr.selection.from - 2, tr.selection.from, schema.mark('bold')));
    change(a, 'two', edit);
    const reopened = openShared();
    await started();
    // A closes the note too, and the host hands over what A did when the page has what B wrote.
    synchronize(b, reopened);
    applyKeptUpdate(reopened.doc, encodeStateAsUpdate(a.doc), {}, nobody);
    applyOthersUpdate(a.doc, encodeStateAsUpdate(b.doc), 'REMOTE', nobody);
    for (const client of [a, reopened])
      expect([valuesOf(client, name), boldIn(client)]).toEqual([valuesOf(b, name), boldIn(b)]);
  });
});

test('a file that one renames while another drags it, and drags it again, has its new name', async () => {
  const [a, b] = await pair(block('file', { hash: 'h', filename: 'old.pdf' }), p('one'), p('two'));
  b.view.dispatch(b.view.state.tr.setNodeAttribute(0, 'filename', 'new.pdf'));
  // Taken before A hears of the new name. Both drags insert this node, so the name "old.pdf" is
  // written twice more, and the rename has to follow through two copies.
  const file = a.view.state.doc.firstChild!;
  // The file is one position long and each line five, so after the deletion the note ends at 10.
  a.view.dispatch(a.view.state.tr.delete(0, 1).insert(10, file));
  a.view.dispatch(a.view.state.tr.delete(10, 11).insert(0, file));
  synchronize(a, b);
  for (const { view } of [a, b]) expect(view.state.doc.firstChild!.attrs.filename).toBe('new.pdf');
});

test('words that were dragged and brought back leave their neighbours alone when they are dragged again', async () => {
  const [a, b] = await pair(p('one two three'), p('end'));
  // The target is worked out after the deletion: content size minus 4 is just inside the last
  // line, before "end".
  const drag: Change = tr =>
    tr.delete(tr.selection.from - 3, tr.selection.from).insertText('two', tr.doc.content.size - 4);
  // Held as functions so that each step starts from what the exchange after the one before has
  // left. The word is dragged and brought back, then the whole line is deleted and brought back,
  // and only then is the word dragged again.
  const steps = [
    () => change(a, 'two', drag),
    () => history(a).undo(),
    () => change(b, 'three', tr => tr.delete(1, tr.selection.from)),
    () => history(b).undo(),
    () => change(a, 'two', drag),
  ];
  for (const step of steps) {
    step();
    synchronize(a, b);
  }
  expect([read(a), read(b)]).toEqual(Array(2).fill('p(one  three) p(twoend)'));
});

test.each([
  ['in their line', [p('tea, jam and ')], 'p(, jam and teaBB)'],
  ['into another', [p('tea'), p('jam')], 'p() p(jamteaBB)'],
])(
  'short words that were dropped further down %s take along what another writes',
  async (_where, note, expected) => {
    const [a, b] = await pair(...note);
    const { doc, tr } = a.view.state;
    a.view.dispatch(tr.setSelection(TextSelection.create(doc, 1, 4)));
    // The end of the last line's text. The word is inserted there before its first place is
    // deleted, and as three letters come and three go, the same number is right for the caret
    // afterwards: 14 in the line of 13 letters.
    const end = doc.content.size - 1;
    // The caret is behind them then.
    change(a, null, tr =>
      asDrop(tr.insertText('tea', end).delete(1, 4)).setSelection(TextSelection.create(tr.doc, end)),
    );
    change(b, 'tea', typing('BB'));
    synchronize(a, b);
    expect([read(a), read(b)]).toEqual([expected, expected]);
  },
);

test('two who put a box before one line at once have put one', async () => {
  // Inserts at the start of the caret's line, so both clients write the same node at the same
  // place.
  const box: Change = tr => tr.insert(tr.selection.$from.start(), schema.nodes.todo.create());
  const [a, b] = await pair(p('one'), p('two'));
  for (const client of [a, b]) change(client, 'two', box);
  synchronize(a, b);
  // A second pair on which only one client adds the box, as the measure for what one box reads
  // like.
  const [alone, other] = await pair(p('one'), p('two'));
  change(alone, 'two', box);
  expect([read(a), read(b)]).toEqual([read(alone), read(alone)]);
  // Who puts a second one there means it.
  change(alone, 'two', box);
  synchronize(alone, other);
  expect(read(other)).toBe(read(alone));
  expect(read(other)).not.toBe(read(a));
});

// Where two outcomes are possible the pattern allows both, since it is open whose change prevails.
// What counts is that no text is doubled or lost and that both pages read the same.
test.each<[string, [string, Change], [string, Change], RegExp]>([
  [
    'reshape one line',
    ['one', heading],
    ['one', listItem],
    /^(h\(one two six\)|ul\(li\(p\(one two six\)\)\)) p\(end\)$/,
  ],
  [
    'split one line',
    ['six', enter],
    ['one two ', enter],
    /^p\(one two \) (p\(\) )?p\(six\) (p\(\) )?p\(end\)$/,
  ],
  ['drag one line', ['one', dragToEnd], ['one', dragToEnd], /^p\(end\) p\(one two six\)$/],
  ['reshape it and delete in it', ['one', heading], ['two', backspace], /^h\(one tw six\) p\(end\)$/],
])('two who %s at once leave it standing once', async (_what, first, second, expected) => {
  const [a, b] = await pair(p('one two six'), p('end'));
  change(a, ...first);
  change(b, ...second);
  synchronize(a, b);
  expect(read(a)).toMatch(expected);
  expect(read(b)).toBe(read(a));
});

test.each(['', 'one '])('two who type behind "%s" at once keep their words whole', async start => {
  const [a, b] = await pair(p(start), p('end'));
  // The carets are placed once. From then on each has to stay behind its own letters while the
  // other's arrive at the same spot.
  caretBehind(a, start);
  caretBehind(b, start);
  // Each pair is taken apart into its two letters, so A writes abc and B writes XYZ in turns.
  // Either word may come first, but a mixture such as aXbYcZ fails.
  for (const [first, second] of ['aX', 'bY', 'cZ']) {
    change(a, null, typing(first));
    change(b, null, typing(second));
    synchronize(a, b);
  }
  expect(['abcXYZ', 'XYZabc'].map(words => `p(${start}${words}) p(end)`)).toContain(read(a));
  expect(read(b)).toBe(read(a));
});

// Both notes have "one" and "end" as lines, once as paragraphs and once within one code block,
// where a new line is only a sign in the text.
test.each([
  [[p('one'), p('end')], enter, 'p(one two three) p(new) p(end)'],
  [[block('codeblock', 'one\nend')], typing('\n'), 'codeblock(one two three\nnew\nend)'],
])(
  'who adds a line below one in which another is writing parts none of those words: %#',
  async (note, addLine, expected) => {
    const [a, b] = await pair(...note);
    change(a, 'one', typing(' tw'));
    synchronize(a, b);
    // B's caret is at the end of the line while A writes on there, and must be behind A's words
    // when B adds its line. Were it left behind " tw", the split would part "two", and A's last
    // letters must still go to the first line.
    caretBehind(b, ' tw');
    change(a, null, typing('o thr'));
    synchronize(a, b);
    change(b, null, addLine);
    synchronize(a, b);
    change(a, null, typing('ee'));
    change(b, null, typing('new'));
    synchronize(a, b);
    expect([read(a), read(b)]).toEqual([expected, expected]);
  },
);

test.each(['one', 'end'])(
  'bold that one switches on stays on while another writes behind "%s"',
  async place => {
    const [a, b] = await pair(p('one'), p('end'));
    caretBehind(b, 'one');
    // ProseMirror clears stored marks in a transaction that changes the document. What arrives
    // from A is such a transaction, so the marks have to be set in it again.
    change(b, null, tr => tr.addStoredMark(schema.marks.bold.create()));
    change(a, place, typing(' more'));
    synchronize(a, b);
    expect(b.view.state.storedMarks).toMatchObject([{ type: { name: 'bold' } }]);
  },
);

test.each([
  ['one', 'three'],
  ['first of all', 'two'],
])('a caret at the end of "%s" stays there while another joins "%s" to it', async (line, next) => {
  const [a, b] = await pair(p(line), p(next));
  caretBehind(b, line);
  // A paragraph is two longer than its text, so this is the boundary between both lines: 5 behind
  // "one".
  change(a, null, tr => tr.join(line.length + 2));
  synchronize(a, b);
  // A splits the joined line at the old place again. B's caret must still belong to "one" and not
  // to the start of the next line, though the two were a single position in between.
  change(a, line, enter);
  synchronize(a, b);
  change(b, null, typing('!'));
  expect(read(b)).toBe(`p(${line}!) p(${next})`);
});

test.each<[string, string[], Change]>([
  [
    'made a list',
    ['tea', 'tea', 'tea'],
    tr =>
      tr.replaceWith(0, tr.doc.content.size, block('ul', ...tr.doc.children.map(line => block('li', line)))),
  ],
  ['parted', ['tea tea tea'], tr => tr.split(9).split(5)],
  ['joined', ['tea', 'tea', 'tea'], tr => tr.join(10).join(5)],
])(
  'a word that stands several times keeps what another adds to each when all are %s',
  async (_, lines, make) => {
    for (const which of [0, 1, 2]) {
      const [a, b] = await pair(...lines.map(line => p(line)));
      const places: number[] = [];
      b.view.state.doc.descendants((node, pos) => {
        // The place between "te" and "a" of each word. A letter in the middle can belong to one
        // word only, whereas one at the edge might be counted to a neighbour.
        for (const { index } of node.text?.matchAll(/tea/g) ?? []) places.push(pos + index + 2);
      });
      change(a, null, make);
      b.view.dispatch(b.view.state.tr.insertText('!', places[which]));
      synchronize(a, b);
      // All words are alike, so only their order tells whether the sign went to the right one.
      const words = Array.from({ length: 3 }, (_, i) => (i === which ? 'te!a' : 'tea'));
      for (const { view } of [a, b]) expect(view.state.doc.textContent.match(/te!?a/g)).toEqual(words);
      // Each round opens a new pair, and closing it here keeps the pages of earlier rounds from
      // staying open until the test ends.
      closeAll();
    }
  },
);

test.each<[string, string, Change]>([
  ['a heading', 'two', heading],
  ['a list item', 'two', listItem],
  ['a split line', 'one ', enter],
  ['a drag', 'one ', dragToEnd],
])('%s takes along what another makes bold at once', async (_what, behind, make) => {
  const [a, b] = await pair(p('one two'), p('end'));
  change(a, behind, make);
  // Marks only the last two letters of "two", so a mark that spread over the word or the whole
  // line would be noticed as well.
  change(b, 'two', tr => tr.addMark(tr.selection.from - 2, tr.selection.from, schema.mark('bold')));
  synchronize(a, b);
  expect([boldIn(a), boldIn(b)]).toEqual([['wo'], ['wo']]);
});

test.each([
  ['a word', 8],
  ['a word and the line break behind it', 10],
])('who links %s and goes on behind it leaves what another writes there', async (_what, to) => {
  const [a, b] = await pair(p('buy tea'), p('two'));
  change(b, 'te', typing('X'));
  a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(a.view.state.doc, 5, to)));
  // Only the mark and the selection change, and no letter is written anew. The word lies between 5
  // and 8, and a selection up to 10 reaches into the next line. B's X must keep its place within
  // the word in both cases.
  change(a, null, tr =>
    tr.addMark(5, 8, schema.marks.link.create({ href: 'new' })).setSelection(TextSelection.create(tr.doc, 8)),
  );
  synchronize(a, b);
  expect([read(a), read(b)]).toEqual(Array(2).fill('p(buy teXa) p(two)'));
});

test('a heading takes no word into the link beside it that another changes at once', async () => {
  const linkTo = (href: string) => schema.marks.link.create({ href });
  const [a, b] = await pair(p('see ', schema.text('site', [linkTo('old')]), ' end'), p('end'));
  // This word has no mark and touches the end of the link, while XX below is typed inside it and
  // takes over the link. The heading then has to carry both along, when the only letters B has
  // marked are those of "site".
  change(a, 'site', tr => tr.insert(tr.selection.from, schema.text(' word')));
  change(a, 'si', typing('XX'));
  change(a, 'word', heading);
  change(b, 'site', tr => tr.addMark(tr.selection.from - 4, tr.selection.from, linkTo('new')));
  synchronize(a, b);
  // The one entry shows that XX got the new link too, since letters with another href would be a
  // node of their own, and that " word" stayed outside.
  expect([boldIn(a), boldIn(b)]).toEqual([['siXXte'], ['siXXte']]);
});

describe('undo', () => {
  test.each<[string, Node[], [string, Change][], string, string]>([
    [
      'of a line',
      [p('one')],
      [['one', tr => enter(tr) && tr.insertText('mine')]],
      'mine',
      'p(one) p(THEIRS)',
    ],
    ['of the first word of a line', [p('')], [['', typing('mine')]], 'mine', 'p(THEIRS)'],
    ['of a heading', [p('one')], [['one', heading]], 'one', 'p(oneTHEIRS)'],
    [
      'of a row',
      [block('table', row('a', 'b'))],
      [['b', tr => tr.insert(tr.doc.content.size - 1, row('c', 'd'))]],
      'd',
      'table(tr(td(p(a)) td(p(b))) tr(td(p()) td(p(THEIRS))))',
    ],
  ])('%s leaves what another added to it', async (_what, note, steps, behind, expected) => {
    const [a, b] = await pair(...note);
    for (const step of steps) change(a, ...step);
    synchronize(a, b);
    change(b, behind, typing('THEIRS'));
    synchronize(a, b);
    // Holds B's addition as well, so redo has to bring back A's part beside it and not the note as
    // A had first made it.
    const before = read(a);
    history(a).undo();
    synchronize(a, b);
    expect([read(a), read(b)]).toEqual([expected, expected]);
    history(a).redo();
    synchronize(a, b);
    expect(read(b)).toBe(before);
  });

  test.each<[string, string, Change]>([
    ['a heading', 'two', heading],
    ['a list item', 'two', listItem],
    ['a split line', 'one ', enter],
  ])('of %s keeps what another has made bold since', async (_what, behind, make) => {
    const [a, b] = await pair(p('one two'));
    change(a, behind, make);
    synchronize(a, b);
    change(b, 'two', tr => tr.addMark(tr.selection.from - 2, tr.selection.from, schema.mark('bold')));
    synchronize(a, b);
    // The second undo works on what redo has written, so the mark must survive being carried along
    // more than once. The run ends undone, with a plain line.
    for (const step of ['undo', 'redo', 'undo'] as const) {
      history(a)[step]();
      synchronize(a, b);
      expect([boldIn(a), boldIn(b)], step).toEqual([['wo'], ['wo']]);
    }
    expect(read(a)).toBe('p(one two)');
  });

  test.each<[string, Node[], string]>([
    ['lines', [p('one two'), p('three')], 'p(one NEW! two) p(three)'],
    ['list items', [list('one two', 'three')], 'ul(li(p(one NEW! two)) li(p(three)))'],
  ])('of deleted %s has what another had typed in them in its place', async (_what, note, expected) => {
    const [a, b] = await pair(p('top'), ...note, p('end'));
    // The first and last lines take up five positions each, so this removes everything between
    // them.
    change(a, null, tr => tr.delete(5, tr.doc.content.size - 5));
    change(b, 'one', typing(' NEW'));
    synchronize(a, b);
    change(b, null, typing('!'));
    synchronize(a, b);
    // How the typed words stand while their line is gone is not laid down here, only that redo
    // returns to exactly that.
    const apart = read(a);
    for (const [step, text] of [
      ['undo', `p(top) ${expected} p(end)`],
      ['redo', apart],
      ['undo', `p(top) ${expected} p(end)`],
    ] as const) {
      history(a)[step]();
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual([text, text]);
    }
  });

  test('keeps the attributes of a line that stays', async () => {
    const [a, b] = await pair(p('one'));
    // The level differs from what a heading would get by default, so a line that was rebuilt
    // without its attributes would be noticed once "mine" is undone and only B's sign keeps it
    // alive.
    change(a, 'one', tr => tr.insert(5, block('h', { level: 3 }, 'mine')));
    synchronize(a, b);
    change(b, 'mine', typing('!'));
    synchronize(a, b);
    history(a).undo();
    expect(a.view.state.doc.lastChild).toMatchObject({ attrs: { level: 3 }, textContent: '!' });
  });

  test('brings back a card and a date with what another has changed of them while they were gone', async () => {
    const date = block('date', { timestamp: 1, task: 'a' });
    const [a, b] = await pair(block('file', { hash: 'h', filename: 'old.pdf' }), p('one', date), p('end'));
    // The card takes up 0 to 1 and the line with the date 1 to 7, the date itself standing at 5.
    a.view.dispatch(a.view.state.tr.delete(0, 7));
    b.view.dispatch(
      b.view.state.tr
        .setNodeAttribute(0, 'filename', 'new.pdf')
        .setNodeAttribute(0, 'mime', 'application/pdf')
        .setNodeAttribute(5, 'timestamp', 2),
    );
    // B's changes reach nodes that A has already deleted. Each undo must bring them back with B's
    // values and with what B left alone, such as the hash and the task, also after a redo has
    // deleted them again.
    for (const step of ['undo', 'redo', 'undo'] as const) {
      synchronize(a, b);
      history(a)[step]();
      synchronize(a, b);
    }
    for (const { view } of [a, b]) {
      expect(view.state.doc.firstChild!.attrs).toMatchObject({
        hash: 'h',
        filename: 'new.pdf',
        mime: 'application/pdf',
      });
      expect(view.state.doc.child(1).lastChild!.attrs).toMatchObject({ timestamp: 2, task: 'a' });
    }
  });

  test.each([
    ['one', 'h(one) p(two) p(three)'],
    ['three', 'p(one) p(two) h(three)'],
  ])(
    'of a deleted line puts it back in its place beside "%s", which another has reshaped',
    async (other, expected) => {
      const [a, b] = await pair(...lines());
      change(a, 'two', deleteBlock);
      synchronize(a, b);
      // The neighbour is now written as another block, so the place of the deleted line can't be
      // found by the old neighbour alone.
      change(b, other, heading);
      synchronize(a, b);
      history(a).undo();
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual([expected, expected]);
    },
  );

  test.each([
    ['foo', 'bar', 'b'],
    ['fo', 'ba', 'b'],
    ['', 'bar', 'b'],
    ['', 'bar', 'r'],
    ['f', 'ba', 'a'],
    ['f', 'ba', ''],
    ['f', 'b', ''],
    ['fo', '', ''],
  ])(
    'from behind "%s" to behind "%s" that became "%s" brings back two whole lines',
    async (from, to, typed) => {
      const [a, b] = await pair(p('foo'), p('bar'), p('end'));
      caretBehind(a, from || 'foo');
      // An empty "from" means the start of the first line, at 1, and an empty "to" the start of
      // the second, at 6. For "f", "ba" and "a" the range is 2 to 8, and "foo" and "bar" become
      // "far".
      const start = from ? a.view.state.selection.from : 1;
      change(a, to || 'foo', tr => tr.insertText(typed, start, to ? tr.selection.from : 6));
      synchronize(a, b);
      change(b, typed || 'f', heading);
      synchronize(a, b);
      const joined = read(a);
      history(a).undo();
      synchronize(a, b);
      const undone = read(a);
      expect(read(b)).toBe(undone);
      // Either of the two lines may keep B's heading, which is why headings are read as plain
      // lines here. Their texts and number have to be right.
      expect(undone.replaceAll('h(', 'p(')).toBe('p(foo) p(bar) p(end)');
      history(a).redo();
      synchronize(a, b);
      expect([read(a), read(b)]).toEqual([joined, joined]);
    },
  );

  test('finds what this user typed and deleted in a line that another has reshaped since', async () => {
    const [a, b] = await pair(p('one'));
    change(a, 'on', backspace);
    change(a, 'e', typing(' mine'));
    synchronize(a, b);
    change(b, 'mine', heading);
    synchronize(a, b);
    // The letters go from "one" to "oe" and "oe mine". If an undo found nothing to do it would put
    // null into the list instead of a text.
    const seen = [1, 2].map(() => history(a).undo() && read(a));
    expect(seen).toEqual(['h(oe)', 'h(one)']);
  });
});

describe('tables', () => {
  const widths = ({ view }: Client) => view.state.doc.firstChild!.content.content.map(row => row.childCount);
  // Counts cells in the shared document itself, as opposed to what the editor shows.
  const sharedWidths = ({ doc }: Client) =>
    (noteFragment(doc).get(0) as XmlElement).toArray().map(row => (row as XmlElement).length);

  test('a row that comes out short is filled on each page, and shared when somebody writes there', async () => {
    const [a, b] = await pair(
      block('table', row('a', 'b', 'e'), row('', '', ''), row('c', 'd', 'f')),
      p('end'),
    );
    const older = new Doc();
    applyUpdate(older, encodeStateAsUpdate(a.doc));
    // Removes the third cell of the second row directly from the shared type, which leaves a row
    // that no editor command would make.
    ((noteFragment(older).get(0) as XmlElement).get(1) as XmlElement).delete(2, 1);
    for (const { doc } of [a, b]) applyUpdate(doc, encodeStateAsUpdate(older), 'REMOTE');
    // Writing outside the table, in another row and in the short row's own first cell must not
    // share the filler, or several pages could each add a cell.
    for (const behind of ['end', 'c', '']) {
      synchronize(a, b);
      for (const page of [a, b]) change(page, behind, typing('x'));
    }
    synchronize(a, b);
    expect([widths(a), widths(b), sharedWidths(a)].join(' ')).toBe('3,3,3 3,3,3 3,2,3');
    const table = a.view.state.doc.firstChild!;
    // The sum is the end of the second row, and 3 less steps back through the ends of row, cell
    // and line into the filled cell. With words in it the cell must become part of the shared row.
    change(a, null, tr => tr.insertText('new', 1 + table.child(0).nodeSize + table.child(1).nodeSize - 3));
    synchronize(a, b);
    expect(sharedWidths(b)).toEqual([3, 3, 3]);
    expect(b.view.state.doc.firstChild!.child(1).lastChild!.textContent).toBe('new');
  });

  test.each([
    ['adds a column before it', addColumnBefore, 'tr(td(p()) td(p(new)) td(p()))'],
    ['deletes it', deleteColumn, 'tr(td(p()) td(p(new)))'],
  ])(
    'a new row’s words stay in their column when another %s, though the note can only be read by then',
    async (_what, columns, expected) => {
      const [a, b] = await pair(block('table', row('a', 'b'), row('c', 'd')));
      change(a, 'a', command(columns));
      change(b, 'c', command(addRowAfter));
      change(b, '', typing('new'));
      // Set after B's own edits and before the exchange, so B's page has to show the words in the
      // right column without being allowed to write.
      b.view.setProps({ editable: () => false });
      synchronize(a, b);
      for (const page of [a, b]) expect(read(page)).toContain(expected);
    },
  );

  const dragRow: Change = tr => {
    const { $from } = tr.selection;
    tr.delete($from.before(2), $from.after(2)).insert(1, $from.node(2));
  };
  test.each<[string, (b: Client) => unknown, RegExp]>([
    ['drags its row', b => change(b, 'd', dragRow), /^table\(tr\(td\(p\(c\)\) td\(p\(d\)\)\)/],
    [
      'deletes its row, and takes that back',
      b => {
        change(b, 'd', command(deleteRow));
        history(b).undo();
      },
      /tr\(td\(p\(c\)\) td\(p\(d\)\)\)\)$/,
    ],
  ])(
    'a cell keeps its words when A deletes its column, and takes that back, while B %s, and each hears of all that later',
    async (_what, edit, expected) => {
      const [a, b] = await pair(block('table', row('a', 'b'), row('c', 'd')));
      change(a, 'd', command(deleteColumn));
      history(a).undo();
      edit(b);
      // Nothing was cut off: what they did comes one by one.
      for (let round = 0; round < 4; round++)
        for (const [from, to] of [
          [a, b],
          [b, a],
        ])
          for (const update of from.outbox.splice(0)) applyOthersUpdate(to.doc, update, 'REMOTE', () => true);
      expect(read(a)).toMatch(expected);
      expect(read(b)).toBe(read(a));
    },
  );

  test('columns that two add to a smart table at once each have their head', async () => {
    const attrs = (...texts: string[]) => ({
      headInfos: texts.map(text => ({ text, style: {}, cellStyle: {} })),
      cols: texts.map(text => ({ width: text.charCodeAt(0) })),
    });
    const [a, b] = await pair(block('smarttable', attrs('x', 'y'), row('x', 'y')));
    const addColumn =
      (pos: number, text: string, all: string): Change =>
      tr =>
        tr.insert(pos, block('td', p(text))).setNodeMarkup(0, null, attrs(...all));
    // Cells start at 2 and 7, so A puts its column first and B puts its own between x and y. Each
    // writes a list of three heads for the table, yet the merged one must have four, in the order
    // of the cells.
    change(a, null, addColumn(2, 'A', 'Axy'));
    change(b, null, addColumn(7, 'B', 'xBy'));
    synchronize(a, b);
    for (const { view } of [a, b]) {
      expect(view.state.doc.textContent).toBe('AxBy');
      expect(view.state.doc.firstChild!.attrs).toMatchObject(attrs(...'AxBy'));
    }
  });
});

describe('a word that is being typed', () => {
  const ends = (a: Client, b: Client, expected: string) => {
    synchronize(a, b);
    expect([read(a), read(b)]).toEqual([expected, expected]);
  };

  // Each side takes the part of the writer once, so the result can't hang on which page has made
  // the note.
  test.each([0, 1])('stays whole when writer %i goes on while the other types behind it', async writer => {
    const pages = await pair(p('one '));
    const [a, b] = [pages[writer], pages[1 - writer]];
    change(a, 'one ', typing('wo'));
    synchronize(a, b);
    change(a, null, typing('rd '));
    // Both now write behind "wo" without knowing of each other. The one who goes on with a word
    // has the older claim to the place, so "mine" must not part it.
    change(b, 'wo', typing('mine'));
    ends(a, b, 'p(one word mine)');
  });

  test('stays whole at the end of a line whose tail has moved away', async () => {
    const [a, b] = await pair(p('the first two'));
    change(a, 'first ', enter);
    // Sets aside what A has sent up to the split and empties the outbox, so that the heading made
    // next stays unknown to B.
    const split = a.outbox.splice(0);
    change(a, 'first', heading);
    change(b, 'first ', typing('wo'));
    for (const update of split) applyUpdate(b.doc, update, 'REMOTE');
    // The first half of the word was typed before B heard of the split, the second after it. They
    // must stay together though "two", which stood behind them, is in another line now.
    change(b, null, typing('rd'));
    ends(a, b, 'h(the first word) p(two)');
  });

  const dragBig: Change = tr => {
    const { from } = tr.selection;
    // The last word is deleted behind the caret, so the position read before still holds.
    tr.delete(tr.doc.content.size - 4, tr.doc.content.size - 1).insertText('big', from);
  };
  test.each<[string, Change, string]>([
    ['types into it', typing('-'), 'p(one wo-rd) h(a big)'],
    ['presses Enter in it', enter, 'p(one wo) p(rd) h(a big)'],
    ['drags text into it', dragBig, 'p(one wobigrd) h(a )'],
  ])('is parted when somebody who sees it %s', async (_what, edit, expected) => {
    // The same must hold for whoever edits, be it the writer of the word or the other. Both have
    // seen it whole, so an edit within it is meant, unlike one made at the same time.
    for (const editor of [0, 1]) {
      const [a, b] = await pair(p('one '), p('a big'));
      change(b, 'big', heading);
      change(a, 'one ', typing('wo'));
      change(a, null, typing('rd'));
      synchronize(a, b);
      change([a, b][editor], 'wo', edit);
      ends(a, b, expected);
      // Nor does it grow together when its line is written anew.
      change(b, 'wo', heading);
      // Only the first line is reshaped, hence only the first match is replaced.
      ends(a, b, expected.replace('p(', 'h('));
    }
  });
});

test('words that two write on both sides of a letter come to rest when a third parts the line there and undoes it', async () => {
  const [b, c] = await pair(p('xend'));
  const a = openShared();
  await started();
  synchronize(a, b, c);
  const pages = [a, b, c];
  // Drops what was needed to share the starting note, so only the updates of the edits below are
  // passed on.
  for (const { outbox } of pages) outbox.length = 0;
  change(a, 'x', enter);
  history(a).undo();
  change(b, null, tr => tr.insertText('one ', 1));
  change(c, 'x', typing(' two '));
  // Each update goes to the other two pages, whose answers are passed on in turn. Empty outboxes
  // at the end show that the pages stop correcting one another, as otherwise they would go on
  // writing without end.
  for (let round = 0; round < 9; round++)
    for (const from of pages)
      for (const update of from.outbox.splice(0))
        for (const to of pages) if (to !== from) applyUpdate(to.doc, update, 'REMOTE');
  expect(pages.flatMap(({ outbox }) => outbox)).toEqual([]);
  expect(pages.map(read)).toEqual(Array(3).fill('p(one x two end)'));
});

test('a letter that one takes back while another joins its line to an earlier, short one stands once', async () => {
  const [a, b] = await pair(p('four'), block('h', 'two'), p('nine'));
  change(a, 'ni', backspace);
  // In Yjs a deleted letter does not come alive again; undo writes a new one. B, who has not heard
  // of this, still joins the line with the old "i", and the result may contain just one of them.
  history(a).undo();
  caretBehind(b, 'fou');
  // Read before the next change moves the caret. The deletion runs from behind "fou" over the
  // heading to behind the first "n", leaving "fou" and "ine".
  const { from } = b.view.state.selection;
  change(b, 'n', tr => tr.delete(from, tr.selection.from));
  synchronize(a, b);
  expect([read(a), read(b)]).toEqual(Array(2).fill('p(fouine)'));
});

test.each([
  ['the end', 17, 'Mon: milk, bread milk and tea, bread'],
  ['the middle', 5, 'Mon: milk and tea, bread'],
  ['the start', 1, ' milk and tea, bread'],
])(
  'who deletes from %s of a line into another keeps the rest of that one, though all end alike',
  async (_where, from, expected) => {
    const [a, b] = await pair(...['Mon', 'Tue', 'Wed'].map(day => p(`${day}: milk, bread`)));
    change(b, 'Wed: milk', typing(' and tea'));
    change(b, 'Tue: milk, bread', tr => tr.delete(tr.selection.from - 7, tr.selection.from));
    // Each line is 18 long, so the third one's text starts at 37 and 41 is behind "Wed:". What
    // remains of it is " milk, bread", into which B has typed " and tea".
    a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(a.view.state.doc, from, 41)));
    change(a, null, tr => tr.deleteSelection());
    synchronize(a, b);
    expect([read(a), read(b)]).toEqual(Array(2).fill(`p(${expected})`));
  },
);

test('what the schema lacks inside a line stays in its place, and moves with the line', async () => {
  const [a] = await pair(p('one'));
  const fragment = noteFragment(a.doc);
  const line = new XmlElement('p');
  // Built directly in the shared types, since the editor could not create an element or a mark
  // that its schema doesn't know.
  const rest = new XmlText();
  rest.applyDelta([{ insert: 'rest', attributes: { sparkle: {} } }]);
  line.insert(0, [new XmlText('two'), new XmlElement('gadget'), rest]);
  a.doc.transact(() => fragment.insert(1, [line]), 'REMOTE');
  // Looks the line up anew on each call, because a shared element can't change its name and the
  // heading is therefore another element.
  const shared = () => (fragment.get(1) as XmlElement).toArray().join('');
  change(a, 't', typing('X'));
  expect(shared()).toBe('tXwo<gadget></gadget><sparkle>rest</sparkle>');
  change(a, 'rest', heading);
  change(a, 'rest', typing('Y'));
  expect(shared()).toBe('tXwo<gadget></gadget><sparkle>restY</sparkle>');
  // The editor shows only the texts, and yet its edits must leave the unknown element in the
  // shared document.
  expect(read(a)).toBe('p(one) h(tXworestY)');
});

test('a line that a client without records writes anew takes the fresh words and the caret along', async () => {
  const [a] = await pair(...lines());
  const other = new Doc();
  applyUpdate(other, encodeStateAsUpdate(a.doc));
  const line = new XmlElement('h');
  line.insert(0, [new XmlText('two')]);
  // Deletes the line and inserts a heading with the same text, as a client would that knows only
  // plain Yjs. Nothing but the text tells A that one has come from the other.
  noteFragment(other).delete(1);
  noteFragment(other).insert(1, [line]);
  change(a, 'two', typing(' AA'));
  applyUpdate(a.doc, encodeStateAsUpdate(other), 'REMOTE');
  // Compares with the caret sign, as the caret has to be behind the fresh words too.
  expect(shape(a.view)).toBe('p(one) h(two AA|) p(three)');
});

test.each(['before', 'after'])(
  'words of an earlier session that the host hands over %s the move',
  async when => {
    const [a, b] = await pair(...lines());
    change(a, 'two', heading);
    change(b, 'two', typing(' BBX'));
    change(b, null, backspace);
    const reopened = openShared();
    await started();
    // In one case the page has the heading before the kept words arrive, in the other it gets the
    // words first and then learns of the move.
    if (when === 'after') synchronize(a, reopened);
    applyKeptUpdate(reopened.doc, encodeStateAsUpdate(b.doc), {}, nobody);
    synchronize(a, reopened);
    expect(read(a)).toBe('p(one) h(two BB) p(three)');
  },
);

test.each<[string, [string, Change], [string, Change], string]>([
  ['a word', ['two', backspace], ['two', heading], 'p(one) h(tw) p(three)'],
  ['a word', ['two', backspace], ['t', enter], 'p(one) p(t) p(w) p(three)'],
  ['a line', ['two', deleteBlock], ['two', listItem], 'p(one) p(three)'],
])(
  '%s that one had deleted before closing the note stays so, though another moves it meanwhile',
  async (_what, [where, remove], [behind, move], expected) => {
    // The kept deletion must reach the moved copy whether the page hears of it before or after the
    // move.
    for (const when of ['before', 'after']) {
      const [a, b] = await pair(...lines());
      change(a, where, remove);
      change(b, behind, move);
      const [reopened, late] = [openShared(), openShared()];
      await started();
      if (when === 'after') synchronize(b, reopened);
      applyKeptUpdate(reopened.doc, encodeStateAsUpdate(a.doc), {}, nobody);
      synchronize(b, reopened, late);
      expect([read(b), read(reopened), read(late)]).toEqual([expected, expected, expected]);
    }
  },
);

test('what one had deleted before closing the note comes back when another undoes the same', async () => {
  const [a, b] = await pair(...lines());
  change(b, 'two', backspace);
  synchronize(a, b);
  const reopened = openShared();
  await started();
  applyKeptUpdate(reopened.doc, encodeStateAsUpdate(a.doc), {}, nobody);
  synchronize(b, reopened);
  // Undo writes the letter anew after the deletion that the kept note holds. That deletion is B's
  // own and already known, so applying it on the reopened page must not remove the new letter.
  history(b).undo();
  change(b, 'two', heading);
  synchronize(b, reopened);
  expect([read(b), read(reopened)]).toEqual(['p(one) h(two) p(three)', 'p(one) h(two) p(three)']);
});

test.each(['before', 'after'])(
  'a page that may only read writes nothing when somebody moves a line whose words all know, though the host hands them over %s that',
  async when => {
    const [a, b] = await pair(...lines());
    change(b, 'two', typing(' BB'));
    synchronize(a, b);
    change(a, 'two', heading);
    const reader = openShared();
    await started();
    // Set before anything arrives, so the page has no moment in which it could write.
    reader.view.setProps({ editable: () => false });
    if (when === 'after') synchronize(a, reader);
    applyKeptUpdate(reader.doc, encodeStateAsUpdate(b.doc), {}, nobody);
    synchronize(a, reader);
    expect(read(reader)).toBe('p(one) h(two BB) p(three)');
    // Yjs keeps an entry for each client that has written something. None for this page means that
    // it has really written nothing, not merely that the note reads right.
    expect(reader.doc.store.clients.has(reader.doc.clientID)).toBe(false);
  },
);

test.each(['before', 'after'])(
  'a word that one wrote, and deleted on a train, stays so, though another has brought it into a new line: the kept note comes %s that',
  async when => {
    const [a, b] = await pair(...lines());
    change(a, 'two', typing('A'));
    // Taken between typing and deleting: B gets the letter, while only the kept note knows that it
    // is gone.
    const sent = encodeStateAsUpdate(a.doc);
    change(a, null, backspace);
    change(b, 'two', heading);
    applyOthersUpdate(b.doc, sent, 'REMOTE', nobody);
    expect(read(b)).toBe('p(one) h(twoA) p(three)');
    const reopened = openShared();
    await started();
    if (when === 'after') synchronize(b, reopened);
    applyKeptUpdate(reopened.doc, encodeStateAsUpdate(a.doc), {}, nobody);
    // The heading holds a copy of the letter that B has made, so deleting the original is not
    // enough. The copy must go on both pages.
    synchronize(b, reopened);
    for (const client of [b, reopened]) expect(read(client)).toBe('p(one) h(two) p(three)');
  },
);

test('who closes the note finds the last words there again, though another has reshaped their line and left in the same moment', async () => {
  const [a, b] = await pair(...lines());
  change(a, 'two', typing(' AA'));
  change(b, 'two', heading);
  const [reopened, late] = [openShared(), openShared()];
  await started();
  reopened.view.setProps({ editable: () => false });
  // Only the service has heard of both.
  for (const { doc } of [a, b]) applyUpdate(reopened.doc, encodeStateAsUpdate(doc), 'REMOTE');
  expect(read(reopened)).toBe('p(one) h(two) p(three)');
  // Adds no content that the page lacks, but tells it that these words come from its own user's
  // kept note. They must then reach the shared document, as the late page reads them there, though
  // the view is still read-only.
  applyKeptUpdate(reopened.doc, encodeStateAsUpdate(a.doc), {}, nobody);
  synchronize(reopened, late);
  expect([read(reopened), read(late)]).toEqual(['p(one) h(two AA) p(three)', 'p(one) h(two AA) p(three)']);
});

test('what one has joined to a line can be shown, though another had deleted that line before sharing the note too', async () => {
  const a = openShared(lines(), [], 1, lines());
  await started();
  change(a, null, tr => tr.join(5));
  // B starts without the first line, to which A has joined the second. A's change therefore
  // reaches into a line that is gone on B's page.
  const b = openShared(lines().slice(1), [], 2, lines());
  await started();
  applyOthersUpdate(b.doc, encodeStateAsUpdate(a.doc), 'REMOTE', nobody);
  expect(pluginKeys.ySync.getState(b.view.state)!.binding!.isBehind).toBe(false);
});

test('a move whose deletion overtakes its record takes the fresh words along all the same', async () => {
  const [a, b] = await pair(...lines());
  change(a, 'one', typing('A'));
  change(a, 'two', heading);
  change(b, 'two', typing('B'));
  // The newest update comes first. Yjs holds back content whose predecessors from the same client
  // are missing, here the typed A, but deletes at once what it already has. B's line is thus gone
  // before the heading is known.
  for (const update of a.outbox.reverse()) applyUpdate(b.doc, update, 'REMOTE');
  expect(read(b)).toBe('p(oneA) h(twoB) p(three)');
});

test('records are no part of the note, and those that make no sense do no harm', async () => {
  const [a, b] = await pair(...lines());
  change(a, 'two', heading);
  synchronize(a, b);
  // The heading has just set off a move, yet a reader of the map finds no entry in it.
  expect(b.doc.getMap('moves').toJSON()).toEqual({});
  const other = new Doc({ gc: false });
  // Gives the client number used in the first two copies some real letters, so these get further
  // than the ones that are negative, broken, huge or no list at all.
  other.getText('noise').insert(0, 'abcd');
  const own = other.clientID;
  const copies = [[own, 2, 0, 2], [own, 0, 2, 2], [1, 0, 0, 1e15], 'text', [1, -1, 0.5]];
  for (const record of [null, { start: 0, copies, gone: 7, seen: [[]] }])
    other.getMap('moves').set('x', record);
  applyUpdate(a.doc, encodeStateAsUpdate(other), 'REMOTE');
  expect(read(a)).toBe('p(one) h(two) p(three)');
});

test('clients that know no records, and stored versions, read the note as it was written', async () => {
  const [a] = await pair(...lines());
  const xml = (doc: Doc) => noteFragment(doc).toString();
  const changes: [string, Change][] = [
    ['two', heading],
    ['th', enter],
    ['one', listItem],
    ['two', dragToEnd],
  ];
  // The text is kept along with each snapshot, so a restored version can be compared with what was
  // written at that moment and not with the final note.
  const versions = changes.map(([behind, make]) => {
    change(a, behind, make);
    return { version: snapshot(a.doc), written: xml(a.doc) };
  });
  // Restoring from a snapshot needs a document that still has its deleted items, so only the one
  // without garbage collection can be used for it below.
  const [keeping, collecting] = [new Doc({ gc: false }), new Doc()];
  for (const plain of [keeping, collecting]) {
    applyUpdate(plain, encodeStateAsUpdate(a.doc));
    expect(xml(plain)).toBe(xml(a.doc));
  }
  for (const { version, written } of versions) {
    const stored = createDocFromSnapshot(keeping, version);
    expect([xml(stored), stored.getMap('moves').size]).toEqual([written, 0]);
  }

  // A service that drops deleted items drops the records too.
  const late = openShared();
  await started();
  applyUpdate(late.doc, encodeStateAsUpdate(collecting), 'REMOTE');
  change(late, 'ree', listItem);
  synchronize(a, late);
  expect([read(a), read(late)]).toEqual(Array(2).fill('ul(li(p(one))) p(th) ul(li(p(ree))) h(two)'));
});

test('who makes a long note code, and lines again, leaves what another writes at its place', async () => {
  const texts = Array.from({ length: 1000 }, (_, i) => `line ${i}`);
  const [a, b] = await pair(...texts.map(text => p(text)));
  const replaceAll = (...blocks: Node[]) =>
    change(a, null, tr => tr.replaceWith(0, tr.doc.content.size, blocks));
  // The new blocks are made within functions, because the second replacement has to contain the
  // sign that the first round has added to the texts.
  for (const [index, make] of [
    [100, () => replaceAll(block('codeblock', schema.text(texts.join('\n'))))],
    [200, () => replaceAll(...texts.map(text => p(text)))],
  ] as const) {
    change(b, `line ${index}`, typing('!'));
    // A replaces the whole note without knowing of B's sign, which must then be found in one block
    // of a thousand lines, or in one of a thousand blocks.
    make();
    synchronize(a, b);
    texts[index] += '!';
    const { doc } = a.view.state;
    // Puts a line break between blocks, so the code block and the separate lines give the same
    // string.
    expect(doc.textBetween(0, doc.content.size, '\n')).toBe(texts.join('\n'));
  }
});

test('a format is taken back at once though another has pasted a long text into it', async () => {
  const [a, b] = await pair(p('one two'));
  change(a, null, tr => tr.addMark(1, 8, schema.marks.bold.create()));
  synchronize(a, b);
  // 150,000 letters typed inside the bold text, which take over its mark. Undoing A's format has
  // to clear them as well, though A wrote none of them.
  change(b, 'one', typing(' more'.repeat(30_000)));
  synchronize(a, b);
  const start = performance.now();
  history(a).undo();
  // It took longer with the square of the letters.
  expect(performance.now() - start).toBeLessThan(10_000);
  expect(boldIn(a)).toEqual([]);
});

test('many words that were replaced in a line with formats come back at once', async () => {
  const text = 'word, '.repeat(5000);
  const [a] = await pair(p(schema.text(text, [schema.marks.bold.create()]), schema.text(' end')));
  change(a, null, tr => {
    // Replaces each comma by two signs, from the last to the first, so the places still to come
    // don't shift. The letter at index "at" lies between at + 1 and at + 2, since the line's text
    // starts at 1.
    for (let at = text.lastIndexOf(','); at > 0; at = text.lastIndexOf(',', at - 1))
      tr.insertText(';;', at + 1, at + 2);
  });
  const start = performance.now();
  history(a).undo();
  // It took longer with the square of the words.
  expect(performance.now() - start).toBeLessThan(10_000);
  // One entry with the whole text shows that no replaced sign has come back without its mark.
  expect(boldIn(a)).toEqual([text]);
});

test.each([
  ['a line', ['你好，我是小明，今年十岁。']],
  ['short lines', ['今天，天气很好，我们去公园。', '你好，我是小明，今年十岁。']],
])('who replaces a sign everywhere in %s leaves what others write and delete there', async (_what, texts) => {
  const [a, b] = await pair(...texts.map(text => p(text)));
  // B writes and deletes between the signs that A replaces, so an edit that took the whole stretch
  // from first to last sign as new would lose both.
  change(b, '我是小', typing('李'));
  change(b, '今年', backspace);
  change(a, texts[0].slice(0, 2), tr => {
    const { doc } = tr;
    doc.descendants((node, pos) => {
      for (const { index } of node.text?.matchAll(/，/g) ?? [])
        tr.insertText(',', pos + index, pos + index + 1);
    });
  });
  synchronize(a, b);
  for (const page of [a, b]) expect(read(page)).toMatch(/p\(你好,我是小李明,今十岁。\)$/);
});
