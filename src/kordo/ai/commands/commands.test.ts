/*
 * Runs the assistant's commands on an editor view with a test gateway for the answers, then
 * compares the note's shape and what the host was told. The view, the gateway and the list of
 * messages are shared variables that are set up anew before each test, and the helpers read the
 * current view at the moment of the call. In the notes and the expected shapes, `|` marks the
 * caret or the two ends of a selection.
 */
import { undo, undoDepth } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { Plugin, Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setEditorInstance } from '../../base/editor/editorInstance';
import { HostNotifier } from '../../base/host/hostNotifier';
import { markerSummaryCodec } from '../../base/schema/markerSummaryCodec';
import { hideAIPopover, setNoteTitle } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { block, p, schema, shape } from '../../base/testing/noteView';
import { aiFeature } from '../aiFeature';
import { aiConfig } from '../context/scenarios';
import { openAnswerNote } from '../testing/openAnswerNote';
import { TestGateway, typingTurns } from '../testing/TestGateway';

let view: EditorView;
let gateway: TestGateway;
/**
 * Name and payload of each message in the order sent, so `told.at(-1)` is the latest.
 */
const told: [string, any][] = [];
const commands = aiFeature.commands!;

/**
 * The registered editor's own `execCommand` does nothing, so `placeinsertblock` leaves the caret
 * alone unless a test registers another editor.
 */
function open(...blocks: Node[]): void {
  view = openAnswerNote(blocks, [aiFeature]);
  setEditorInstance({ view, execCommand: () => true } as any);
}

const run = (name: keyof typeof commands, value?: unknown) =>
  commands[name]!.execCommand!({ name, value, state: view.state, dispatch: view.dispatch.bind(view), view });
/**
 * Without `dispatch` a command only says whether it could run.
 */
const can = (name: keyof typeof commands) => commands[name]!.execCommand!({ name, state: view.state, view });
const ask = (name: keyof typeof commands, value?: unknown) =>
  commands[name]!.queryCommandValue!({
    name,
    value,
    state: view.state,
    dispatch: view.dispatch.bind(view),
    view,
  });

beforeEach(() => {
  gateway = new TestGateway();
  told.length = 0;
  // `push` returns the new length, at least 1, so `send` answers true here.
  vi.spyOn(HostNotifier, 'send').mockImplementation((name, info) => !!told.push([name, info]));
  Object.assign(window, { VQ: { execCommand: run } });
  // The title lives in the store, which outlasts a single test.
  dispatchToStore(setNoteTitle('Untitled note'));
  open(p('|'));
});

afterEach(() => {
  // An open popover would stay in the store and make `canOpenAI` refuse in the next test.
  dispatchToStore(hideAIPopover());
  view.destroy();
  vi.restoreAllMocks();
});

/**
 * The type sits on the `td`, directly above the paragraph, which is where `isInTextCell` looks for
 * it.
 */
const cell = (type: string, text: string) =>
  block('smarttable', block('tr', block('td', { typeInfo: { type, data: {} } }, p(text))));

// A caret in a list item is at depth 3 (`ul`, `li`, `p`) and fails the rule that wants depth 1,
// while selected text passes at that depth. Tables are decided before that rule, and in a smart
// table the type of the cell decides.
test.each([
  ['a line', [p('a|')], true],
  ['a line of a list', [block('ul', block('li', p('a|')))], false],
  ['selected text of a list', [block('ul', block('li', p('|ab|')))], true],
  ['code', [block('codeblock', 'a|')], false],
  ['a table', [block('table', block('tr', block('td', p('a|'))))], true],
  ['a text cell', [cell('text', 'a|')], true],
  ['a number cell', [cell('number', '1|')], false],
  ['a passage of a book', [p({ summary: 'x' }, 'a|')], false],
] as const)('the assistant can be called in %s: %s', (_, blocks, expected) => {
  open(...blocks);
  expect(can('ai')).toBe(expected);
});

