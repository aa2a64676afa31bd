/** Somebody works in an answer while it grows: that stays, and undo leads back to the note as it was. */
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { expect, test, vi } from 'vitest';
import { TestGateway } from '../../ai/testing/TestGateway';
import { stepNote } from '../../base/commands/stepNote';
import { shape } from '../../base/testing/noteView';
import { typeText } from '../../base/writer/typeText';
import { enter, pressKey } from '../../text/keys/pressKey';
import { showMarkup, testInOpenNote, vq } from '../testing/startPage';

testInOpenNote();

/**
 * The casts to never let a test pass a command name or value that the types of execCommand would
 * not take, so a misspelt name shows only when the test runs.
 */
const run = (name: string, value?: string) => vq().execCommand(name as never, value as never);
/**
 * The marks for caret and selection are dropped, so that a comparison speaks of text and structure
 * alone, wherever the caret has come to stand.
 */
const shown = (view: EditorView) => shape(view).replace(/\|/g, '');

/**
 * Positions count from the start of the note. 'above1' takes 0 to 8, so the first line of an
 * answer has its text from 9: with 'one' and 'two', 9 to 17 selects both lines whole. In a list
 * the text begins at 11, behind the openings of list, item and line.
 */
const runOver = (from: number, to: number, command: string) => (view: EditorView) => {
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
  run(command);
};

