/*
 * Drives an AIWriter with a test gateway and checks the events it sends, the records it keeps and
 * the note it writes in. `open` builds a note and a writer for it, `gateway.send` feeds the answer
 * piece by piece, and `until` waits for the event that a test depends on. Streams and their
 * failures come first, then answers that grow while somebody edits the note, then `insert` and
 * `replace`, which put a parsed answer there in one go. Notes are compared as the text that
 * `shape` makes of them, where a bar marks an end of the selection. The gateway, view, writer and
 * event list are shared variables that are set anew before each test; a test that calls `open`
 * itself replaces the last three.
 */
import { undo, undoDepth } from 'prosemirror-history';
import type { Mark, Node } from 'prosemirror-model';
import { NodeSelection, Plugin, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { followChange } from '../../base/document/keptRanges';
import { markerSummaryCodec } from '../../base/schema/markerSummaryCodec';
import { editorStore } from '../../base/store/editorStore';
import { block, p, schema, shape } from '../../base/testing/noteView';
import { parseAIMarkdownResult } from '../answer/parseAIMarkdownResult';
import { claimReshapedBlocks } from '../growing/claimReshapedBlocks';
import { releaseSplitBlocks } from '../growing/releaseSplitBlocks';
import { replaceDifference } from '../growing/replaceDifference';
import { openAnswerNote } from '../testing/openAnswerNote';
import { TestGateway, typingTurns } from '../testing/TestGateway';
import { AIWriter } from './AIWriter';
import { EventStreamReader } from './EventStream';

/**
 * Made before the note and its writer in `beforeEach`, and kept when a test opens another note, so
 * one gateway may serve several writers in turn.
 */
let gateway: TestGateway;
let view: EditorView;
let writer: AIWriter;
/**
 * Name and payload in the order in which they were sent. Tests read it by position as well as by
 * name, so the order counts.
 */
let events: [string, any][];

/**
 * Bars in the text of the blocks say where the selection begins and ends: "ab|" puts the caret
 * behind "ab". The writer must be made after the view, as it takes that for its note.
 */
function open(...blocks: Node[]): void {
  view = openAnswerNote(blocks);
  writer = new AIWriter(view);
  // A new array, not an emptied one. The listeners below look up the variable when they are
  // called, so an older writer that still runs would report into the new list. Tests that open
  // several notes therefore end or stop the answer of one before they open the next.
  events = [];
  for (const name of ['writeStart', 'writing', 'writeComplete', 'writeError'])
    writer.on(name, payload => events.push([name, payload]));
}

// The writer keeps lists in local storage, which would otherwise go over from one test to the
// next. The note with "ab" is for tests that only look at events; those that look at the text open
// their own.
beforeEach(() => {
  localStorage.clear();
  gateway = new TestGateway();
  open(p('ab|'));
});

// Only the writer that was opened last is stopped here. Restoring the mocks gives back the real
// clock, the visibility of the document and the editor's configuration, which several tests
// replace and do not restore themselves.
afterEach(() => {
  writer.stop();
  vi.restoreAllMocks();
});

/**
 * Read anew at each call, since the list grows while a test waits.
 */
const names = () => events.map(([name]) => name);
/**
 * Looks at all events since the note was opened, so one of that name from an earlier answer
 * satisfies it at once. A test that needs the second of a kind has to count instead, as the one
 * about streams that break off does with its two errors.
 */
const until = (name: string) => vi.waitFor(() => expect(names()).toContain(name));
/** A piece of the answer, as it comes. */
const tell = (event: string, data: object = {}, code = 8200) =>
  writer.eventSource!.trigger(event, { data: JSON.stringify({ event, status: { code }, data }) });
/** Asks for an answer in the note, and waits until its first piece is shown. */
async function begin(text: string, shown: string | RegExp): Promise<void> {
  // Without `writeToView` an answer only shows in events and records. With it, the answer grows at
  // the caret, which is what the tests of growing answers need.
  writer.request({ writeToView: true });
  await gateway.send('CONTENT', { text });
  // Letters are typed over several turns, so the note is polled until it fits. A string need only
  // occur somewhere in the shape, while a pattern with both anchors demands the whole of it. An
  // edit made after this finds the answer at a known length, which is what lets tests give
  // positions as numbers.
  await vi.waitFor(() => expect(shape(view)).toMatch(shown));
}
/**
 * The codes in the order they were reported, so that comparing with a list proves both which
 * errors came and that none came twice.
 */
const errors = () => events.filter(([name]) => name === 'writeError').map(([, { code }]) => code);

test('the stream is cut into its events wherever its pieces end', () => {
  // Holds the awkward parts of the format at once: lines that end in two characters, data spread
  // over two lines, a comment that must be skipped, and an event without a name or a blank behind
  // its colon. The two data lines are joined by a line break, and the nameless event is called
  // "message".
  const source = 'event: CONTENT\r\ndata: {"a":\r\ndata: 1}\r\n\r\n: note\r\ndata:2\r\n\r\n';
  // Sizes from 1 to 8 put the cuts in different places, with size 1 cutting between the two
  // characters of each line end and within each field name. A new reader for each size keeps a
  // rest of one run out of the next.
  for (let size = 1; size < 9; size++) {
    const seen: string[] = [];
    const reader = new EventStreamReader((event, data) => seen.push(`${event}=${data}`));
    for (let at = 0; at < source.length; at += size) reader.push(source.slice(at, at + size));
    expect(seen).toEqual(['CONTENT={"a":\n1}', 'message=2']);
  }
});

// Covers a request from its body to its record: where the token goes, how the text is typed, what
// is starred out and which parts reach the last event.
test('asks with the token in its place, and types the answer in growing pieces', async () => {
  // No turn is late, however busy the machine is.
  vi.spyOn(performance, 'now').mockReturnValue(0);
  writer.request({ scenarioName: 'write', description: { input: '你好' }, meta: { status: 'initial' } });
  // The blocked word has one entry, and one letter is starred: "Hello" is shown as "He*lo", with
  // its second "l" left alone. The record further down still holds "Hello", so the stars belong to
  // what is shown, not to what is kept.
  await gateway.send('CONTENT', { text: 'Hello', blocked_words: [{ matchItem: 'l' }] });
  await gateway.send('AI_GENERATE_QUESTION', { text: 'Why?' });
  await gateway.send('DONE', null);
  await until('writeComplete');

  expect(errors()).toEqual([]);
  const [{ address, options, body }] = gateway.sent('stream-v2');
  expect(address).toBe('https://notes.test/third/ai-gateway/text-completion-stream-v2');
  // Comparing the keys as a list checks their order too, and that nothing else is sent. The `meta`
  // of the request is missing here on purpose: it stays with the writer and comes back in the last
  // event.
  expect(Object.keys(body)).toEqual(['app_type', 'request_id', 'scenario_name', 'description', 'auth']);
  expect([body.scenario_name, body.description, options.credentials]).toEqual([
    'write-with-question',
    'eyJpbnB1dCI6IuS9oOWlvSJ9',
    'omit',
  ]);
  // The counter takes the token in a header, whereas the stream has it in the body as `auth`.
  expect(gateway.sent('user-request-counter')[0].options.headers.auth).toBe('secret');

  const typed = events.filter(([name]) => name === 'writing').map(([, { task }]) => task.safeMessageText);
  // With the clock standing still, two letters are added per turn: 0, 2, 4 and then 5, as no more
  // are left. The whole text is told again twice after that, so a listener must bear hearing the
  // same text more than once.
  expect(typed).toEqual(['', 'He', 'He*l', 'He*lo', 'He*lo', 'He*lo']);
  expect(events.at(-1)).toEqual([
    'writeComplete',
    { requestId: body.request_id, safeMessageText: 'He*lo', meta: { status: 'initial' } },
  ]);
  // The question came as an event of its own after the text, and is kept beside it rather than in
  // it.
  expect(writer.aiWriteRecordList[0]).toMatchObject({
    originMessageText: 'Hello',
    questionList: ['Why?'],
    status: 3,
  });
});

// While a stream is still open, another request is turned down with 409 and the first one goes on.
// Once that is stopped, the next request is taken.
test('a second request waits for the first to end; stopping ends it at once', async () => {
  writer.request({});
  await gateway.send('CONTENT', { text: 'a long answer' });
  writer.request({});
  expect(errors()).toEqual([409]);
  writer.stop(false, false);
  const { length } = events;
  // The stream may already be closed by the stop, in which case sending fails; that is no failure
  // of the test. What matters is that a late piece adds no event, which is why the events were
  // counted before.
  await gateway.send('CONTENT', { text: 'more' }).catch(() => {});
  // Lets the turns of typing go by that a forgotten timer would use. Without this wait the count
  // below would hold even if typing went on.
  await typingTurns();
  expect(events).toHaveLength(length);
  expect(writer.aiWriteRecordList).toHaveLength(1);
  writer.request({});
  // Still the one error from before: the third request was not refused, so the stop has freed the
  // writer.
  expect(errors()).toEqual([409]);
});

// A code with a message of its own gets that, and 9999 gets the general one about maintenance.
test.each([
  [1004, 'AI request usage exceeded limit'],
  [9999, 'Service is being maintained, please try again later.'],
])('a refusal with code %i has its message', async (code, message) => {
  writer.request({});
  // A refusal comes in the stream like any piece of text, and is told apart by the code in its
  // status, not by the name of the event or the status of the response.
  await gateway.send('CONTENT', {}, code);
  await until('writeError');
  expect(events.find(([name]) => name === 'writeError')?.[1]).toMatchObject({ code, message });
  expect(writer.prevRequestInfo?.errorCode).toBe(code);
});

// Two ways to fail end in the same code 500: a response with status 503, and a stream that closes
// without DONE.
test('a stream that fails or breaks off is reported once, and leaves all that has come of the answer', async () => {
  gateway.answers['stream-v2'] = () => new Response('', { status: 503 });
  writer.request({});
  await until('writeError');
  writer.stop();
  // From here on the gateway's own answer is used again, so that the second request gets a stream
  // that can be fed.
  delete gateway.answers['stream-v2'];
  // As who shows the answer does.
  writer.on('writeError', () => writer.stop(false, false));
  // 11 letters 200 times make 2200, too many to be typed by the time the stream ends. So the
  // record can only hold all of them if it is filled from what has come, not from what has been
  // shown.
  const text = 'half of it '.repeat(200);
  writer.request({});
  await gateway.send('CONTENT', { text });
  gateway.end();
  // One 500 for each of the two requests. A third entry would mean that the closed stream and the
  // stop in the listener had both been reported.
  await vi.waitFor(() => expect(errors()).toEqual([500, 500]));
  expect(writer.aiWriteRecordList.at(-1)?.originMessageText).toBe(text);
});

test('silence ends in a time-out, before the first word and after it', async () => {
  // Only the timers are faked, so that minutes can pass at once. Pieces are given with `tell`,
  // which hands them straight to the event source and needs no waiting between them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  try {
    writer.request({});
    // Two minutes without a first word are enough for a time-out. Once a piece has come, 90
    // seconds without another are, as the second half shows; the wait starts anew with the second
    // request.
    vi.advanceTimersByTime(120_000);
    expect(errors()).toEqual([504]);
    // The source is let go with the time-out, which leaves the writer free for the request that
    // follows.
    expect(writer.eventSource).toBeNull();
    writer.request({});
    tell('CONTENT', { text: 'half' });
    vi.advanceTimersByTime(90_000);
    expect(errors()).toEqual([504, 504]);
  } finally {
    vi.useRealTimers();
  }
});