test('it opens for the line at the caret, once, and only where the host lets it', () => {
  open(p('so|me'), p('b'));
  expect(run('ai')).toBe(true);
  expect(shape(view)).toBe('p(|some|) p(b)');
  // The first paragraph opens at 0 and its four letters run from 1 to 5, so 5 is the end of the
  // selected line.
  expect(editorStore.getState().aiPopover).toMatchObject({ show: true, mode: 'selectedText', pos: 5 });
  // Refused because the popover is already shown.
  expect(run('ai')).toBe(false);
  run('aiClientEnable', { clientEnabled: false });
  expect(run('ai')).toBe(false);
  expect(told.at(-1)?.[0]).toBe('aiClientDisabled');
  expect(run('aiConfig', '{"helpMeWriteEnabled": false}')).toBe(true);
  // Text that does not parse is refused before anything is merged, so the helper stays switched
  // off.
  expect(run('aiConfig', '{')).toBe(false);
  expect(view.AIHelper).toBeUndefined();
  expect(run('aiContinue')).toBe(false);
});

test('the host continues an answer, which one step undoes', async () => {
  // There is no previous request yet, so there is nothing to continue.
  open(p('mine|'));
  expect(run('aiContinue')).toBe(false);
  run('aiInsertResult', {
    content: JSON.stringify({
      blockList: [{ safeMessageText: 'old', requestInfo: { requestId: 'r' } }, { safeMessageText: null }],
      prevRequestInfo: { requestId: 'r', scenarioName: 's', description: { input: 'ask', tone: 1 } },
    }),
    input: 'ask',
  });
  // The answer that was null adds no line, and the inserted blocks are left selected.
  expect(shape(view)).toBe('p(mine) p(|ask) p(old|)');
  // The last one was stopped before its first word.
  view.AIHelper!.aiWriteRecordList = ['old', ''].map(originMessageText => ({ originMessageText }) as any);
  // `makeRoom` works only when the caret is in an empty top-level line, so the note gets one at
  // its end.
  view.dispatch(view.state.tr.insert(view.state.doc.content.size, p()));
  setEditorInstance({
    view,
    execCommand(name: string) {
      if (name !== 'placeinsertblock') return;
      // One position before the end of the document is inside the last paragraph. Only the
      // selection moves; `makeRoom` gives up if the document itself changes here.
      const end = view.state.doc.content.size - 1;
      view.dispatch(
        view.state.tr.setSelection((view.state.selection.constructor as any).create(view.state.doc, end)),
      );
    },
  } as any);
  expect(run('aiContinue')).toBe(true);
  // Counted after the room is made. The answer has to join that step, so the depth must be the
  // same once it is complete.
  const steps = undoDepth(view.state);
  await gateway.say('one\n\ntwo\n\nthree\n\n- four');
  await vi.waitFor(() => expect(told.at(-1)?.[0]).toBe('aiStatusChange'));
  expect(told.at(-1)?.[1].status).toBe('complete');
  const { description, scenario_name } = gateway.sent('stream-v2')[0].body;
  expect(scenario_name).toBe('s-with-question');
  // `continueAfter` is "old" because the later record has no text and is passed over. The
  // comparison is of the JSON text, so the order of the keys counts too.
  expect(atob(description)).toBe('{"input":"ask","continueAfter":"old","tone":1}');
  expect(shape(view)).toBe('p(mine) p(ask) p(old) p(one) p(two) p(three) ul(li(p(four|)))');
  expect(undoDepth(view.state)).toBe(steps);
  // One undo removes the whole answer, list included, and leaves the empty line that the test
  // added itself.
  undo(view.state, view.dispatch);
  expect(shape(view).replace('|', '')).toBe('p(mine) p(ask) p(old) p()');

  run('aiContinue');
  await gateway.send('CONTENT', {}, 1004);
  // The status comes before the error, and both come from the single `writeError` event.
  expect(told.slice(-2)).toMatchObject([
    ['aiStatusChange', { status: 'error' }],
    ['aiError', { code: 1004 }],
  ]);
});

test('an answer that is undone while it grows stays away, and the host hears once that it has stopped', async () => {
  open(p('mine'), p('|'));
  // The least that `aiContinue` asks for: a previous request and one record.
  view.AIHelper!.prevRequestInfo = { requestId: 'r' };
  view.AIHelper!.aiWriteRecordList = [{ originMessageText: 'old' } as any];
  expect(run('aiContinue')).toBe(true);
  await gateway.send('CONTENT', { text: 'one\n\ntwo' });
  // The bracket stays open in the expected text because the caret can stand right behind the word.
  await vi.waitFor(() => expect(shape(view)).toContain('p(two'));
  undo(view.state, view.dispatch);
  await gateway.send('CONTENT', { text: ' and more' });
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject(['aiStatusChange', { status: 'stop' }]));
  run('aiStop');
  // Gives text that still waits to be typed the time to appear, where it would show in the shape
  // below.
  await typingTurns();
  expect(shape(view).replace('|', '')).toBe('p(mine) p()');
});