// A row holds the end of the title, the part of the answer that has come, what the person does
// then, the part that comes afterwards, and what the note must contain in the end. In '- one\n-
// two\n- three' the second item spans 16 to 23; with it deleted, ' more' must still find 'three',
// and '- four' the same list.
test.each<[what: string, begun: string, act: (view: EditorView) => void, rest: string, expected: string]>([
  [
    'makes a list of it, and writes there',
    'one',
    view => {
      run('insertunorderedlist');
      // The '!' lands behind 'one', yet the answer goes on at its own end: ' more' comes between
      // the two and gives 'one more!'.
      typeText(view, '!');
    },
    ' more\n\ntwo',
    'ul(li(p(one more!))) p(two)',
  ],
  [
    'makes a line of its first item',
    '- one',
    () => run('insertunorderedlist'),
    ' more\n- two\n- three',
    'p(one more) ul(li(p(two)) li(p(three)))',
  ],
  ['makes a heading of it', 'one', () => run('heading', 'h2'), ' more\n\ntwo', 'h(one more) p(two)'],
  [
    'deletes an item',
    '- one\n- two\n- three',
    view => view.dispatch(view.state.tr.delete(16, 23)),
    ' more\n- four',
    'ul(li(p(one)) li(p(three more)) li(p(four)))',
  ],
  [
    'adds an item',
    '1. one',
    view => {
      // Enter at the end of 'one' opens an item of the person's own. The answer must go on in the
      // item above it, and bring its second item below it.
      pressKey(view, enter);
      typeText(view, 'own');
    },
    ' more\n2. two',
    'ol(li(p(one more)) li(p(own)) li(p(two)))',
  ],
  [
    'quotes all of it',
    'one\n\ntwo',
    runOver(9, 17, 'blockquote'),
    ' more\n\nthree',
    'blockquote(p(one) p(two more)) p(three)',
  ],
  [
    'takes its last line away',
    'one\n\ntwo',
    view => view.dispatch(view.state.tr.delete(13, 18)),
    ' more\n\nthree',
    'p(one) p(two more) p(three)',
  ],
  [
    'quotes a line with the next, which begins with the same words,',
    'one\n\none',
    runOver(9, 17, 'blockquote'),
    ' more\n\nthree',
    'blockquote(p(one) p(one more)) p(three)',
  ],
  [
    'takes away its last line, which has only begun,',
    'a cat\n\nt',
    view => view.dispatch(view.state.tr.delete(15, 18)),
    'wo\n\nthree',
    'p(a cat) p(two) p(three)',
  ],
  [
    'joins its last item, which has only begun, to the one above',
    '- the cat\n- t',
    view => view.dispatch(view.state.tr.delete(18, 22)),
    'wo\n- three',
    'ul(li(p(the cattwo)) li(p(three)))',
  ],
  [
    'makes a line of its first numbered item',
    '1. one',
    () => run('insertorderedlist'),
    '\n2. two\n3. three',
    'p(one) ol(li(p(two)) li(p(three)))',
  ],
  [
    'quotes its first item',
    '- one',
    runOver(11, 14, 'blockquote'),
    ' more\n- two\n- three',
    'blockquote(p(one more)) ul(li(p(two)) li(p(three)))',
  ],
  [
    'quotes three lines, the last of which has only begun,',
    'one\n\ntwo\n\nthr',
    runOver(9, 22, 'blockquote'),
    'ee\n\nfour',
    'blockquote(p(one) p(two) p(three)) p(four)',
  ],
  [
    'makes a list of three lines, the last of which has only begun,',
    'one\n\ntwo\n\nthr',
    runOver(9, 22, 'insertunorderedlist'),
    'ee\n\nfour',
    'ul(li(p(one)) li(p(two)) li(p(three))) p(four)',
  ],
  [
    'deletes its last word',
    'the station cost',
    view => view.dispatch(view.state.tr.delete(20, 25).insertText('\u00a0')),
    ' less\n\ntwo',
    'p(the station cost less\u00a0) p(two)',
  ],
  [
    'writes an item before the next, of which only the number has come,',
    '1. one\n2.',
    view => {
      pressKey(view, enter);
      // No words follow '2.' yet, so ' two' could be taken for the end of 'own'. It has to become
      // an item below that one.
      typeText(view, 'own');
    },
    ' two\n3. three',
    'ol(li(p(one)) li(p(own)) li(p(two)) li(p(three)))',
  ],
  [
    'sets in an item whose bold start is still text',
    '- one\n- **two',
    view => pressKey(view, { key: 'Tab', keyCode: 9 }),
    '** more\n- three',
    'ul(li(p(one)) ul(li(p(two more))) li(p(three)))',
  ],
  [
    'empties its first line',
    'one\n\ntwo',
    view => view.dispatch(view.state.tr.delete(9, 12)),
    ' more\n\nthree',
    'p() p(two more) p(three)',
  ],
  [
    'joins the last two lines of a letter',
    'Hi,\nwe meet\nat t',
    view => view.dispatch(view.state.tr.delete(21, 23)),
    'en\n\nAnna',
    'p(Hi,) p(we meetat ten) p(Anna)',
  ],
  [
    'deletes its last item, which has only begun, and a letter above',
    '- call Tom\n- c',
    view => view.dispatch(view.state.tr.delete(18, 24)),
    'all Tim\n- three',
    'ul(li(p(call To)) li(p(call Tim)) li(p(three)))',
  ],
  [
    'makes a line of an item in an inner list',
    '- one\n  - two',
    () => run('insertunorderedlist'),
    ' more\n  - three\n- four',
    'ul(li(p(one))) p(two more) ul(ul(li(p(three))) li(p(four)))',
  ],
  ['writes in what is refused', '- one', view => typeText(view, '!'), '', 'ul(li(p(one!)))'],
])('who %s while an answer grows', async (_, begun, act, rest, expected) => {
  const gateway = new TestGateway();
  // Each change is a step of its own.
  let now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => {
    now += 1000;
    return now;
  });
  // The bar in the markup is where the caret starts, so the '1' makes 'above1'. That gives the
  // history a step from before the answer, which the last undo of the test takes back.
  const view = showMarkup('<div>above|</div><div>below</div>');
  typeText(view, '1');
  const states = [shown(view)];
  run('aiRequest', {} as never);
  await gateway.send('CONTENT', { text: begun });
  // Leaves the bare words of each line: '- **two' becomes 'two', and '2.' becomes empty and is
  // filtered out below.
  const lines = begun.split('\n').map(line => line.replace(/^ *(-|\d\.)\W*/, ''));
  // The pattern picks the text right before a closing bracket, from its first letter or digit on.
  // Bold marks that are still text are thus skipped, as they are in the lines expected.
  const isBegun = () =>
    expect(shown(view).match(/\w[^()]*(?=\))/g)).toEqual(['above1', ...lines.filter(Boolean), 'below']);
  // The deletions and selections in the table go by fixed positions, which are right only once the
  // whole beginning stands in the note.
  await vi.waitFor(isBegun);
  act(view);
  // Without a rest the answer ends with a code in place of text, and what the person wrote in it
  // must stay.
  if (rest) await gateway.say(rest);
  else await gateway.send('CONTENT', {}, 6403);
  await vi.waitFor(() => expect(shown(view)).toContain(expected));

  const last = shown(view);
  let steps = 0;
  // An undo that finds nothing to do fails the test here, where the loop would otherwise never
  // end. The count is kept for going the same way forward.
  for (; shown(view) !== states[0]; steps++) expect(stepNote(view, 'undo')).toBe(true);
  if (rest) {
    // As many redos as there were undos must lead to the very same note, and from there undo must
    // find the way back once more.
    for (; steps > 0; steps--) stepNote(view, 'redo');
    expect(shown(view)).toBe(last);
    while (shown(view) !== states[0]) expect(stepNote(view, 'undo')).toBe(true);
  }
  // What was written before is undone where it stands.
  stepNote(view, 'undo');
  expect(shown(view)).toBe('p(above) p(below)');
});