// Each row ends the same half answer in another way, and all must put out the timers that watch
// for silence. If one were left running, an error for a time-out would follow an answer that is
// already over.
test.each<[string, () => unknown]>([
  ['it was whole', () => tell('DONE')],
  ['its last piece said so', () => tell('CONTENT', { text: 'end', finish_reason: 'stop' })],
  ['it was stopped', () => writer.stop()],
  ['the rest was refused', () => tell('CONTENT', {}, 9999)],
  ['the connection broke off', () => writer.eventSource!.trigger('error', { status: 0 })],
])('once an answer has ended, nothing is told of it later: %s', (_, end) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  try {
    writer.request({});
    tell('CONTENT', { text: 'half' });
    end();
    // One second for what rightly comes after the end, such as letters still to be typed and the
    // last event. Only what comes later than that is counted.
    vi.advanceTimersByTime(1000);
    const { length } = events;
    // Ten minutes are well beyond both waits of the test above, 120 and 90 seconds, so a timer
    // that was left would have fired.
    vi.advanceTimersByTime(600_000);
    expect(events.slice(length)).toEqual([]);
  } finally {
    vi.useRealTimers();
  }
});

// The writer of the note keeps caret and undo steps while the answer grows above. Both depend on
// the answer's changes being kept out of the history.
test('an answer grows in the note without steps to undo, and leaves the writer alone', async () => {
  open(p('|'), p('own text'));
  await begin('- one\n- two\n\npara\n\nmore', /^ul\(li\(p\(one\)\).*p\(own text\)$/);
  // The closing edge of the last block takes one position, so one less than the size of the
  // document is the end of "own text". It must be read now: the answer above has already moved
  // that line.
  const end = view.state.doc.content.size - 1;
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, end)).insertText('!'));
  await gateway.send('CONTENT', { text: ' to come' });
  await gateway.send('DONE');
  await until('writeComplete');
  expect(shape(view)).toBe('ul(li(p(one)) li(p(two))) p(para) p(more to come) p(own text!|)');
  // The one step is the "!" that was typed by hand. The list and lines of the answer, which came
  // in several changes, add none.
  expect(undoDepth(view.state)).toBe(1);

  // The answer is found by the id of its request, not by the selection, which was in "own text"
  // until now. Selecting starts in its first block, and clearing removes its blocks and nothing
  // else.
  writer.selectAIWriteBlock(writer.requestId!);
  expect(view.state.selection.$from.parent.textContent).toBe('one');
  writer.clearAIBlock();
  expect(shape(view).replace('|', '')).toBe('p(own text!)');
});

test.each([
  ['below', 'p(first words) p(own text!|)'],
  ['in its line', 'p(!|) p(first words) p(own text)'],
])('who writes %s before the first words of an answer goes on there', async (where, expected) => {
  // Both codes are tried because the first change to the note comes either way, as words or as a
  // notice. Neither may pull the caret away from the "!".
  for (const code of [8200, 6403]) {
    open(p('|'), p('own text'));
    writer.request({ writeToView: true });
    // A piece without text: the request is under way, but there is nothing to show yet. This is
    // the moment in which somebody may already write in the place meant for the answer.
    await gateway.send('CONTENT');
    const { tr, doc } = view.state;
    // Position 1 is inside the empty first line where the answer was asked for. Written in, that
    // line belongs to its writer, and the answer takes a new one below it.
    const caret = where === 'below' ? doc.content.size - 1 : 1;
    view.dispatch(tr.setSelection(TextSelection.create(doc, caret)).insertText('!'));
    await gateway.send('CONTENT', { text: 'first words' }, code);
    if (code === 8200) await vi.waitFor(() => expect(shape(view)).toBe(expected));
    else {
      await until('writeError');
      expect(shape(view)).toMatch(/!\|/);
    }
    // The next round opens another writer, and the clean-up after the test would only reach that
    // one.
    writer.stop();
  }
});

/**
 * A table of one row, with a cell for each text.
 */
const table = (...cells: string[]) => block('table', block('tr', ...cells.map(text => block('td', p(text)))));
/**
 * Takes blocks rather than a text, unlike `list` further down, so that an item can be empty or
 * hold several.
 */
const item = (...content: Node[]) => block('li', ...content);

test.each<[string, Node[]]>([
  ['the note', [p('a'), p(), p('b')]],
  ['a list', [block('ul', item(p('a')), item(p()), item(p('b')), block('ul', item(p()), item(p('c'))))]],
  ['a table', [table('a', '', 'b'), p('c')]],
  ['a quote', [block('blockquote', p('a'), p(), p('b'))]],
  ['a callout', [block('callout', p('a'), p(), p('b'))]],
])('an answer that is asked for anywhere in %s takes nobody’s words', async (_, blocks) => {
  open(...blocks);
  const words = view.state.doc.textContent;
  const places: number[] = [];
  view.state.doc.descendants((node, pos) => {
    // The first position inside each block that holds text. Containers such as lists and cells are
    // passed over, as a caret can't stand in them directly.
    if (node.isTextblock) places.push(pos + 1);
  });
  for (const place of places) {
    // A new note for each place, since the answer before it has changed the positions as well as
    // the words.
    open(...blocks);
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, place)));
    writer.request({ writeToView: true });
    await gateway.say('1\n\n2');
    await until('writeComplete');
    // The two lines of the answer come out as "12" when the text of the note is joined up. The
    // note itself has no digits, so taking that out leaves exactly the old words, wherever the
    // answer went. The place is named to tell which round failed.
    expect(view.state.doc.textContent.replace('12', ''), `at ${place}`).toBe(words);
  }
});

const longText = (letter: string) => letter.repeat(2000);

// The stream of the first answer is over here and only its typing goes on, so the next request is
// taken, unlike one that comes while a stream is open.
test('a long answer is whole though the next is asked for while it is typed; one that was stopped stays as it is', async () => {
  open(p('|'));
  writer.request({ writeToView: true });
  await gateway.say(longText('a'));
  writer.request({ writeToView: true });
  // Nothing is awaited between the request and this line. So the rest of the first answer must be
  // written within the call itself, before the second one begins.
  expect(view.state.doc.textContent).toBe(longText('a'));
  await gateway.say(longText('b'));
  writer.stop(false, false);
  const stopped = view.state.doc.textContent;
  // 2000 letters of the first answer and fewer than 2000 of the second. This proves that the stop
  // came amid the typing; otherwise the last check would say nothing about an answer cut short.
  expect(stopped.length).toBeLessThan(4000);
  writer.request({ writeToView: true });
  await gateway.say('c');
  await until('writeComplete');
  expect(view.state.doc.textContent).toBe(`${stopped}c`);
});

test('signs that make nothing bold are there once the answer is whole; where it stops, bold words are closed', async () => {
  open(p('|'));
  // What the note shows, and what the record of the last answer holds. The two differ where signs
  // of markdown have been read as a format.
  const ends = () => [view.state.doc.textContent, writer.aiWriteRecordList.at(-1)?.originMessageText];
  // While more may come, the two stars could still open bold words, so they are not shown. When
  // DONE comes without a closing pair, they turn out to be plain text and appear in the note.
  await begin('Pass **kwargs', /Pass kwargs/);
  await gateway.send('DONE');
  await until('writeComplete');
  expect(ends()).toEqual(['Pass **kwargs', 'Pass **kwargs']);

  open(p('|'));
  await begin('Pass **on', /Pass on/);
  writer.stop(false, false);
  // After a stop nothing more can close the bold words. The record gets the missing stars, so that
  // it reads the same way as the note when it is parsed again.
  expect(ends()).toEqual(['Pass on', 'Pass **on**']);
});

// Browsers slow down timers in hidden windows, so a few letters a turn would take very long.
test('a hidden window, whose timers are slow, types an answer in few steps', async () => {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  open(p('|'));
  writer.request({ writeToView: true });
  await gateway.say(longText('a'));
  await until('writeComplete');
  expect(view.state.doc.textContent).toBe(longText('a'));
  // Counts all events, the first and the last included: 2000 letters are typed in a handful of
  // turns.
  expect(events.length).toBeLessThan(9);
});