test('an answer is undone whole, though one has written in its line before it came', async () => {
  open(p('mine'), p('|'));
  run('aiRequest', { scenarioName: 's', description: { input: 'ask' } });
  // Typed after the request but before the first word arrives. The answer then starts below this
  // line, and the typing stays a step of its own, which the undo leaves in place.
  view.dispatch(view.state.tr.insertText('own'));
  await gateway.say('one\n\ntwo\n\nthree');
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject(['aiStatusChange', { status: 'complete' }]));
  expect(shape(view).replace('|', '')).toBe('p(mine) p(own) p(one) p(two) p(three)');
  undo(view.state, view.dispatch);
  expect(shape(view).replace('|', '')).toBe('p(mine) p(own)');
});

test('a page opens for an answer; what the host inserts meanwhile, and the caret of who writes in it, stay', async () => {
  expect(run('aiRequest', { scenarioName: 's', description: { input: 'ask' } })).toBe(true);
  await gateway.send('CONTENT', { text: 'one' });
  await vi.waitFor(() => expect(shape(view)).toBe('p(one|)'));
  const prevRequestInfo = { requestId: 'kept', scenarioName: 's' };
  // The writer is still at work, so the command leaves its request as it is and only inserts the
  // block. The rest of the answer must grow above "kept", not into it.
  run('aiInsertResult', { content: { blockList: [{ safeMessageText: 'kept' }], prevRequestInfo } });
  // Moving the caret away means that it must no longer be carried along with the answer.
  view.dispatch(view.state.tr.setSelection(Selection.atStart(view.state.doc)));
  await gateway.say('\n\ntwo\n\nthree');
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject(['aiStatusChange', { status: 'complete' }]));
  expect(shape(view)).toBe('p(|one) p(two) p(three) p(kept)');

  // The next question is another conversation: the host takes over what answers that.
  run('aiRequest', { scenarioName: 's', description: { input: 'ask' } });
  await gateway.say('four');
  await vi.waitFor(() => expect(shape(view)).toContain('four'));
  // Only the new answer is listed; "one" and "kept" belong to the conversation before.
  expect(ask('aiWriteResult')).toMatchObject({ blockList: [{ originMessageText: 'four' }] });
});

test('the rest of an answer never goes into the next note', async () => {
  view.AIHelper!.request({ writeToView: true });
  await gateway.send('CONTENT', { text: 'a long answer to one note' });
  // Takes every plugin away while much of the answer has arrived but is not typed yet.
  view.updateState(view.state.reconfigure({ plugins: [] }));
  const before = view.state.doc;
  await typingTurns();
  // `toBe` compares identity: not one step may have touched the document.
  expect(view.state.doc).toBe(before);
});

test('a growing answer, and the panel, stay while the note becomes a shared one', async () => {
  // ProseMirror destroys and rebuilds all plugin views when the list of plugins changes, even if
  // the old plugins are still in it. The writer and the panel have to outlast that.
  const addPlugin = () =>
    view.updateState(view.state.reconfigure({ plugins: [...view.state.plugins, new Plugin({})] }));
  run('aiRequest', { scenarioName: 's', description: { input: 'ask' } });
  await gateway.send('CONTENT', { text: 'one' });
  await vi.waitFor(() => expect(shape(view)).toBe('p(one|)'));
  addPlugin();
  await gateway.say(' two');
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject(['aiStatusChange', { status: 'complete' }]));
  expect(shape(view)).toBe('p(one two|)');

  expect(run('ai')).toBe(true);
  addPlugin();
  expect(editorStore.getState().aiPopover.show).toBe(true);
});

