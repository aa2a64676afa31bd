/*
 * Runs the commands by name in many kinds of place and checks rules that hold across them: a
 * read-only note stays as it is, a command without effect keeps redo, one undo takes a command
 * back, and earlier notes leave no trace. Single cases around these loops check what the host is
 * told. The page is initialised once and shared, so the tests open their notes anew, while `sent`
 * gathers the messages and is emptied before each test. The loops collect the names that break a
 * rule and compare the list with an empty one, so one failure shows them all.
 */
import { redoDepth, undo } from 'prosemirror-history';
import { Selection, TextSelection } from 'prosemirror-state';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { foldedBlockIds } from '../../base/blocks/foldedBlocks';
import { commandNames } from '../../base/commands/commandNames';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { markerPayload } from '../../base/schema/markerGroupFinder';
import { describeNote } from '../testing/describeNote';
import { places, values } from '../testing/everyPlace';
import { showSelection, silenceConsole } from '../testing/startPage';
import type { EditorMediator } from './EditorMediator';
import { entryObject } from './entryObject';

const page = globalThis as Record<string, any>;
/**
 * Read at each call, since `initializeKordo` puts another object in the place of `entryObject`.
 */
const vq = () => page.VQ as EditorMediator;
let sent: [name: string, info: any][] = [];
const told = () => sent.filter(([name]) => name === 'contentChanged').length;
const markup = () => JSON.parse(vq().queryCommandValue('content') as string).value;

beforeAll(() => {
  document.body.innerHTML =
    '<vq-note id="vq-note"></vq-note><vq-tools id="vq-tools"></vq-tools><vq-components id="vq-components"></vq-components>';
  // Set before the page is initialised, so that messages sent during the start find a receiver.
  page.noteEditor = { handlePageEvent: (name: string, info: string) => sent.push([name, JSON.parse(info)]) };
  page.VQ = entryObject;
  const config = { rte: { locale: 'en' }, env: { client: 'web' }, user: { userID: 7 } };
  // Given as a string, so the start goes through the parsing of the argument as well.
  entryObject.initializeKordo(JSON.stringify(config));
});
beforeEach(() => {
  // The handler pushes to whatever `sent` holds at the time, so a new array is enough to forget
  // the old messages.
  sent = [];
  silenceConsole();
});
afterAll(() => {
  delete page.noteEditor;
  delete page.VQ;
});

/** A note with every kind of place. */
function open(editable = true): void {
  vq().setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>a</div></vq-note>', editable } as any);
  markup();
}

/** By these the host hands over what belongs to the note, whoever may write in it, or says who may. */
const isHosts = (name: string) => ['content', 'resources', 'active'].includes(name);
const names = commandNames.filter(name => !isHosts(name));
/**
 * A command without an entry in `values` runs with undefined.
 */
const run = (name: string) => vq().execCommand(name, values[name] as never);

/** What is marked in a book while the note lies open for reading. */
const bringsPassage = (name: string) => ['tovrasil', 'updatepagenum'].includes(name);

/** These change how a reader sees the note. */
const changesView = (name: string) =>
  ['playaudio', 'attachmentstatuschanged', 'snapshotStart'].includes(name);

test.each(Object.entries(places))('no command changes a read-only note: %s', (_place, selection) => {
  open(false);
  const changed: string[] = [];
  // The commands that bring in a passage may write here, and have a test of their own below.
  for (const name of names.filter(name => !bringsPassage(name))) {
    const view = showSelection(selection);
    // The document is compared besides its markup, because a change may be missing from the
    // markup. The commands in `changesView` are excused from this second comparison, but not from
    // the first.
    const { doc } = view.state;
    const before = markup();
    run(name);
    // Others would get what no save holds, too.
    if (markup() !== before || !(view.state.doc.eq(doc) || changesView(name))) changed.push(name);
  }
  expect(changed).toEqual([]);
});

test('a passage that is marked in a book comes into a note that is only read, and is told', () => {
  open(false);
  vq().execCommand('tovrasil', { book: 'marked words', guid: 'p' } as never);
  vq().execCommand('updatepagenum', { guid: 'p', pageNum: 7 } as never);
  const { doc } = getEditorInstance()!.view.state;
  // Child 0 is the line `a` that was there before, so the passage has come in after it.
  expect(doc.child(1).textContent).toBe('marked words');
  expect(markerPayload(doc.child(1))).toMatchObject({ guid: 'p', pageNum: 7 });
  // Closing the note brings out what is still to be told. Two commands then make one
  // `contentChanged`.
  vq().cleanup();
  expect(told()).toBe(1);
});