// The numbers are the setting for the interval, the milliseconds by which the clock moves at each
// reading, and the letters of the answer. In the first row the clock runs far ahead of the
// interval, in the second it keeps step with it.
test.each([
  ['a slow device types as many letters in a second as any other', 1, 200, 200],
  ['a host may have the letters come slowly', 50, 50, 20],
])('%s', async (_, writingInterval, turn, letters) => {
  open(p('|'));
  const { artificialIntelligence, ...config } = editorConfig.getConfig();
  // A copy of the real configuration with one setting changed, so that the rest of the editor goes
  // on as usual.
  vi.spyOn(editorConfig, 'getConfig').mockReturnValue({
    ...config,
    artificialIntelligence: { ...artificialIntelligence, writingInterval },
  });
  let time = 0;
  // Time passes by reading the clock and not by waiting, so the count of turns does not depend on
  // the machine.
  vi.spyOn(performance, 'now').mockImplementation(() => {
    time += turn;
    return time;
  });
  writer.request({ writeToView: true });
  await gateway.say('a'.repeat(letters));
  await until('writeComplete');
  expect(view.state.doc.textContent).toBe('a'.repeat(letters));
  const turns = names().filter(name => name === 'writing').length;
  expect(turns).toBeGreaterThan(9);
  // 10 to 14 turns in both rows. For 200 letters that is about 14 to 20 a turn, for 20 letters one
  // or two: how much is typed in a turn follows the time that has passed, not a fixed number.
  expect(turns).toBeLessThan(15);
});

// At the very end, typed words stay behind what the answer adds: "two" and "mine" become "two and
// onmine". One letter further in, they keep their place within the word: "twmineo and on".
test.each([
  [0, 'p(one) p(two and onmine) p(three)'],
  [1, 'p(one) p(twmineo and on) p(three)'],
])('words typed into a growing answer, %i letters from its end, stay', async (distance, expected) => {
  open(p('|'));
  await begin('one\n\ntwo', /^p\(one\) p\(two\|\)$/);
  // The note is two blocks of 5 positions each, so its end inside the last line is 9. A distance
  // of 1 gives 8, between "w" and "o".
  view.dispatch(view.state.tr.insertText('mine', view.state.doc.content.size - 1 - distance));
  await gateway.send('CONTENT', { text: ' and on\n\nthree' });
  await gateway.send('DONE');
  await until('writeComplete');
  expect(shape(view).replace('|', '')).toBe(expected);
});

test('a word that one types where an answer grows stays whole', async () => {
  open(p('|'));
  await begin('one', /^p\(one\|\)$/);
  // Letters as keys keep the order in which they are written. Nothing is awaited between a letter
  // and the next but the sending, so they fall at different moments of the typing, also when the
  // answer has gone on to other lines. They must still end up together as "mine".
  for (const [letter, text] of Object.entries({ m: ' and on', i: '\n\ntwo', n: '\n\nthree', e: '' })) {
    view.dispatch(view.state.tr.insertText(letter));
    await gateway.send('CONTENT', { text });
  }
  await gateway.send('DONE');
  await until('writeComplete');
  expect(shape(view)).toBe('p(one and onmine|) p(two) p(three)');
});

// The answer is written out in full, even the part that was deleted, and the own letters stand
// behind its line. With "one" written over by "m", the line becomes "one and on" and then "m", to
// which "ine" is added later.
test.each([
  ['writes over the last word of', (tr: Transaction) => tr.insertText('m', 1, 4), 'onmine|'],
  ['deletes the last letter of', (tr: Transaction) => tr.delete(3, 4), 'onine|'],
])('who %s a growing answer keeps the caret there', async (_, change, written) => {
  open(p('|'));
  await begin('one', /^p\(one\|\)$/);
  const own = change(view.state.tr);
  view.dispatch(own);
  // Has to follow the dispatch, as it is given the view that already holds the change, along with
  // the transaction that made it.
  followChange(view, own);
  await gateway.send('CONTENT', { text: ' and on\n\ntwo' });
  // Waits until the answer has left this line. Only then does typing "ine" show that the caret has
  // stayed with "m" and has not gone on to "two".
  await vi.waitFor(() => expect(shape(view)).toContain('two'));
  view.dispatch(view.state.tr.insertText('ine'));
  await gateway.send('DONE');
  await until('writeComplete');
  expect(shape(view)).toBe(`p(one and ${written}) p(two)`);
});

// The counterpart to typing oneself: a change that did not move the own caret away from the
// answer's end leaves it there, so it travels on into the last line.
test('the caret goes along with an answer in whose line somebody else writes', async () => {
  open(p('|'));
  await begin('one', /^p\(one\|\)$/);
  // Position 2 is behind the "o", away from the caret at the end of the line.
  const others = view.state.tr.insertText('!', 2);
  view.dispatch(others);
  followChange(view, others);
  await gateway.say(' and on\n\ntwo');
  await until('writeComplete');
  expect(shape(view)).toBe('p(o!ne and on) p(two|)');
});

test('who types in a line of a growing answer that becomes a table goes on in that, not below it', async () => {
  open(p('|'), p('below'));
  // The first bar belongs to the text of the unfinished row, the second is the caret. Until the
  // line of dashes has come, this is an ordinary paragraph.
  await begin('| a | b |', 'b ||');
  view.dispatch(view.state.tr.insertText('!'));
  await gateway.say('\n| - | - |\n| c | d |');
  await until('writeComplete');
  // The "!" and the caret behind it must both come before the line "below", which means inside the
  // table that has replaced the paragraph.
  expect(shape(view)).toMatch(/^table.*!.*\|.* p\(below\)$/);
});

// Until the closing bracket comes, the address is plain text and one can type behind it. The
// picture that takes its place has no text to hold the typed letters, so these have to go behind
// it, and those typed afterwards must join them.
test('what one types behind an address that becomes a picture stays', async () => {
  open(p('|'), p('below'));
  await begin('one\n\n![](https://a.test/b', 'test/b');
  view.dispatch(view.state.tr.insertText('m'));
  await gateway.send('CONTENT', { text: '.png)\n\ntwo' });
  await vi.waitFor(() => expect(shape(view)).toContain('two'));
  view.dispatch(view.state.tr.insertText('ine'));
  await gateway.send('DONE');
  await until('writeComplete');
  expect(shape(view)).toMatch(/img .*mine/);
});

test('letters typed at two places of a link that grows leave its words once', async () => {
  open(p('|'));
  await begin('[link](u', '(u');
  // Position 4 is between "li" and "nk". The second place counts with the "1" already there: 7 is
  // behind "nk", before the bracket. Once the link is complete, its source is replaced by its
  // words, and both letters go behind them, giving "link12" with no part of "link" repeated.
  view.dispatch(view.state.tr.insertText('1', 4).insertText('2', 7));
  await gateway.say(')');
  await until('writeComplete');
  expect(shape(view).replace('|', '')).toBe('p(link12)');
});

test('words typed into several blocks of a growing answer stay, and lines made between them', async () => {
  open(p('|'));
  await begin('one\n\ntwo', /^p\(one\) p\(two\|\)$/);
  // Position 4 is the end of "one". The 6 letters make that block 11 positions long, so 11 in the
  // next line is the border between the two blocks, where the new line goes. The order of these
  // three changes can't be altered without new numbers.
  view.dispatch(view.state.tr.insertText(' and 1', 4));
  view.dispatch(view.state.tr.insert(11, p('mine')));
  view.dispatch(view.state.tr.insertText(' and 2', view.state.doc.content.size - 1));
  await gateway.send('CONTENT', { text: ' more\n\nthree' });
  await gateway.send('DONE');
  await until('writeComplete');
  // The answer finds its last block again although a line that isn't its own now stands before it,
  // and goes on between "two" and the words typed behind that.
  expect(shape(view).replace('|', '')).toBe('p(one and 1) p(mine) p(two more and 2) p(three)');
});

type Change = (tr: Transaction) => Transaction;
/**
 * Splits "two" behind its first letter: the block starts at 5 and its text at 6. After that "t"
 * fills 5 to 8 and "wo" begins at 9 and ends at 11, which is what the numbers in the rows below
 * count from; 8 is the border that a Backspace joins.
 */
const enter: Change = tr => tr.split(7);

test.each<[string, Change[], string]>([
  ['in its last line', [enter], 'p(one) p(t) p(wo and on) p(three)'],
  ['and words in front', [enter, tr => tr.insertText('my ', 9)], 'p(one) p(t) p(my wo and on) p(three)'],
  ['and words at its end', [enter, tr => tr.insertText('!', 11)], 'p(one) p(t) p(wo and on!) p(three)'],
  ['and a Backspace', [enter, tr => tr.join(8)], 'p(one) p(two and on) p(three)'],
  [
    'and leaves a new line alone',
    [tr => tr.split(9), tr => tr.insertText('mine', 11)],
    'p(one) p(two and on) p(three) p(mine)',
  ],
])('a growing answer goes on behind an Enter %s', async (_, changes, expected) => {
  open(p('|'));
  // `releaseSplitBlocks` runs as part of a plugin, after each change to the state, so that an
  // Enter is dealt with before the next piece of the answer looks for its blocks.
  view.updateState(
    view.state.reconfigure({ plugins: [new Plugin({ appendTransaction: releaseSplitBlocks })] }),
  );
  await begin('one\n\ntwo', /^p\(one\) p\(two\|\)$/);
  // Each change is built from the state that the one before has left. Nothing is awaited in
  // between, so the answer can't grow meanwhile and shift the positions.
  for (const change of changes) view.dispatch(change(view.state.tr));
  await gateway.send('CONTENT', { text: ' and on\n\nthree' });
  await gateway.send('DONE');
  await until('writeComplete');
  // The answer goes on in the part that has the end of its last line, "wo", not in the one that
  // kept its beginning. Where the Enter came behind "two", the new line is the writer's own and
  // ends up below the answer.
  expect(shape(view).replace('|', '')).toBe(expected);
});

/**
 * Takes out a range and puts blocks there that carry nothing of the old ones, so the answer can
 * only tell them by their text and place.
 */
const madeAnew =
  (from: number, to: number, ...blocks: Node[]): Change =>
  tr =>
    tr.replaceWith(from, to, blocks);
/**
 * Moving is a copy at the top and a deletion further down. The copy of 5 positions pushes the
 * original "two" from 5 to 10, hence 10 to 15.
 */
const drag: Change = tr => tr.insert(0, tr.doc.child(1)).delete(10, 15);