test('a request of the host carries what its scenario works on', () => {
  aiConfig().scenario = { make: { type: 3 }, shorten: { type: 1 }, rewrite: { type: 2 } };
  open(p('one'), p('two|'));
  dispatchToStore(setNoteTitle('My title'));
  // Creating with nothing selected sends no text of the note.
  expect(ask('aiRequestParams', { scenarioName: 'make' })).toEqual({});
  // The caret is at the end, so the text before it is the whole note, with the title as its first
  // line.
  expect(ask('aiRequestParams', { scenarioName: 'shorten' })).toEqual({ input: 'My title\none\ntwo' });
  expect(ask('aiRequestParams', { scenarioName: 'rewrite' })).toEqual({ input: 'My title\none\ntwo' });
  open(p('|'));
  // The note is empty, but its title already counts as content.
  expect(ask('aiMenu')).toBe('aiHasContentMenu');
  dispatchToStore(hideAIPopover());
  // This title is treated as none, so the same empty note now gets the other menu.
  dispatchToStore(setNoteTitle('无标题'));
  expect(ask('aiMenu')).toBe('aiNoContentMenu');
});

const bold = (text: string) => schema.text(text, [schema.marks.bold.create()]);
/**
 * The indent that formatting gives a plain line: eight non-breaking spaces.
 */
const blanks = '\u00a0'.repeat(8);
const marked = (kind: string) => ({ summary: markerSummaryCodec.encode({ [kind]: { guid: 'g' } }) });
/**
 * Non-breaking spaces are shown as `_`, which tells the blanks that were added from ordinary ones
 * that were there before.
 */
const formatted = () => shape(view, 'level').replace('|', '').replaceAll('\u00a0', '_');

// The indent is filled up or cut to eight: three blanks get five more, and twelve become eight. A
// bold line of one letter turns into a heading, one of 31 letters does not, and beside numbered
// lines the bold "e" stays a paragraph too. Empty lines between the others go, but a note that is
// just one empty line keeps it.
test.each([
  [
    'numbered lines',
    [p('一、a'), p('1. b'), p('1.1 c'), p('1.1.1 d'), p(bold('e')), p(), p('f')],
    'h level=1(一、a) h level=2(1. b) h level=2(1.1 c) h level=3(1.1.1 d) p(________e) p(________f)',
  ],
  ['short bold lines', [p(bold('a')), p(bold('b'.repeat(31)))], `h level=1(a) p(________${'b'.repeat(31)})`],
  ['lines that are indented', [p('   a'), p(`${' '.repeat(12)}b`)], 'p(_____   a) p(        b)'],
  [
    'no passage of a book, nor the line for thoughts on it',
    [p(marked('bookFragment'), '1. a'), p(marked('userExperience')), p('b')],
    'p(1. a) p() p(________b)',
  ],
  ['an empty note', [p()], 'p()'],
])('formatting tidies %s, and one step undoes it', (_, blocks, expected) => {
  open(...blocks);
  const before = view.state.doc;
  run('aiformatresult');
  expect(formatted()).toBe(expected);
  expect(told.at(-1)?.[0]).toBe('aiFormatingDone');
  undo(view.state, view.dispatch);
  // Undo builds a new document, so this compares content and not identity.
  expect(view.state.doc.eq(before)).toBe(true);
});

test('the blanks before large, underlined words are large, and not underlined', () => {
  const { fontsize, underline } = schema.marks;
  open(p(schema.text('a', [fontsize.create({ value: 20 }), underline.create()])));
  run('aiformatresult');
  const line = view.state.doc.firstChild!;
  // The line ends up in two pieces: first the blanks, with the size alone, then the letter with
  // both marks.
  expect(line.children.map(({ marks }) => marks.map(({ type }) => type.name))).toEqual([
    ['fontsize'],
    ['fontsize', 'underline'],
  ]);
});

test('formatting leaves the empty line in which one is about to write', () => {
  open(p('a'), p(), p('|'), p('b'));
  // The focus is what spares the third line; the empty one above it is removed all the same.
  view.focus();
  run('aiformatresult');
  expect(shape(view).replace(/\u00a0/g, '')).toBe('p(a) p(|) p(b)');
});

test('a check box stands behind its blanks, however often the note is formatted', () => {
  open(p(schema.nodes.todo.create(), 'a'));
  run('aiformatresult');
  // The second run must find the indent already there and not add another eight blanks.
  run('aiformatresult');
  expect(view.state.doc.firstChild?.textContent).toBe(`\u200b${blanks}a`);
});