test('what has become of a meeting and of a task shows in a note that is only read', () => {
  open();
  const view = showSelection(places['the last line']);
  vq().execCommand('updateWemeetBlock', { type: 'insert', guid: 'm', name: 'Old' } as never);
  // The meeting is inserted while the note may still be edited. From here on it is only read, and
  // both updates must get through all the same.
  vq().execCommand('active', false as never);
  vq().execCommand('updateWemeetBlock', { type: 'update', guid: 'm', name: 'New' } as never);
  vq().execCommand('deletedatetask', { guid: 't' } as never);
  const found: Record<string, any> = {};
  // Attributes are kept by type name, so of several nodes of one type the last counts.
  view.state.doc.descendants(({ type, attrs }) => {
    found[type.name] = attrs;
  });
  expect([found.wemeet.name, found.date.task]).toEqual(['New', null]);
});

test('the host hears of no formatting where there was none', () => {
  open(false);
  // The answer is the text `false`, not the boolean.
  expect(vq().execCommand('aiformatresult')).toBe('false');
  expect(sent.filter(([name]) => name === 'aiFormatingDone')).toEqual([]);
});

test('a read-only note is compared with all that was folded', () => {
  const heading = `<h2 style="other-props:${btoa('{"blockId":"b1"}')};">a</h2>`;
  const vqml = `<vq-note>${heading}<div>b</div></vq-note>`;
  vq().setup({ guid: 'g', title: 'T', vqml, editable: false, headingConfig: { folded: ['b1'] } } as any);
  markup();
  const folded = () => foldedBlockIds(getEditorInstance()!.view.state);
  // Makes sure that the heading was folded at first, as the empty list at the end would otherwise
  // prove nothing.
  expect(folded()).toEqual(['b1']);
  run('diffmode');
  expect(folded()).toEqual([]);
});

test.each(Object.entries(places))('what changes nothing leaves redo: %s', (_place, selection) => {
  open();
  const lost: string[] = [];
  for (const name of names) {
    const view = showSelection(selection);
    // Writing a letter and undoing it leaves one step to redo. A command that then changes nothing
    // must not clear it, though one that does change the note may.
    view.dispatch(view.state.tr.insertText('x', view.state.doc.content.size - 1));
    // The insertion may have moved or collapsed the selection, and the command is to run with that
    // of the place.
    view.dispatch(view.state.tr.setSelection(Selection.fromJSON(view.state.doc, selection.toJSON())));
    undo(view.state, view.dispatch);
    const before = markup();
    run(name);
    // `redo` is left out because using up that step is its work.
    if (name !== 'redo' && markup() === before && !redoDepth(view.state)) lost.push(name);
  }
  expect(lost).toEqual([]);
});

test.each(Object.entries(places))(
  'undo takes back a command, and nothing written before: %s',
  (place, selection) => {
    open();
    const lost: string[] = [];
    // A deletion goes on with the writing, as its key does, and code has steps of its own.
    const others = ['undo', 'delete', ...(place === 'code' ? ['paste'] : [])];
    for (const name of names.filter(name => !others.includes(name))) {
      const view = showSelection(selection);
      const { $to } = view.state.selection;
      // A letter is written right where the command will work. If history joined the two, one undo
      // would take the letter back as well, and the markup would differ from `before`.
      if ($to.parent.isTextblock) view.dispatch(view.state.tr.insertText('x', $to.pos));
      const before = markup();
      run(name);
      // Nothing was changed, so an undo here would take back the letter.
      if (markup() === before) continue;
      undo(view.state, view.dispatch);
      if (markup() !== before) lost.push(name);
    }
    expect(lost).toEqual([]);
  },
);