test.each<[string, Change[], string]>([
  [
    'parts it, and writes there',
    [tr => tr.delete(7, 9).insert(8, p('wo')), tr => tr.insertText('my ', 9)],
    'p(one) p(t) p(my wo and on) p(three)',
  ],
  [
    'makes a list of it, and writes there',
    [madeAnew(5, 10, block('ul', block('li', p('two')))), tr => tr.insertText('my ', 8)],
    'p(one) ul(li(p(my two and on))) p(three)',
  ],
  ['moves it, and writes there', [drag, tr => tr.insertText('my ', 1)], 'p(my two and on) p(one) p(three)'],
  ['formats it', [tr => tr.addMark(6, 8, schema.marks.bold.create())], 'p(one) p(two and on) p(three)'],
])('an answer goes on where somebody %s', async (_, changes, expected) => {
  open(p('|'));
  // Claiming has the first word: blocks made anew from those of the answer are taken back for it.
  // Only if that changes nothing is the split looked at, since one call can append one transaction
  // at most.
  const appendTransaction: Plugin['spec']['appendTransaction'] = (...change) =>
    claimReshapedBlocks(...change) ?? releaseSplitBlocks(...change);
  // Has to be in place before the answer begins, so that its own changes pass through the plugin
  // as well.
  view.updateState(view.state.reconfigure({ plugins: [new Plugin({ appendTransaction })] }));
  await begin('one\n\ntwo', /^p\(one\) p\(two\|\)$/);
  for (const change of changes) view.dispatch(change(view.state.tr));
  await gateway.send('CONTENT', { text: ' and on\n\nthree' });
  await gateway.send('DONE');
  await until('writeComplete');
  expect(shape(view).replace('|', '')).toBe(expected);
});

// Blocks in which a caret can't simply go on at the end of a line, such as a rule, or from which
// it would have to step out, such as a table or code. Having passed them, it must stand in the
// last line of the answer and not in "below".
test.each(['| a | b |\n| - | - |\n| c | d |', '---', '> a', '~~~js\na\n~~~', '- [ ] a'])(
  'the caret goes along with an answer, also past %j',
  async text => {
    open(p('|'), p('below'));
    writer.request({ writeToView: true });
    await gateway.say(`one\n\n${text}\n\ntwo`);
    await until('writeComplete');
    expect(shape(view)).toMatch(/ p\(two\|\) p\(below\)$/);
  },
);

test('a growing list that somebody makes one of tasks goes on as that', async () => {
  open(p('|'));
  await begin('- one\n- two', 'p(two');
  // Position 0 is the list, and 1 in the next line its first item. The attributes of the old list
  // are handed on, as the answer must still know the list as its own.
  view.dispatch(view.state.tr.setNodeMarkup(0, schema.nodes.todolist, view.state.doc.firstChild!.attrs));
  view.dispatch(view.state.tr.setNodeAttribute(1, 'checked', true));
  await gateway.say(' and on\n- three');
  await until('writeComplete');
  // The markdown that comes after is still that of a plain list. The kind chosen by hand and the
  // tick win over it, and the new item "three" becomes an unticked task.
  expect(shape(view, 'checked').replace('|', '')).toBe(
    'todolist(li checked=true(p(one)) li(p(two and on)) li(p(three)))',
  );
});

test.each(['ul', 'ol'])(
  'a growing list whose last item somebody parts from it, in an %s, goes on there',
  async kind => {
    open(p('|'));
    await begin('- one\n- two', 'p(two');
    const list = view.state.doc.firstChild!;
    // The list becomes two, with one item in each: the first keeps its type, the second gets the
    // one of the row. Both carry the attributes of the old list, so they can't be told apart by
    // these alone; the answer has to go on in the one with its last item.
    const parts = [list.type, schema.nodes[kind]].map((type, i) => type.create(list.attrs, list.child(i)));
    view.dispatch(view.state.tr.replaceWith(0, list.nodeSize, parts));
    await gateway.say(' and on\n- three');
    await until('writeComplete');
    expect(shape(view).replace('|', '')).toBe(`ul(li(p(one))) ${kind}(li(p(two and on)) li(p(three)))`);
  },
);

test('an item that is ticked in a growing list stays ticked', async () => {
  open(p('|'));
  await begin('- [ ] one\n- [ ] two', 'p(two');
  // The answer draws this list again when "two" grows, and its text has no tick for the first
  // item. So the tick has to be carried over from the note.
  view.dispatch(view.state.tr.setNodeAttribute(1, 'checked', true));
  await gateway.send('CONTENT', { text: ' and on' });
  await gateway.send('DONE');
  await until('writeComplete');
  expect(shape(view, 'checked').replace('|', '')).toBe('todolist(li checked=true(p(one)) li(p(two and on)))');
});

test('a refused answer leaves one red notice where it stood', async () => {
  open(p('a'), p('|'));
  await begin('one\n\ntwo\n\nthree', 'p(two)');
  await gateway.send('CONTENT', {}, 6403);
  await until('writeError');
  // The line "a" and the notice: all three lines that had been shown are gone again.
  expect(view.state.doc.childCount).toBe(2);
  expect(view.state.doc.lastChild?.textContent).toMatch(/^Your question may involve sensitive/);
  expect(view.state.doc.lastChild?.firstChild?.marks[0].attrs.color).toBe('#ff0000');
  // What one writes on has its own colour.
  expect(view.state.storedMarks).toEqual([]);
  // Unlike an answer that broke off, of which all that came is kept, a refused one leaves no
  // record.
  expect(writer.aiWriteRecordList).toEqual([]);
});

// Of separate lines only the one that was written in stays, as each is a block of its own. A list
// is one block, so it stays with all of its items. The places are behind the "t" of "two": 10 in
// lines, and 14 in a list, where the edges of list and items count too.
test.each([
  ['lines', 'one\n\ntwo\n\nthree', 10, 'p(tMINEwo)'],
  ['a list', '- one\n- two\n- three', 14, 'ul(li(p(one)) li(p(tMINEwo)) li(p(three)))'],
])('a refused answer of %s leaves what somebody has written in it', async (_, text, place, expected) => {
  open(p('a'), p('|'));
  await begin(text, 'p(three');
  view.dispatch(view.state.tr.insertText('MINE', place));
  await gateway.send('CONTENT', {}, 6403);
  await until('writeError');
  // Throws if the blocks no longer fit the schema, for example when an item has lost its content.
  // The text of the shape alone might not show that.
  view.state.doc.check();
  // The next answer takes the notice's place.
  writer.deleteAIBlock(writer.prevRequestInfo?.requestId);
  // Once the notice is removed, what is left is the line from before and the blocks that hold the
  // reader's words.
  expect(shape(view).replace('|', '')).toBe(`p(a) ${expected}`);
});

test('what an answer takes back stays where somebody has written in it', () => {
  const [one, two, three] = ['one', 'two', 'three'].map(text => p({ aiBlockId: text }, text));
  open(one, p({ aiBlockId: 'two' }, 'two of mine'), three);
  const { tr, doc } = view.state;
  // Gets the new blocks and then those that were last written, which are compared with what the
  // note has now. "one" changes to "One" and "three" goes, as it is still as written. "two" is no
  // longer in the answer either, but reads differently in the note, so it stays.
  replaceDifference(tr, 0, doc.content.size, [p({ aiBlockId: 'one' }, 'One')], [one, two, three]);
  view.dispatch(tr);
  expect(shape(view).replace('|', '')).toBe('p(One) p(two of mine)');
});

/** At once, behind the answer. */
const typeOn = () => view.dispatch(view.state.tr.insertText('!', view.state.selection.to));

/**
 * A list with one line in each item.
 */
const list = (...items: string[]) => block('ul', ...items.map(text => block('li', p(text))));
/**
 * The inner list is a child of the outer one, beside its items and not within one. Expected shapes
 * show it in the same way.
 */
const inner = (...items: string[]) => [block('ul', block('li', p('a')), list(...items), block('li', p('c')))];
const tasks = [p(block('todo'), '|one'), p(block('todo', { checked: true }), 'two|')];
const marked = (kind: string) => ({ summary: markerSummaryCodec.encode({ [kind]: { guid: 'g' } }) });
/**
 * Parses anew at each call, so tests share no nodes. The two lines become two paragraphs.
 */
const answer = () => parseAIMarkdownResult('x\n\ny', { requestId: 'r' });

// The answer stands below the block with the caret, which keeps its words. A list is parted there,
// with the items that follow in a list of their own. Only an empty line is treated otherwise: the
// answer comes before it, and the line stays.
test.each([
  ['after a line', [p('a|b'), p('c')], 'p(ab) p(|x) p(y|) p(c)'],
  ['after a line that is selected down to the next one', [p('|a'), p('|c')], 'p(a) p(|x) p(y|) p(c)'],
  ['before an empty line', [p('|'), p('c')], 'p(|x) p(y|) p() p(c)'],
  [
    'after code that is selected with the lines around it',
    [p('|a'), block('codeblock', 'b'), p('|c'), p('d')],
    'p(a) codeblock(b) p(|x) p(y|) p(c) p(d)',
  ],
  [
    'after a list item',
    [block('ul', block('li', p('a|')), block('li', p('b')))],
    'ul(li(p(a))) p(|x) p(y|) ul(li(p(b)))',
  ],
  [
    'after the last item of an inner list',
    [block('ul', block('li', p('a')), block('ul', block('li', p('b|'))), block('li', p('c')))],
    'ul(li(p(a)) ul(li(p(b)))) p(|x) p(y|) ul(li(p(c)))',
  ],
  [
    'at the end when the caret is in code',
    [block('codeblock', 'a|'), p('c')],
    'codeblock(a) p(c) p(|x) p(y|)',
  ],
  [
    'below a passage of a book and the thoughts on it',
    [p(marked('bookFragment'), 'a'), p(marked('userExperience'), '|'), p('b')],
    'p(a) p() p(|x) p(y|) p(b)',
  ],
] as const)('inserts an answer %s, as one step to undo', (_, blocks, expected) => {
  open(...blocks);
  writer.insert(answer());
  expect(shape(view)).toBe(expected);
  typeOn();
  // One step for the answer and one for the "!" typed right behind it. If the two had been joined,
  // a single undo would take away the answer along with the typing.
  expect(undoDepth(view.state)).toBe(2);
});

const cell = (text: string, type = 'text') => block('td', { typeInfo: { type, data: {} } }, p(text));