test('the host reads the lines that can be formatted', () => {
  open(p('a ', bold('b')), block('ul', block('li', p('no'))), p('c'));
  // The answer is JSON whose `value` is again JSON text, hence the second parse below. The list is
  // skipped and not counted, so "c" has the id 1 though it is the third block.
  const answer = JSON.parse(ask('aiformatrequest') as string);
  expect(answer).toMatchObject({ success: true, hasTitle: false, isEmpty: false });
  expect(JSON.parse(answer.value)).toEqual([
    { block_id: 0, plain_text: 'a <b>b</b>' },
    { block_id: 1, plain_text: 'c' },
  ]);
});

// Whatever the user typed must survive the notice: words on a line of their own stay there, and
// words typed into the notice move to a line below the answer.
test.each([
  ['nothing', '', 'p(mine) p(new|) p(last)'],
  ['nothing, below a single line', '', 'p(mine) p(new|)'],
  ['a line below it', '\nown', 'p(mine) p(new|) p(own) p(last)'],
  ['words in it', 'own', 'p(mine) p(new|) p(own) p(last)'],
])('the next answer takes the place of a notice to which the user added %s', async (_, typed, expected) => {
  open(p('mine|'), ...(expected.endsWith('p(last)') ? [p('last')] : []));
  const writer = view.AIHelper!;
  // The list of records is empty here, so only this code lets `aiContinue` run.
  writer.prevRequestInfo = { requestId: 'refused', errorCode: 6403 };
  writer._undoAIBlock('refused');
  // Splitting the line first puts the words below the notice; without the split they go into it.
  if (typed.startsWith('\n')) view.dispatch(view.state.tr.split(view.state.selection.from));
  if (typed) view.dispatch(view.state.tr.insertText(typed.trim()));
  expect(run('aiContinue')).toBe(true);
  await gateway.say('new');
  await vi.waitFor(() => expect(told.at(-1)?.[0]).toBe('aiStatusChange'));
  expect(shape(view)).toBe(expected);
});

/** The texts of the note's lines, with "no" for the notice of a refusal. */
const lines = () => view.state.doc.children.map(({ textContent }) => textContent.replace(/^Your .*/, 'no'));

async function askInVain(): Promise<void> {
  // Emptied first, or the wait below would be satisfied at once by the `aiError` of an earlier
  // round.
  told.length = 0;
  run('aiRequest', { scenarioName: 's', description: { input: 'ask' } });
  await gateway.send('EXCEPTION', {}, 6403);
  await vi.waitFor(() => expect(told.at(-1)?.[0]).toBe('aiError'));
}

test('each refusal stands where it was asked for, and the next answer takes the place of the last one', async () => {
  open(p('a|'), p('b'));
  for (const expected of [
    ['a', 'no', 'b'],
    ['a', 'no', 'b', 'no'],
  ]) {
    await askInVain();
    expect(lines()).toEqual(expected);
    // Moves the caret into the last line, so the second refusal is asked for below "b" and not
    // below "a".
    view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
  }
  expect(run('aiContinue')).toBe(true);
  await gateway.say('new');
  await vi.waitFor(() => expect(told.at(-1)?.[0]).toBe('aiStatusChange'));
  // Only the notice of the latest request gives way; the first one stays.
  expect(lines()).toEqual(['a', 'no', 'b', 'new']);
});

test('a refusal stands where it was asked for, also above one that an earlier visit has left', async () => {
  // Carries the text of the first round's notice into the second note, where it is an ordinary
  // paragraph that no request of that view has made.
  let left = 'b';
  for (const expected of [
    ['a', 'no', 'b'],
    ['a', 'no', 'no'],
  ]) {
    open(p('a|'), p(left));
    await askInVain();
    left = view.state.doc.child(1).textContent;
    expect(lines()).toEqual(expected);
  }
  // The caret is in the second block, the new notice, and not in the older one below it.
  expect(view.state.selection.$from.index(0)).toBe(1);
  // Nor does an answer take the place of that one, once the new one is deleted.
  const { tr, selection } = view.state;
  // `tr.doc` is read after `tr.delete` has run, so the selection is made in the shortened
  // document, in line "a".
  view.dispatch(
    tr.delete(selection.$from.before(), selection.$from.after()).setSelection(Selection.atStart(tr.doc)),
  );
  expect(run('aiContinue')).toBe(true);
  await gateway.say('new');
  await vi.waitFor(() => expect(told.at(-1)?.[0]).toBe('aiStatusChange'));
  // The notice of the last request is gone, so room is made below the caret, and the older notice
  // is left alone.
  expect(lines()).toEqual(['a', 'new', 'no']);
});