test('what was done in one note changes nothing that is done in the next', () => {
  // The clock stands still, so that a command that writes the date gives the same result in each
  // round.
  vi.setSystemTime(new Date('2026-01-02T03:04:05Z'));
  // The language of code is remembered.
  const others = ['codeblock', 'tovrasil'];
  const outcomes = (order: readonly string[]) => {
    const found: Record<string, string> = {};
    for (const place of ['a word', 'a table cell']) {
      open();
      for (const name of order) {
        const view = showSelection(places[place]);
        run(name);
        // Ids in UUID form are new each time: 8 digits, a hyphen and 27 more characters. They are
        // made alike before the notes are compared.
        const note = describeNote(view.state).replace(/[\da-f]{8}-[\da-f-]{27}/g, 'ID');
        // These two still run, so what they leave behind can reach the others, but their own
        // results aren't compared.
        if (!others.includes(name)) found[`${name} in ${place}`] = note;
      }
    }
    return found;
  };
  const before = outcomes(names);
  // The reversed round changes what comes before each command. The first order is then repeated,
  // so a difference can come just from something that outlasted its note.
  outcomes([...names].reverse());
  expect(outcomes(names)).toEqual(before);
  vi.useRealTimers();
});

test('a note that the host left in the middle of a screenshot leaves the next one as it was', () => {
  open();
  const looks = () => [document.body.className, vq().getStoreState().client.margin.note.top ?? 0];
  const before = looks();
  const cover = document.body.appendChild(document.createElement('vq-book-cover'));
  cover.style.top = '0px';
  for (const [name, value] of [['screenshotmode', { start: true }], ['snapshotStart']]) {
    vq().execCommand(name as string, value);
    // The command must have had an effect first, or the comparison after `open` would hold by
    // itself.
    expect(looks()).not.toEqual(before);
    // The next note is opened without ending the screenshot, which is the case in question.
    open();
    expect(looks()).toEqual(before);
  }
  cover.remove();
});

test('what changes nothing is not told', () => {
  open();
  // Each of these asks for what is there already: left alignment, a plain paragraph, and `a` in
  // place of `a`.
  for (const [name, value] of [['justifyleft'], ['heading', 'p'], ['replace', { keyword: 'a', target: 'a' }]])
    vq().execCommand(name as string, value as never);
  // Code is stored as its text alone.
  const { $from } = places.code;
  showSelection(TextSelection.create($from.doc, $from.pos, $from.pos + 2));
  vq().execCommand('bold');
  showSelection(places['a heading']);
  vq().execCommand('heading', 'h2' as never);
  vq().cleanup();
  expect(told()).toBe(0);
  open();
  // The counterpart: a real change is told once, so the count of 0 above isn't due to messages
  // that never arrive.
  vq().execCommand('justifyright');
  vq().cleanup();
  expect(told()).toBe(1);
});

test('an edit of the whole note is told, a note that is handed over is not', () => {
  const content = '<vq-note><div>new</div></vq-note>';
  for (const allowUndo of [true, false]) {
    open();
    // Emptied after opening, so that the second round doesn't count what the first has told.
    sent = [];
    vq().execCommand('content', { content, allowUndo } as never);
    vq().cleanup();
    expect(told()).toBe(allowUndo ? 1 : 0);
  }
});

test.each([
  [
    'it has painted',
    (dom: HTMLElement) => {
      // The selection changes between press and release, as it does when the user drags over text
      // to paint it.
      dom.dispatchEvent(new MouseEvent('mousedown'));
      vq().execCommand('selectall');
      document.dispatchEvent(new MouseEvent('mouseup'));
    },
  ],
  ['a right click', (dom: HTMLElement) => dom.dispatchEvent(new MouseEvent('contextmenu'))],
  ['the host ends it', () => vq().execCommand('formatpainter', 'cancelformatpainter' as never)],
  ['the note is closed', () => vq().cleanup()],
])('the host has Escape back when %s', async (_way, end) => {
  open();
  const view = showSelection(places['a word']);
  vq().execCommand('formatpainter', 'onetimeformat' as never);
  // The last message on the key counts. Before the first one this is undefined, which matches
  // neither expectation.
  const taken = () => sent.filter(([name]) => name === 'filterKeyDown').at(-1)?.[1];
  expect(taken()).toMatchObject({ esc: true });
  end(view.dom);
  // Polled, as the host need not hear of the end within the same turn.
  await expect.poll(taken).toMatchObject({ esc: false });
});