test.each([
  ['several cells', 'table', [cell('a'), cell('')]],
  ['a cell of numbers', 'smarttable', [cell('1', 'number')]],
] as const)('an answer stands below the table where %s would take it', (_, kind, [first, second]) => {
  const table = block(kind, block('tr', first, ...(second ? [second] : [])));
  open(table, p('c'));
  const { tr, doc } = view.state;
  // The first cell starts at 2 and takes 5 positions, so the second is at 7. For a single cell, 4
  // is a place in its text, which makes an ordinary caret.
  view.dispatch(tr.setSelection(second ? CellSelection.create(doc, 2, 7) : Selection.near(doc.resolve(4))));
  if (second) writer.replace(answer());
  else writer.insert(answer());
  // Compares the whole table, so a change of cell type or attributes would show as well as one of
  // words.
  expect(view.state.doc.firstChild!.eq(table)).toBe(true);
  expect(shape(view)).toMatch(/ p\(\|x\) p\(y\|\) p\(c\)$/);
});

test('an answer for a cell that a triple click has selected stays in that', () => {
  open(block('table', block('tr', cell('one'), cell('a'))), p('c'));
  // With one position given, the selection is that single cell. It is a selection of cells like
  // the one above, yet here the answer belongs inside, even as a list.
  view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, 2)));
  writer.replace(parseAIMarkdownResult('- x\n- y', { requestId: 'r' }));
  expect(shape(view)).toBe('table(tr(td(ul(li(p(|x)) li(p(y|)))) td(p(a)))) p(c)');
});

test('a translation of selected cells changes their words, and no others', () => {
  const row = (...texts: string[]) => block('tr', ...texts.map(text => cell(text)));
  open(block('table', row('one', 'a'), row('', 'b'), row('two', 'c')));
  const before = view.state.doc;
  // 2 is the cell with "one" and 27 that with "two", which selects the first column over three
  // rows. Its middle cell is empty and is passed over: "x" goes to the first and "y" to the third,
  // and the second column stays as it is.
  view.dispatch(view.state.tr.setSelection(CellSelection.create(before, 2, 27)));
  writer.replace(answer());
  expect(shape(view)).toBe('table(tr(td(p(x)) td(p(a))) tr(td(p()) td(p(b))) tr(td(p(y)) td(p(c))))');
  // A single undo restores both cells, so they were changed in one step.
  undo(view.state, view.dispatch);
  expect(view.state.doc.eq(before)).toBe(true);
});

// The caret is in the first line of the callout. The answer goes below the whole of it, also its
// plain line "x", and does not part "a" from "b".
test('an answer with a heading stands below a callout, which stays whole', () => {
  open(block('callout', p('a|'), p('b')), p('c'));
  writer.insert(parseAIMarkdownResult('x\n\n# y', { requestId: 'r' }));
  expect(shape(view)).toBe('callout(p(a) p(b)) p(|x) h(y|) p(c)');
});

test('an answer stands right below a selected picture', () => {
  open(p('a'), block('img'), p('b'));
  // The paragraph "a" takes positions 0 to 3, so the picture is the node at 3.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 3)));
  writer.insert(answer());
  expect(shape(view)).toBe('p(a) img p(|x) p(y|) p(b)');
});