test('a newer copy of the note, which the host brings, leaves the answer in it', async () => {
  const gateway = new TestGateway();
  const view = showMarkup('<div>above|</div><div>below</div>');
  run('aiRequest', {} as never);
  await gateway.say('one');
  await vi.waitFor(() => expect(shown(view)).toContain('one'));
  // The host's copy has the answer's line already and differs in 'below it' alone, so 'one' must
  // neither vanish nor stand there twice.
  const content = '<vq-note><div>above</div><p>one</p><div>below it</div></vq-note>';
  run('content', { content } as never);
  expect(shown(view)).toBe('p(above) p(one) p(below it)');
});

test('who has deleted the line above before the first word can undo that below an answer', async () => {
  const gateway = new TestGateway();
  const view = showMarkup('<div>above|</div><div>below</div>');
  run('aiRequest', {} as never);
  // The text of 'above' runs from 1 to 6 and its line ends at 7, so this deletion also crosses the
  // border to what follows, before the answer has any text.
  view.dispatch(view.state.tr.delete(1, 8));
  await gateway.say('one');
  await vi.waitFor(() => expect(shown(view)).toBe('p(one) p(below)'));
  while (shown(view) !== 'p(above) p(below)') expect(stepNote(view, 'undo')).toBe(true);
});

test.each([
  ['of a letter', 'one', '\ntwo'],
  ['of an item', '- one', '\n  two'],
  ['of a quote', '> one', '\n> two'],
])(
  'who writes in a line %s as the next one comes goes on there, and undo takes that back alone',
  async (_, begun, next) => {
    const gateway = new TestGateway();
    const view = showMarkup('<div>above|</div><div>below</div>');
    run('aiRequest', {} as never);
    await gateway.send('CONTENT', { text: begun });
    await vi.waitFor(() => expect(shown(view)).toContain('p(one)'));
    typeText(view, 'm');
    await gateway.send('CONTENT', { text: next });
    await vi.waitFor(() => expect(shown(view)).toContain('two'));
    // The second line has come since the 'm' was typed. The caret must not have gone along with
    // it: 'y' belongs behind 'm', which makes 'onemy'.
    typeText(view, 'y');
    expect(shown(view)).toContain('p(onemy) p(two)');
    // Neither letter occurs in the other words or in the names of the blocks, so the loop ends
    // just when both typed letters are gone, be it in one step or two. The answer's two lines must
    // outlast that.
    while (/m|y/.test(shown(view))) expect(stepNote(view, 'undo')).toBe(true);
    expect(shown(view)).toContain('p(one) p(two)');
  },
);

test('an answer that was stopped goes on behind what the note has of it', async () => {
  const gateway = new TestGateway();
  const view = showMarkup('<div>above|</div><div>below</div>');
  run('aiRequest', {} as never);
  await gateway.send('CONTENT', { text: 'it costs\n$1,200' });
  // Waits for the text as it was received, since the amount has to have arrived before the stop
  // although the note will not show it.
  const typed = () => view.AIHelper!.aiWriteRecordList.at(-1)?.originMessageText;
  await vi.waitFor(() => expect(typed()).toContain('$1,200'));
  run('aiStop');
  expect(shown(view)).toBe('p(above) p(it costs) p(below)');
  run('aiContinue');
  // The answer begins the amount anew. As the stop left none of it in the note, it must stand
  // there once.
  await gateway.say('$1,200 a month');
  await vi.waitFor(() => expect(shown(view)).toBe('p(above) p(it costs) p($1,200 a month) p(below)'));
  // The request names the end of what the note holds, 'it costs', and not the amount that had
  // arrived as well. Its description is encoded as base64, hence atob.
  expect(atob(gateway.sent('stream-v2').at(-1)!.body.description)).toContain('"continueAfter":"it costs"');
});