// The rows give what is selected, the note, the answer and the note after it. Kinds, ticks,
// indents and pictures come from the selected lines where the answer's can be matched to them.
// Tasks are told by their words first: with "two" ticked, the answer "two, one" has the tick on
// its first line. Halves of a line stay on either side of what can't go into it, so a rule in
// "on|ly t|wo" leaves "on" and "wo" around it.
test.each([
  ['a word', [p('a |word| b')], 'x\n\ny', 'p(a |x) p(y| b)'],
  ['a word and the blank behind it', [p('a |word |b')], 'x', 'p(a |x| b)'],
  ['a sentence and the blank before it', [p('a.| One.| b')], 'x', 'p(a. |x| b)'],
  ['a line from the end of the one above', [p('a|'), p('one|'), p('b')], 'x', 'p(a) p(|x|) p(b)'],
  ['a line', [p('|line|'), p('b')], '- x\n- y', 'ul(li(p(|x)) li(p(y|))) p(b)'],
  ['a word', [p('a |word| b')], '- x', 'p(a |) ul(li(p(x|))) p( b)'],
  ['a word', [p('a |word| b')], '---\n\nx', 'p(a |) hr p(x| b)'],
  ['an item', [list('|one|', 'b')], '- x\n- y', 'ul(li(p(|x)) li(p(y|)) li(p(b)))'],
  ['two items', [list('|one', 'two|', 'b')], '- x\n- y', 'ul(li(p(|x)) li(p(y|)) li(p(b)))'],
  ['two items', [list('|one', 'two|', 'b')], '1. x\n2. y', 'ol(li(p(|x)) li(p(y|))) ul(li(p(b)))'],
  [
    'halves of two items',
    [list('on|e', 't|wo', 'b')],
    '1. x',
    'ul(li(p(on|))) ol(li(p(x|))) ul(li(p(wo)) li(p(b)))',
  ],
  [
    'the middle of an item',
    [list('a', 'on|ly t|wo')],
    '1. x',
    'ul(li(p(a)) li(p(on|))) ol(li(p(x|))) ul(li(p(wo)))',
  ],
  [
    'halves of inner items',
    inner('on|e', 't|wo'),
    '1. x',
    'ul(li(p(a)) ul(li(p(on|))) ol(li(p(x|))) ul(li(p(wo))) li(p(c)))',
  ],
  ['the middle of a line', [p('on|ly t|wo')], '---', 'p(on) hr p(wo)'],
  ['a half and a line', [list('on|e'), p('t|wo')], '1. x', 'ul(li(p(on|))) ol(li(p(x|))) p(wo)'],
  ['an item', [list('|one|', 'b')], '---', 'hr ul(li(p(b)))'],
  ['an item', [list('|one|', 'b')], 'x\n\n---', 'ul(li(p(x))) hr ul(li(p(b)))'],
  ['a line and an item', [p('a |word'), list('one|', 'b')], '1. x', 'p(a |) ol(li(p(x|))) ul(li(p(b)))'],
  ['a quote', [block('blockquote', p('|one'), p('two|'))], '- x\n- y', 'ul(li(p(|x)) li(p(y|)))'],
  ['a line of a quote', [block('blockquote', p('|one|'), p('b'))], '- x', 'ul(li(p(|x|))) blockquote(p(b))'],
  ['a line down to the next one', [p('|one'), p('|b')], 'x', 'p(|x|) p(b)'],
  ['an inner list', inner('|one', 'two|'), '- x\n- y', 'ul(li(p(a)) ul(li(p(|x)) li(p(y|))) li(p(c)))'],
  ['an inner list', inner('|one|'), '1. x', 'ul(li(p(a)) ol(li(p(|x|))) li(p(c)))'],
  ['an inner item', inner('|one|', 'b'), '---', 'ul(li(p(a))) hr ul(ul(li(p(b))) li(p(c)))'],
  ['a heading and lines', [block('h', '|a'), p('one'), p('two|'), p('b')], 'x', 'p(|x|) p(b)'],
  ['a heading and a half line', [block('h', '|a'), p('on|e')], 'x', 'p(|x|e)'],
  ['a heading and a line', [block('h', '|a'), p(), p('one|')], 'x\n\ny', 'h(|x) p() p(y|)'],
  ['a heading and items', [block('h', '|a'), list('one', 'two|')], 'x\n\n- y', 'p(|x) ul(li(p(y|)))'],
  ['a heading and an item', [block('h', '|a'), list('one|', 'b')], 'x', 'p(|x|) ul(li(p(b)))'],
  ['an item down to the next one', [list('|one', '|b')], '- x\n- y', 'ul(li(p(|x)) li(p(y|)) li(p(b)))'],
  ['items', [list('|one', 'two|', 'b')], 'x\ny', 'ul(li(p(|x)) li(p(y|)) li(p(b)))'],
  ['fewer items', [list('|one', 'two|', 'b')], 'x\ny\nz', 'ul(li(p(|x)) li(p(y)) li(p(z|)) li(p(b)))'],
  [
    'tasks',
    [p('|', block('todo'), 'one'), p(block('todo', { checked: true }), 'two|')],
    'x\ny',
    'p(todo|x) p(todo checked=truey|)',
  ],
  [
    'fewer tasks',
    [p('|', block('todo'), 'one'), p(block('todo', { checked: true }), 'two|')],
    'x\n\ny\n\nz',
    'p(todo|x) p(todoy) p(todoz|)',
  ],
  ['tasks', tasks, '- x\n- y', 'p(todo|x) p(todo checked=truey|)'],
  ['fewer tasks', tasks, '- x\n- y\n- z', 'p(todo|x) p(todoy) p(todoz|)'],
  [
    'items that become tasks',
    [block('ul', block('li', p('|one')), block('li', p('two|')))],
    '- [ ] one\n- [ ] two',
    'todolist(li(p(|one)) li(p(two|)))',
  ],
  ['tasks in another order', tasks, '- two\n- one', 'p(todo checked=true|two) p(todoone|)'],
  [
    'a list of tasks in another order',
    [block('todolist', block('li', p('|one')), block('li', { checked: true }, p('two|')))],
    '- [ ] two\n- [ ] one',
    'todolist(li checked=true(p(|two)) li(p(one|)))',
  ],
  ['tasks', tasks, '1. x\n2. y', 'ol(li(p(|x)) li(p(y|)))'],
  [
    'a heading and tasks',
    [block('h', '|a'), ...tasks.slice(1)],
    '# x\n\n- y',
    'h(|x) p(todo checked=truey|)',
  ],
  ['fewer tasks', tasks, '- x\n- Two.\n- z', 'p(todo|x) p(todo checked=trueTwo.) p(todoz|)'],
  ['tasks', tasks, 'Here:\n\n- x\n- y', 'p(|Here:) p(todox) p(todo checked=truey|)'],
  [
    'a heading and items',
    [block('h', '|a'), list('one', 'two|')],
    'Here:\n\n# x\n\n- y\n- z',
    'p(|Here:) h(x) ul(li(p(y)) li(p(z|)))',
  ],
  ['a heading and a line', [block('h', '|a'), p('b|')], 'x:\n\ny\n\nz', 'h(|x:) p(y) p(z|)'],
  ['tasks', tasks, '**Here**\n\n- x\n- y', 'p(|Here) p(todox) p(todo checked=truey|)'],
  ['an item', [list('|one|', 'b')], 'Here:\n\n- x', 'p(|Here:) ul(li(p(x|)) li(p(b)))'],
  ['a title and a line', [block('h', '|To do:'), p('a|')], 'To do:\n\na\n\nb', 'h(|To do:) p(a) p(b|)'],
  [
    'a title and a line',
    [block('h', '|To do:'), p('a|')],
    'Here:\n\nTo do:\n\nx',
    'p(|Here:) h(To do:) p(x|)',
  ],
  [
    'a line with a date',
    [p('|a ', block('date'), ' b|'), p('c')],
    'Here:\n\na x b',
    'p(|Here:) p(a date x b|) p(c)',
  ],
  [
    'a line and tasks',
    [p('|a'), p(block('todo'), 'one'), tasks[1]],
    '# x\n\n- y\n- z',
    'h(|x) p(todoy) p(todo checked=truez|)',
  ],
  [
    'tasks and a line',
    [...tasks.slice(0, 1), p(block('todo', { checked: true }), 'two'), p('a|')],
    '- x\n- y\n\n# z',
    'p(todo|x) p(todo checked=truey) h(z|)',
  ],
  ['a half task and a line', [p(block('todo'), 'on|e'), p('a|')], '- x\n\n# y', 'p(todoon|x) h(y|)'],
  [
    'a list of tasks and a line',
    [block('todolist', block('li', p('|one')), block('li', { checked: true }, p('two'))), p('a|')],
    '- x\n- y\n\n# z',
    'todolist(li(p(|x)) li checked=true(p(y))) h(z|)',
  ],
  [
    'fewer of a list of tasks',
    [block('todolist', block('li', p('|one')), block('li', { checked: true }, p('two|')))],
    '- x\n- y\n- two',
    'todolist(li(p(|x)) li(p(y)) li checked=true(p(two|)))',
  ],
  [
    'a table and a line',
    [block('table', block('tr', cell('|a'), cell('b'))), p('c|')],
    'Here:\n\n| x | y |\n| - | - |\n\nz',
    'p(|Here:) table(tr(td(p(x)) td(p(y)))) p(z|)',
  ],
  [
    'two titles and a line, and says more below that',
    [block('h', '|one'), block('h', { level: 2 }, 'two'), p('three|')],
    '# One\n\n## Two\n\nThree\n\nx',
    'h(|One) h(Two) p(Three) p(x|)',
  ],
  [
    'a title and tasks in another language, and gives them one more',
    [block('h', '|one'), p('two'), p(block('todo', { checked: true }), 'three|')],
    '# w\n\n## x\n\ny\n\n- z',
    'h(|w) h(x) p(y) p(todo checked=truez|)',
  ],
  [
    'two titles with a date, and says more below them',
    [p('|Buy ', block('date'), ' milk:'), p('Call Ann:|')],
    'Buy milk:\n\nCall Ann:\n\nx',
    'p(|Buy date milk:) p(Call Ann:) p(x|)',
  ],
  ['tasks, and says more below them', tasks, '- x\n- y\n\nz', 'p(todo|x) p(todo checked=truey) p(z|)'],
  [
    'a title and tasks, and says more below them',
    [block('h', '|a'), p(block('todo'), 'one'), tasks[1]],
    '# x\n\n- y\n- z\n\nw',
    'h(|x) p(todoy) p(todo checked=truez) p(w|)',
  ],
  [
    'a title and tasks, which come as plain lines below that',
    [block('h', '|a'), ...tasks.slice(1)],
    '# x\n\ny',
    'h(|x) p(todo checked=truey|)',
  ],
  [
    'tasks and a line right below them',
    [...tasks.slice(0, 1), p(block('todo', { checked: true }), 'two'), p('three|')],
    '- x\n- y\nz',
    'p(todo|x) p(todo checked=truey) p(z|)',
  ],
  [
    'tasks in other words and a line, and adds another',
    [...tasks.slice(0, 1), p(block('todo', { checked: true }), 'two'), p('three|')],
    '- one\n- x\n\nthree\n\ny',
    'p(todo|one) p(todo checked=truex) p(three) p(y|)',
  ],
  [
    'a list of tasks',
    [block('todolist', block('li', p('|one')), block('li', { checked: true }, p('two|')))],
    '- x\n- y',
    'todolist(li(p(|x)) li checked=true(p(y|)))',
  ],
  [
    'items and inner ones',
    [block('ul', block('li', p('|one')), list('two'), block('li', p('three|')))],
    '- x\n- y\n- z',
    'ul(li(p(|x)) ul(li(p(y))) li(p(z|)))',
  ],
  [
    'numbered items and inner ones',
    [block('ol', block('li', p('|one')), block('ol', block('li', p('two|'))), block('li', p('b')))],
    '1. x\n2. y',
    'ol(li(p(|x)) ol(li(p(y|))) li(p(b)))',
  ],
  [
    'indented lines',
    [p('|a'), p({ indent: 1 }, 'b'), p({ indent: 2 }, 'c|')],
    'x\ny\nz',
    'p(|x) p indent=1(y) p indent=2(z|)',
  ],
  [
    'a heading and items',
    [block('h', '|a'), p(), list('one', 'two|')],
    'x\ny\nz',
    'h(|x) p() ul(li(p(y)) li(p(z|)))',
  ],
  [
    'lines and code',
    [block('h', '|a'), block('codeblock', 'b  # 1\n\n  c'), p('d|')],
    'x\nb  # 1\n\n  c\ny',
    'h(|x) codeblock(b  # 1\n\n  c) p(y|)',
  ],
  [
    'lines and code that it indents',
    [p('|a'), block('codeblock', 'b\nc'), p('d|')],
    'x\n\n~~~\nb\n  c\n~~~\n\ny',
    'p(|x) codeblock(b\n  c) p(y|)',
  ],
  [
    'lines and code whose last line comes apart from it',
    [p('|a'), block('codeblock', 'b\n  c\n\nd|')],
    'x\n\n~~~\nb\n  c\n~~~\n\nd',
    'p(|x) codeblock(b\n  c\n\nd|)',
  ],
  [
    'lines and code that comes as such',
    [p('|a'), block('codeblock', 'b\n  c'), p('d|')],
    'x\n\ny\n~~~\nb\n  c\n~~~',
    'p(|x) p(y) codeblock(b\n  c|)',
  ],
  [
    'words and a table down to the next line',
    [block('h', 'a |b'), block('table', block('tr', cell('c'))), p('|d')],
    'x',
    'h(a |x|) p(d)',
  ],
  [
    'a lecture with a picture',
    [
      block('h', '|a'),
      p('b'),
      block('img'),
      block('ul', block('li', p('c')), list('d')),
      block('callout', p('e|')),
    ],
    '# v\n\nw\n\n- x\n  - y\n\nz',
    'h(|v) p(w) img ul(li(p(x)) ul(li(p(y)))) callout(p(z|))',
  ],
  [
    'a table and lines',
    [p('|a'), block('table', block('tr', cell('b'), cell('c'))), p(), p('d|')],
    'w\n\n| x | y |\n| - | - |\n\nz',
    'p(|w) table(tr(td(p(x)) td(p(y)))) p() p(z|)',
  ],
  [
    'cells',
    [p('|a'), block('table', block('tr', cell('b'), cell('c'))), p('d|')],
    'w\nx\ny\nz',
    'p(|w) table(tr(td(p(x)) td(p(y)))) p(z|)',
  ],
  [
    'most of a report',
    [
      block('h', '|Our plan'),
      p('We met'),
      p('It rained'),
      block('img'),
      block('ul', block('li', p('buy bread')), block('li', p('call Ann|'))),
    ],
    '# Our plan\n\nWe met\n\n- Buy bread\n- Call Ann\n- Go home',
    'h(|Our plan) p(We met) img ul(li(p(Buy bread)) li(p(Call Ann)) li(p(Go home|)))',
  ],
  [
    'a list and the line below it',
    [block('ul', block('li', p('|one')), block('li', p('two'))), p('three|')],
    'x\n\ny',
    'p(|x) p(y|)',
  ],
  [
    'items, which come in groups',
    [list('|one', 'two', 'three|')],
    '**x**\n- one\n\n**y**\n- two\n- three',
    'p(|x) ul(li(p(one))) p(y) ul(li(p(two)) li(p(three|)))',
  ],
  [
    'tasks, which come in groups',
    [block('todolist', block('li', p('|one')), block('li', { checked: true }, p('two')), item(p('three|')))],
    '**x**\n- two\n- one\n\n**y**\n- three',
    'p(|x) todolist(li checked=true(p(two)) li(p(one))) p(y) todolist(li(p(three|)))',
  ],
  [
    'a line and tasks, which come in one list with others',
    [p('|one'), block('todolist', block('li', { checked: true }, p('two')), item(p('three|')))],
    '# w\n- x\n- y\n- one\n- two\n- z\n- three',
    'h(|w) ul(li(p(x)) li(p(y)) li(p(one))) todolist(li checked=true(p(two)) li(p(z)) li(p(three|)))',
  ],
  [
    'a centred title',
    [p({ textAlign: 'center' }, '|one'), p('two|')],
    '# x\n\ny',
    'h textAlign=center(|x) p(y|)',
  ],
  [
    'a note that begins with a table',
    [block('table', block('tr', cell('|a'), cell('b'))), p('c'), p('d|')],
    'x',
    'p(|x|)',
  ],
  [
    'a note that begins with a table, and says more',
    [block('table', block('tr', cell('|a'), cell('b'))), p('c|')],
    '# w\n\n| x | y |\n| - | - |\n\nz\n\nv',
    'h(|w) table(tr(th(p(x)) th(p(y)))) p(z) p(v|)',
  ],
  [
    'tasks, with one less and one more',
    [
      block(
        'todolist',
        item(p('|buy ham')),
        block('li', { checked: true }, p('call Ann')),
        item(p('do it now|')),
      ),
    ],
    '- Buy some ham\n- Do it right now\n- Go home',
    'todolist(li(p(|Buy some ham)) li(p(Do it right now)) li(p(Go home|)))',
  ],
  [
    'a line and tasks, with a title more and a task less',
    [
      p('|go on'),
      block('todolist', item(p('buy ham')), block('li', { checked: true }, p('call Ann')), item(p('do it|'))),
    ],
    '# x\n\nGo on now\n\n- Buy some ham\n- Call Ann now',
    'h(|x) p(Go on now) todolist(li(p(Buy some ham)) li checked=true(p(Call Ann now|)))',
  ],
  [
    'lines with a picture that come as parts with headings',
    [p('|We met Ann'), block('img'), p('It rained on Monday'), p('buy bread|')],
    '# Meeting\n\nWe met Ann\n\n# Weather\n\nIt rained on Monday\n\n- buy bread',
    'h(|Meeting) p(We met Ann) img h(Weather) p(It rained on Monday) ul(li(p(buy bread|)))',
  ],
  [
    'lines with a picture that come in another language, and with a title',
    [p('|one'), block('img'), p('two'), p('three|')],
    '# w\n\nx\n\ny\n\nz',
    'h(|w) p(x) img p(y) p(z|)',
  ],
  [
    'a title with a picture below it, and says more',
    [block('h', '|one'), block('img'), p('two'), p('three|')],
    '# w\n\nx\n\ny\n\nz',
    'h(|w) img p(x) p(y) p(z|)',
  ],
  [
    'lines and a rule, with another one',
    [p('|we met'), block('hr'), p('it rained'), p('Ann left|')],
    'We met\n\n---\n\nIt rained\n\n---\n\nAnn left',
    'p(|We met) hr p(It rained) hr p(Ann left|)',
  ],
  [
    'paragraphs that begin with blanks, and says more',
    [p('|home'), p('\u3000we met'), p('\u3000\u3000Ann left|')],
    'Home\n\nWe met\n\nIt rained\n\n\u3000Ann left',
    'p(|Home) p(\u3000We met) p(\u3000It rained) p(\u3000Ann left|)',
  ],
  [
    'lines with a picture, and parts the one below that',
    [p('|we met'), block('img'), p('Ann left. The rest of us went home to eat|')],
    'We met\n\nAnn left.\n\nThe rest of us went home to eat',
    'p(|We met) img p(Ann left.) p(The rest of us went home to eat|)',
  ],
  [
    'headings with numbers, and lines below them',
    [block('h', '|1. Bees'), p('they flie'), block('h', '2) Ants'), p('they walk'), p('a lot|')],
    '1. Bees\nthey fly\n2. Ants\n\nthey walk\n\na lot',
    'h(|1. Bees) p(they fly) h(2. Ants) p(they walk) p(a lot|)',
  ],
  [
    'lines with dashes',
    [p('|- Hi!'), p('He lef.'), p('- Bye|')],
    '- Hi!\n\nHe left.\n\n- Bye',
    'p(|- Hi!) p(He left.) p(- Bye|)',
  ],
  [
    'scenes with stars between them',
    [block('h', '|One'), p('She slep'), p(), p('* * *'), p('He left|')],
    'One\n\nShe slept\n\n* * *\n\nHe left',
    'h(|One) p(She slept) p() p(* * *) p(He left|)',
  ],
  [
    'paragraphs between empty lines, and says more',
    [p('|hi Bob'), p(), p('it rained'), p(), p('Ann left|')],
    'Hi Bob\n\nIt rained\n\nWe slept\n\nAnn left\n\nSee you',
    'p(|Hi Bob) p() p(It rained) p() p(We slept) p() p(Ann left) p() p(See you|)',
  ],
  [
    'a mail, and gives it a subject',
    [p('|hi Bob'), p(), p('it rained'), p(), p('Ann|')],
    '**Subject:** Rain\n\nHi Bob\n\nIt rained\n\nAnn',
    'p(|Subject: Rain) p() p(Hi Bob) p() p(It rained) p() p(Ann|)',
  ],
  [
    'a mail, in Chinese',
    [p('|hi Bob,'), p(), p('it rained'), p(), p('Ann|')],
    '鲍勃：\n\n下雨了\n\n安',
    'p(|鲍勃：) p() p(下雨了) p() p(安|)',
  ],
  [
    'a mail, and says so',
    [p('|hi Bob'), p(), p('it rained|')],
    'Here is the mail:\n\nHi Bob\n\nIt rained',
    'p(|Here is the mail:) p() p(Hi Bob) p() p(It rained|)',
  ],
  [
    'paragraphs between empty lines, and says less',
    [p('|hi Bob'), p(), p('it rained'), p(), p('we slept|'), p(), p('b')],
    'Hi Bob\n\nIt rained',
    'p(|Hi Bob) p() p(It rained|) p() p(b)',
  ],
  [
    'some tasks, in another order',
    [
      p('|', block('todo', { checked: true }), 'buy bread'),
      p(block('todo'), 'call Ann'),
      p(block('todo'), 'go|'),
    ],
    '- Call Ann\n- Buy bread',
    'p(todo|Call Ann) p(todo checked=trueBuy bread|)',
  ],
  [
    'items and tasks, with a title between them and a task in more words',
    [list('|one'), p(block('todo', { checked: true }), 'demo'), p(block('todo'), 'ask Ann|')],
    '- one\n\n**Tasks**\n\n- Prepare the demo\n- Ask Ann',
    'ul(li(p(|one))) p(Tasks) p(todo checked=truePrepare the demo) p(todoAsk Ann|)',
  ],
  [
    'items and tasks, with a title between them and another task',
    [list('|one'), p(block('todo'), 'demo'), p(block('todo'), 'ask Ann|')],
    '- one\n\n**Tasks**\n\n- Go home\n- Ask Ann',
    'ul(li(p(|one))) p(Tasks) p(todoGo home) p(todoAsk Ann|)',
  ],
  [
    'a list below a title, with another title and list below that',
    [p('|one'), p('two'), p('Risks'), list('server move', 'holidays'), p('See you|')],
    'one\n\ntwo\n\nRisks\n\n- Server move: it may be down\n- Holidays: few people\n\n# Next\n\n- Plan the server move\n\nSee you',
    'p(|one) p(two) p(Risks) ul(li(p(Server move: it may be down)) li(p(Holidays: few people))) h(Next) ul(li(p(Plan the server move))) p(See you|)',
  ],
  [
    'a title, tasks and a line, which has a title of its own now',
    [p('|School'), p(block('todo', { checked: true }), 'maths'), p(block('todo'), 'poster'), p('test|')],
    '**School**\n\n- Maths: pages 4 and 5\n- Poster about whales\n\n**Friday**\n\n- Test',
    'p(|School) todolist(li checked=true(p(Maths: pages 4 and 5)) li(p(Poster about whales))) p(Friday) ul(li(p(Test|)))',
  ],
  [
    'tasks and lines, in another order and more words',
    [
      p('|Nina'),
      p(block('todo', { checked: true }), 'laptop'),
      p(block('todo'), 'badge'),
      p('Mentor: Paul|'),
    ],
    'Nina\n\nMentor: Paul\n\n**Tasks**\n\n- Set up the laptop\n- Get the badge',
    'p(|Nina) p(Mentor: Paul) p(Tasks) p(todo checked=trueSet up the laptop) p(todoGet the badge|)',
  ],
  [
    'an empty line, a table and a line',
    [p('|'), block('table', block('tr', cell('a'), cell('b'))), p('c|')],
    'Here:\n\nx y',
    'p(|Here:) p(x y|)',
  ],
  [
    'a title and tasks in another language, and says so above and below',
    [p('|one'), ...tasks.slice(1)],
    'Here is the translation:\n\n---\n\n**x**\n\n- y\n\n---\n\n**Changes:**\n\n- z',
    'p(|Here is the translation:) hr p(x) p(todo checked=truey) hr p(Changes:) ul(li(p(z|)))',
  ],
  [
    'a heading and tasks in another language, and says more below that',
    [block('h', '|one'), p(block('todo', { checked: true }), 'two'), p(block('todo'), 'three|')],
    'x\n\ny\n\nz\n\nLet me know if you need more.',
    'h(|x) p(todo checked=truey) p(todoz) p(Let me know if you need more.|)',
  ],
  [
    'a bold title and tasks in another language, and says more below that',
    [
      p('|', schema.text('one', [schema.marks.bold.create()])),
      p(block('todo', { checked: true }), 'two'),
      p(block('todo'), 'three|'),
    ],
    '**x**\n\n- y\n- z\n\n如需修改，请告诉我。',
    'p(|x) p(todo checked=truey) p(todoz) p(如需修改，请告诉我。|)',
  ],
  [
    'a title that reads like what an assistant says first, and tasks',
    [block('h', '|Here are the results'), ...tasks.slice(1)],
    'Here are the results:\n\n- Two!',
    'h(|Here are the results:) p(todo checked=trueTwo!|)',
  ],
  [
    'tasks, of which it has joined two, and says so above',
    tasks,
    'Here is the shorter list:\n\n- x',
    'p(|Here is the shorter list:) p(todox|)',
  ],
  [
    'an item amid a list, and says so above and below',
    [list('a', '|one|', 'b')],
    'Here is the text:\n\nx\n\nLet me know if you need more.',
    'ul(li(p(a)) li(p(|Here is the text:) p(x) p(Let me know if you need more.|)) li(p(b)))',
  ],
  [
    'a word of a sentence, and says so above and below',
    [p('See |one| now')],
    'Here is the text:\n\nx\n\nLet me know if you need more.',
    'p(|Here is the text:) p(See x now) p(Let me know if you need more.|)',
  ],
] as const)('an answer takes the place of %s', (_, blocks, text, expected) => {
  open(...blocks);
  writer.replace(parseAIMarkdownResult(text, { requestId: 'r' }));
  // The three attributes are printed where they are set, as in "checked=true", so a task without
  // it in the expected text is unticked.
  expect(shape(view, 'checked', 'indent', 'textAlign')).toBe(expected);
  typeOn();
  // However many blocks are replaced, matched or moved, it has to be one step, with the letter
  // typed afterwards as the second.
  expect(undoDepth(view.state)).toBe(2);
});

/**
 * A table with a cell for numbers, which text can't simply fill.
 */
const smart = block('smarttable', block('tr', cell('1', 'number')));
const secret = block('crypt', { ciphertext: 'c' });

// What an answer in plain text can't give back must not be lost with the lines around it. It goes
// behind the new text: within the line for a locked word, below it for a picture or a smart table.
test.each([
  ['a locked word', [p('|my ', secret, ' word|'), p('b')], 'p(|x crypt|) p(b)'],
  ['a locked word of an item', [block('ul', block('li', p('|my ', secret, '|')))], 'ul(li(p(|x crypt|)))'],
  ['a picture', [p('|a'), block('img'), p('b|'), p('c')], 'p(|x|) img p(c)'],
  ['a picture', [p('on|e'), block('img'), p('t|wo')], 'p(on|x|wo) img'],
  ['a smart table', [p('|a'), smart, p('b|'), p('c')], 'p(|x|) smarttable(tr(td(p(1)))) p(c)'],
  ['a smart table', [p('|a'), smart, p('|b'), p('c')], 'p(|x|) smarttable(tr(td(p(1)))) p(b) p(c)'],
] as const)('%s among what an answer replaces stays behind that', (_, blocks, expected) => {
  open(...blocks);
  const before = view.state.doc;
  writer.replace(parseAIMarkdownResult('x', { requestId: 'r' }));
  expect(shape(view)).toBe(expected);
  // One undo brings back the lines as well as what was moved, so keeping these takes no step of
  // its own.
  undo(view.state, view.dispatch);
  expect(view.state.doc.eq(before)).toBe(true);
});

test.each([
  ['as many', 'look here, or over yonder\n\nb'],
  ['moved', 'b\n\nlook here, or over yonder'],
  ['fewer', 'look here, or over yonder'],
  ['more', 'Subject: x\n\n- look here\n- or over yonder'],
])('words that an answer of %s lines leaves as they are keep their link', (_, text) => {
  // Each link has an address made from its words. The list of what is found therefore shows which
  // link has landed on which words, not only that there is one.
  const link = (text: string) =>
    schema.text(text, [schema.marks.link.create({ href: `https://${text}.test` })]);
  open(p('|see ', link('here'), ' and ', link('there')), p('b|'));
  writer.replace(parseAIMarkdownResult(text, { requestId: 'r' }));
  const found: string[] = [];
  view.state.doc.descendants(({ text, marks }) => {
    for (const { attrs } of marks) found.push(`${attrs.href}: ${text}`);
  });
  // "here" is in all four answers and keeps its link, even when its line has moved or been parted
  // into items. "there" has become "yonder", and its link is dropped instead of going to other
  // words.
  expect(found).toEqual(['https://here.test: here']);
});

// Capitals and brackets don't make other words of them. A shared number does not suffice: with
// "Trees" for "cells" the link is gone.
test.each([
  ['Cells (2014)', true],
  ['Trees 2014', false],
])('the link “cells 2014” is one still where an answer has “%s”: %s', (text, isLink) => {
  open(
    p('|', schema.text('cells 2014', [schema.marks.link.create({ href: 'https://a.test' })]), '|'),
    p('b'),
  );
  writer.replace(parseAIMarkdownResult(text, { requestId: 'r' }));
  expect(view.state.doc.firstChild!.firstChild!.marks).toHaveLength(isLink ? 1 : 0);
});

// The bold words may move to a new line, change their order or lose a part. Of "9:00 sharp" only
// "9:00" is left in the answer, and that alone is bold.
test.each([
  ['parts their line', 'Ann is here. She wants ', 'tea now', 'Ann is here.\n\nShe wants tea now.', 'tea now'],
  ['turns them round', 'Come until ', '12 March', 'Please come by March 12.', 'March 12'],
  ['adds a sentence to', 'Start at ', '9:00 sharp', 'Start at 9:00. You can go at ten.', '9:00'],
])('words stay bold where an answer %s', (_, before, words, answer, expected) => {
  open(p(`|${before}`, schema.text(words, [schema.marks.bold.create()]), '.|'), p('b'));
  writer.replace(parseAIMarkdownResult(answer, { requestId: 'r' }));
  const found: string[] = [];
  view.state.doc.descendants(({ text, marks }) => {
    // Only text with a mark is collected. One entry in the end means that the bold words are in
    // one piece and that nothing around them has become bold.
    if (marks.length) found.push(text!);
  });
  expect(found).toEqual([expected]);
});

// The size is on all of the line and so is kept for whatever replaces it. Bold is on two words
// only and needs these to be found again.
test('a line that an answer rewrites keeps its size, and words of it their formats', () => {
  const large = schema.marks.fontsize.create({ value: 20 });
  const bold = schema.marks.bold.create();
  const text = (words: string, ...marks: Mark[]) => schema.text(words, [large, ...marks]);
  open(p('|', text('See '), text('the tree', bold), text(' now'), '|'), p('b'));
  // The calls build on each other: a replaced line is selected afterwards, so the next answer
  // takes its place. The formats have to last through several rewrites.
  const rewrite = (answer: string) => {
    writer.replace(parseAIMarkdownResult(answer, { requestId: 'r' }));
    return view.state.doc.firstChild!.children.map(({ text, marks }) => [
      text,
      ...marks.map(({ type }) => type.name),
    ]);
  };
  expect(rewrite('Look at the tree today')).toEqual([
    ['Look at ', 'fontsize'],
    ['the tree', 'fontsize', 'bold'],
    [' today', 'fontsize'],
  ]);
  // Small changes to the words don't lose the format: "tree" may become "trees" here, and get
  // capitals in the next line.
  expect(rewrite('Look at the trees today')[1]).toEqual(['the trees', 'fontsize', 'bold']);
  expect(rewrite('Look At The Trees Today')[1]).toEqual(['The Trees', 'fontsize', 'bold']);
  // Nobody can tell which of these words were bold.
  expect(rewrite('Schau dir heute den Baum an')).toEqual([['Schau dir heute den Baum an', 'fontsize']]);
});

test.each([
  ['a cat sleeps\n\nhounds bark', ['cat: cat', 'dogs: hounds']],
  ['Every cat sleeps while the dogs bark.', ['cat: cat', 'dogs: dogs']],
])('in “%s”, what others have remarked on words is about those that take their place', (answer, expected) => {
  // The id is the text that was remarked on, so a result such as "dogs: hounds" reads as the old
  // words and the new ones.
  const remark = (text: string) => schema.text(text, [schema.marks.comment.create({ id: text })]);
  open(p('|a ', remark('cat'), ' sleep'), p(remark('dogs'), ' bark|'), p('b'));
  writer.replace(parseAIMarkdownResult(answer, { requestId: 'r' }));
  const found: string[] = [];
  view.state.doc.descendants(({ text, marks }) => {
    for (const { type, attrs } of marks) if (type.name === 'comment') found.push(`${attrs.id}: ${text}`);
  });
  // A remark is kept even when its word is replaced: "hounds" stands where "dogs" did, before
  // "bark". In the second answer both lines have become one, and each remark is still on its own
  // word.
  expect(found).toEqual(expected);
});

test.each([
  ['adds to', 'One mine', 'p(|x| mine) p(b)'],
  ['makes capitals of', 'ONE', 'p(|x|) p(b)'],
  ['deletes', '', 'p(|x|) p(b)'],
  ['writes over', 'mine', 'p(mine) p(|x|) p(b)'],
])('an answer comes whole though somebody else %s the text that it replaces', async (_, text, expected) => {
  open(p('|One|'), p('b'));
  // Not written to the note: the answer is only finished here and put in by `replace` below. In
  // between, the text it was asked for can change.
  writer.request({});
  await gateway.say('x');
  await until('writeComplete');
  const { tr, schema } = view.state;
  // The first two rows keep "One" in some form and select the whole of the new text. The others
  // write over positions 1 to 4, where an empty text amounts to deleting.
  if (text.toLowerCase().startsWith('one')) {
    tr.replaceWith(1, 4, schema.text(text)).setSelection(TextSelection.create(tr.doc, 1, 1 + text.length));
  } else tr.insertText(text, 1, 4);
  view.dispatch(tr);
  writer.replace(parseAIMarkdownResult('x', { requestId: 'r' }));
  // Only what the answer was asked for gives way. Of "One mine" the added word stays, and "ONE" is
  // still the same text in capitals. With "mine" nothing is left to replace, so it stays and the
  // answer gets a line of its own below.
  expect(shape(view)).toBe(expected);
});

// Each call is tried with a gateway that fails or sends something odd, and must give a plain value
// instead of throwing.
test('lists are kept for when the gateway is away, and nothing throws', async () => {
  gateway.answers['list-customized-ai-preset'] = () =>
    Response.json({ status: { code: 8200 }, data: { presets: [{ text: 'p' }] } });
  expect(await writer.getUserPreset()).toEqual([{ text: 'p' }]);
  gateway.answers['list-customized-ai-preset'] = () => Promise.reject(new TypeError('offline'));
  // The request fails this time, so the list comes from local storage, where the call before has
  // put it.
  expect(await writer.getUserPreset()).toEqual([{ text: 'p' }]);
  localStorage.setItem('AI_PresetList', '{}');
  // The gateway is still away and the stored value is valid JSON but no list, so the result is
  // empty rather than an object that callers would try to go through.
  expect(await writer.getUserPreset()).toEqual([]);

  gateway.answers['user-request-counter'] = () =>
    Response.json({ status: { code: 8200 }, data: { counter: 3, limit: 9 } });
  await writer.getUserCounter();
  // The numbers go to the store and not only to the caller. The response has no unit of time, for
  // which "NOTHING" is filled in.
  expect(editorStore.getState().aiPopover).toMatchObject({ counter: 3, limit: 9, durationUnit: 'NOTHING' });
  gateway.answers['user-request-counter'] = () => new Response('<html>');
  // A page instead of JSON, as something between the editor and the gateway might send, counts as
  // no answer.
  expect(await writer.getUserCounter()).toBeUndefined();

  gateway.answers['delete-history-ai-completions'] = () => Response.json({});
  // The response arrives but has no status, and only one that says so counts as a deletion.
  expect(await writer.deleteUserHistory('g')).toBe(false);
});
