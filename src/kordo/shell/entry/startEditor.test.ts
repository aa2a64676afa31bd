/*
 * Drives the whole editor in a real browser page the way a host does, and checks what the page,
 * the answers and the messages show. The setup installs a sink for messages to the host, then
 * starts the editor once; from then on the tests share one page and one mediator, reached through
 * the global `VQ`. A test that needs a note hands one over, waits until it is loaded, gives
 * commands, and reads the result from the page, the editor state or the list of messages sent.
 * That list is emptied before each test, and spies and fake timers are undone after it, while the
 * note itself stays until the next setup replaces it.
 */
import { AllSelection } from 'prosemirror-state';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { getLogger } from '../../../common/log/loggers';
import { commandNames } from '../../base/commands/commandNames';
import type { InitConfig } from '../../base/config/initConfig';
import { setupLogging } from '../../base/log/logging';
import { nativeLog } from '../../base/log/nativeLog';
import { createNodeView, destroyNodeView } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import type { EditorMediator } from './EditorMediator';
import { entryObject } from './entryObject';

const page = globalThis as Record<string, any>;
/**
 * Read anew at each call: `startEditor` puts the mediator under the name that the entry object had
 * until then.
 */
const vq = () => page.VQ as EditorMediator;
/**
 * In the order of sending. Tests may assign a new list halfway, since the sink looks the variable
 * up at each message.
 */
let sent: [name: string, info: any][] = [];
const sentOf = (name: string) => sent.filter(([of]) => of === name).map(([, info]) => info);

/**
 * The text goes in unescaped, so a test can also pass tags and character references.
 */
const note = (text: string) => `<vq-note><div>${text}</div></vq-note>`;
/**
 * `more` is spread last and so can replace the guid and the title given here.
 */
const setup = (vqml: unknown, more = {}) => vq().setup({ guid: 'g', title: 'T', vqml, ...more } as any);
const shown = () => document.getElementById('vq-note')!;
/**
 * An empty answer is returned as it is, for `JSON.parse('')` would throw. It means that there is
 * nothing to save, which differs from an empty note: that one still has markup.
 */
const markup = () => {
  const answer = vq().queryCommandValue('content') as string;
  return answer && JSON.parse(answer).value;
};
const Works = () => 'fine';
const Fails = () => {
  throw new Error('boom');
};
const nextTimer = () => new Promise(resolve => setTimeout(resolve));
/** The note is loaded on a zero-delay timer, and the page follows on the one after it. */
const loaded = () => nextTimer().then(nextTimer);

beforeAll(() => {
  document.body.innerHTML =
    '<vq-note id="vq-note"></vq-note><vq-tools id="vq-tools"></vq-tools><vq-components id="vq-components"></vq-components>';
  // Messages come as a name and JSON text. The sink stands before the editor starts, so that what
  // is sent during the start has a receiver too.
  page.noteEditor = { handlePageEvent: (name: string, info: string) => sent.push([name, JSON.parse(info)]) };
  setupLogging();
  page.VQ = entryObject;
  // Margins, components and templates are left out, so `startEditor` falls back to no counter, not
  // dark and paddings of null. The token contains the word that later tests search the logs for.
  const config: InitConfig = {
    rte: { locale: 'en', darkmode: null },
    find: { limit: null },
    env: { client: 'web' },
    user: { userID: 7, authToken: 'SECRET-token', serviceHost: 'https://x' },
  };
  expect(entryObject.initializeKordo(JSON.stringify(config))).toBe(true);
});
beforeEach(() => {
  sent = [];
});
// Done here and not at the end of a test, so that an assertion that fails halfway leaves no spy or
// fake clock to the next one.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});
afterAll(() => {
  delete page.noteEditor;
  delete page.VQ;
});

test('the host meets the mediator, and a note that it hands over', async () => {
  expect(vq().getVersion()).toBe('76.0.13159');
  expect(setup(note('Hello'))).toBe(true);
  // The host may ask before the page has drawn the note.
  expect(markup()).toContain('Hello');
  await loaded();
  expect(shown().textContent).toBe('Hello');
  // Polled, because the two timers of `loaded` do not promise that this message has been sent.
  await expect.poll(() => sentOf('styleChanged')).not.toHaveLength(0);
  expect(vq().queryCommandState('rte.justifyleft')).toBe(true);
  // An unknown command is answered with the text 'false', whereas `run` throws when no app takes
  // the command.
  expect(vq().execCommand('no such command')).toBe('false');
  expect(() => vq().run('switch-editor')).toThrow('no app registered to handle command switch-editor');
});

test('a note is laid out once: as one that is written in', async () => {
  setup(note('The note before'));
  await loaded();
  // To answer this, the web view lays out what stands in the page.
  const getSelection = document.getSelection.bind(document);
  // A set drops repeats, so each pair of text and editability counts once. Were the note first
  // drawn read-only and then unlocked, 'Hello, false' would stand beside 'Hello, true' and the
  // test would fail.
  const laidOut = new Set<string>();
  // The real function was bound beforehand: it needs the document as its `this`, and looked up in
  // here it would be the spy calling itself.
  vi.spyOn(document, 'getSelection').mockImplementation(() => {
    laidOut.add(`${shown().textContent}, ${shown().isContentEditable}`);
    return getSelection();
  });
  setup(note('Hello'));
  await loaded();
  // The note before may still be looked at until it is replaced, hence the filter.
  expect([...laidOut].filter(text => text.startsWith('Hello'))).toEqual(['Hello, true']);
});

test.each([
  ['text that is no JSON', '{"vqml": "SECRET'],
  ['nothing', null],
  ['a list', []],
  ['a note without markup', { guid: 'g2', title: 'SECRET' }],
  ['markup that is no text', { guid: 'g2', vqml: { a: 1 } }],
])('%s never shows as an empty note', async (_what, payload) => {
  // With a loaded note to start from, an empty answer below also proves that the old note is not
  // offered in place of the broken one.
  setup(note('The note before'));
  await loaded();
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  // The answer is true even for a payload that can not be opened; the failure shows in the page
  // and in the empty content.
  expect(vq().setup(payload as any)).toBe(true);
  await loaded();
  // Had it opened as an empty note, there would be markup here, and a host that saves it would
  // overwrite the real note.
  expect(markup()).toBe('');
  expect(vq().getEditor()?.view.editable).toBe(false);
  expect(vq().execCommand('inserttable', { rows: 1, columns: 1 })).toBe('false');
  expect(document.querySelector('[role="alert"]')?.textContent).toContain('left unchanged');
  // Two of the payloads carry the word, so an error that quotes its input would be caught here.
  expect(JSON.stringify(errors.mock.calls)).not.toContain('SECRET');

  // The failure must not outlast its note: the next good one is editable again and the alert is
  // gone.
  setup(note('The next note'));
  await loaded();
  expect(markup()).toContain('The next note');
  expect(vq().getEditor()?.view.editable).toBe(true);
  expect(document.querySelector('[role="alert"]')).toBeNull();
});

// Invisible characters alone are no failure, unlike the payloads above: the note gets an empty
// line, can be written in and shows no alert.
test.each(['\u200b', '&#x200B;<br/>', '\ufffc', '&#xD;\n'])('a note of only %j opens empty', async letter => {
  setup(note(letter));
  await loaded();
  expect(markup()).toContain('<br />');
  expect(vq().getEditor()?.view.editable).toBe(true);
  expect(document.querySelector('[role="alert"]')).toBeNull();
});

test('a real-time note that has not arrived yet can be neither edited nor saved', async () => {
  // A bare event target never fires an event by itself, so the connection neither opens nor fails
  // and the note stays on its way.
  vi.stubGlobal('WebSocket', class extends EventTarget {});
  setup({ guid: 'g2', realtime: {} } as any);
  await loaded();
  expect(markup()).toBe('');
  expect(vq().getEditor()?.view.editable).toBe(false);
  setup(note('The next note'));
  await loaded();
  expect(markup()).toContain('The next note');
  vi.unstubAllGlobals();
});

test('a whole setup of a phone goes to the page that takes them, else its note is opened', async () => {
  setup(note('The note before'));
  // Here the markup lies under `rte` and not at the top, which is what makes it a whole setup.
  const whole = { rte: { vqml: note('Whole') }, realtime: {}, env: { client: 'ios' } };
  page.DesktopVQ = { setup: vi.fn() };
  vq().setup(whole as any);
  expect(page.DesktopVQ.setup).toHaveBeenCalledWith(whole);
  delete page.DesktopVQ;
  vq().setup(whole as any);
  // Read without waiting for the timers: the content must be right as soon as the setup has
  // returned.
  expect(markup()).toContain('Whole');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // With no markup anywhere in the payload there is no note, and so again nothing to save.
  vq().setup({ env: { client: 'ios' } } as any);
  expect(markup()).toBe('');
});

test('a field that the host writes as null is one that it leaves out', async () => {
  setup(note('one One'));
  await loaded();
  const ask = (name: string, value: object) => JSON.parse(vq().queryCommandValue(name, value) as string);
  // Both 'one' and 'One' count, so null leaves the search at its default, which ignores case.
  expect(ask('search', { value: 'one', noteSearchMatching: null })).toMatchObject({ count: 2 });
  // Of the two words only the first is changed, which gives 'two One'.
  vq().execCommand('replace', { keyword: 'one', target: 'two', caseSensitive: null });
  expect(shown().textContent).toBe('two One');
  vq().execCommand('selectall');
  const cut = vq().execCommand('cut', JSON.stringify({ html: null, plain: null }));
  expect(JSON.parse(cut as string)).toMatchObject({
    html: expect.stringContaining('two One'),
    plain: 'two One',
  });
});

test('what a meeting or a web page no longer has goes from its card', async () => {
  setup(note('one'));
  await loaded();
  const { view } = vq().getEditor()!;
  // Looks in the current state each time, as every change makes a new document and a node kept
  // from before would still have the old attributes.
  const find = (type: string) => view.state.doc.children.find(node => node.type.name === type)!;
  vq().execCommand('updateWemeetBlock', { type: 'insert', guid: 'm', name: 'Old', endTime: '11:00' });
  // In these updates null does clear the field: the end time goes while the name is replaced.
  vq().execCommand('updateWemeetBlock', { type: 'update', guid: 'm', name: 'New', endTime: null });
  expect(find('wemeet').attrs).toMatchObject({ name: 'New', endTime: null });

  const url = 'https://example.com/';
  vq().execCommand('bookmark', { type: 'insert', url, title: 'Old', description: 'gone', hash: '1' });
  let anchor = 0;
  // For a direct child of the document the offset is also its position, 0 for the first. Comparing
  // by identity works because `find` returns the very node of this state.
  view.state.doc.forEach((node, pos) => {
    if (node === find('bookmark')) anchor = pos;
  });
  // The card is selected as a node first; the update that follows gives another hash than the
  // insert did.
  vq().execCommand('selection', { anchor, head: anchor, type: 'node' });
  vq().execCommand('bookmark', { type: 'update', url, title: 'New', description: null, hash: '2' });
  expect(find('bookmark').attrs).toMatchObject({ title: 'New', description: null });
});

test('what was typed stays when only the settings of the note change', async () => {
  setup(note('Hello'));
  await loaded();
  const { view } = vq().getEditor()!;
  // Position 1 lies inside the first line, before its first letter. The host has not been given
  // this text, so a reload from its markup would lose it.
  view.dispatch(view.state.tr.insertText('unsaved ', 1));
  vq().toggleFlatten();
  vq().execCommand('active', 'false');
  await loaded();
  expect(markup()).toContain('unsaved Hello');
  expect(view.editable).toBe(false);
});

test('a closed note can not be read or saved any more', async () => {
  setup(note('Hello'));
  await loaded();
  // Closing empties the page on a later timer, hence the wait before looking.
  expect(vq().cleanup()).toBe(true);
  await loaded();
  expect(shown().textContent).toBe('');
  expect(markup()).toBe('');
  // A file that was still on its way is in no note.
  const file = { action: 'insert', hash: 'a', mime: 'application/pdf', filename: 'a.pdf' };
  expect(vq().execCommand('resources', file)).toBe('false');
  // The host may bring the next one by command.
  expect(vq().execCommand('content', JSON.stringify({ content: note('By command'), active: true }))).toBe(
    'true',
  );
  expect(markup()).toContain('By command');
  expect(vq().getEditor()?.view.editable).toBe(true);
});

test('a title is told as it is typed, and never of the note after it', async () => {
  // An empty title still gets a field, while for null or undefined the header draws nothing.
  setup(note('Body'), { title: '' });
  await loaded();
  const field = () => document.querySelector<HTMLTextAreaElement>('vq-noteheader textarea');
  const title = await vi.waitUntil(field, 10_000);
  await userEvent.click(title);
  // Faked only now, because the waiting above needs real timers. From here the second that the
  // title notice waits passes only when the test moves the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  expect(JSON.parse(vq().whereIsCursor()!)).toEqual({ anchor: 'header' });
  expect(sentOf('titleFocused')).toMatchObject([{ focus: true, module: 'content' }]);
  await userEvent.keyboard('Hello');
  // The notice tells the first change at once and holds back the rest, so after five letters only
  // 'H' has been told.
  expect(sentOf('titleChanged')).toMatchObject([{ title: 'H' }]);
  // Leaving the field leaves nothing unsaid.
  await userEvent.keyboard('{Enter}');
  // Enter moves the focus into the note, and the blur flushes the notice that was waiting.
  expect(sentOf('titleChanged').at(-1)).toMatchObject({ title: 'Hello' });
  expect(vq().getStoreState().noteInformation.title).toBe('Hello');
  expect([...shown().children].map(line => line.textContent)).toEqual(['', 'Body']);
  expect(vq().getEditor()?.view.hasFocus()).toBe(true);

  // The line break becomes a space, and 'two lines ' with its 10 letters plus 300 more makes 310,
  // which is cut to 255.
  await userEvent.fill(title, `two\nlines ${'x'.repeat(300)}`);
  expect(title.value).toHaveLength(255);
  expect(title.value).toMatch(/^two lines x/);
  sent = [];
  // Backspace makes room for one letter at the limit, so the title now ends in 'x!'. This change
  // is still waiting when the next note arrives.
  await userEvent.keyboard('{Backspace}!');
  setup(note('Other'), { title: 'Other', guid: 'other' });
  // The waiting change is told during the setup, while the title is still that of the note being
  // left.
  expect(sentOf('titleChanged').at(-1)).toMatchObject({ title: expect.stringMatching(/x!$/) });
  sent = [];
  // Twice the waiting time: a timer left over from the old note would fire now and report the
  // title of the new one.
  vi.advanceTimersByTime(2000);
  vi.useRealTimers();
  expect(sentOf('titleChanged')).toEqual([]);
  await expect.poll(() => field()?.value).toBe('Other');
});

test('a block view that fails takes nothing else with it', async () => {
  for (const method of ['warn', 'error'] as const) vi.spyOn(getLogger(), method).mockImplementation(() => {});
  const dom = document.body.appendChild(document.createElement('div'));
  dispatchToStore(createNodeView({ id: 'failing', dom, component: Fails, options: {} } as never));
  await vi.waitFor(() => expect(dom.textContent).toBe('Something went wrong.'));
  // Added after the failure, to show that views still get drawn once one of them has thrown.
  const other = document.body.appendChild(document.createElement('div'));
  dispatchToStore(createNodeView({ id: 'fine', dom: other, component: Works, options: {} } as never));
  await vi.waitFor(() => expect(other.textContent).toBe('fine'));
  // Taken out of the store again, or later tests would go on drawing them.
  for (const id of ['failing', 'fine']) dispatchToStore(destroyNodeView(id));
});

test('a component that is drawn while one writes costs no walk through the note', async () => {
  setup(note('Hello'));
  await loaded();
  shown().focus();
  const place = document.body.appendChild(document.createElement('div'));
  // React looks for the caret by counting letters from the note's first to its last.
  const looksForCaret = vi.spyOn(window, 'getSelection');
  dispatchToStore(createNodeView({ id: 'drawn', dom: place, component: Works, options: {} } as never));
  await vi.waitFor(() => expect(place.textContent).toBe('fine'));
  expect(document.activeElement).toBe(shown());
  expect(looksForCaret).not.toHaveBeenCalled();
  dispatchToStore(destroyNodeView('drawn'));
});

test('the host answers what the page asks, by command', async () => {
  const answer = vi.fn();
  // The configuration declares no platform, so there is no version to tell.
  expect(await vq().query('platform-version-for', 'datePicker')).toBeNull();
  vq().run('platform-use', { type: 'confirmAlert', payload: { text: 'Sure?' }, callback: answer });
  // The id ties the host's later answer to this question; the command hands the whole answer to
  // the callback.
  const [{ correlationId }] = sentOf('showConfirmAlert');
  expect(vq().execCommand('resolveConfirmAlert', JSON.stringify({ correlationId, result: 'ok' }))).toBe(true);
  expect(answer).toHaveBeenCalledWith({ correlationId, result: 'ok' });

  const { auth } = vq().getEditor()!.view.props;
  // Not awaited yet: the promise settles only when the host's command below brings the token.
  const token = auth!.getTokenAsync('drive');
  expect(vq().execCommand('authtoken', { service: 'drive', token: 't' })).toBe('true');
  // Nobody waits for a second token, so it is refused, here with the boolean and not the text.
  expect(vq().execCommand('authtoken', { service: 'drive', token: 't' })).toBe(false);
  expect(await token).toBe('t');
});

test('the selection steps aside for a moment', async () => {
  setup(note('Hello'));
  await loaded();
  vq().execCommand('selection', { anchor: 1, head: 4 });
  const selection = () => JSON.parse(vq().queryCommandValue('selection') as string);
  expect(vq().execCommand('restoreSelection', { time: 30 })).toBe(true);
  // For the 30 milliseconds the range 1 to 4 shrinks to a caret at its start.
  expect(selection()).toMatchObject({ anchor: 1, head: 1 });
  await vi.waitFor(() => expect(selection()).toMatchObject({ anchor: 1, head: 4 }));

  // What is more than text comes back whole.
  const { view } = vq().getEditor()!;
  view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)));
  vq().execCommand('restoreSelection', { time: 30 });
  expect(view.state.selection.empty).toBe(true);
  await vi.waitFor(() => expect(view.state.selection).toBeInstanceOf(AllSelection));

  // Nor does it come back under what is written meanwhile.
  vq().execCommand('selection', { anchor: 1, head: 4 });
  vq().execCommand('restoreSelection', { time: 30 });
  view.dispatch(view.state.tr.insertText('x'));
  await new Promise(resolve => setTimeout(resolve, 60));
  // The 'x' typed at 1 moves the caret to 2. After 60 milliseconds, twice the time asked for, the
  // old range has still not returned.
  expect(selection()).toMatchObject({ anchor: 2, head: 2 });
});

test('no log ever shows what the note says, nor a token', async () => {
  const written: unknown[] = [];
  // Replaced before logging is turned up, so that everything written from then on lands in one
  // list.
  for (const method of ['trace', 'debug', 'log', 'info', 'warn', 'error', 'group'] as const)
    vi.spyOn(console, method).mockImplementation((...args: unknown[]) => void written.push(...args));
  nativeLog.enableHostLog();
  nativeLog.setVerboseLog(true);
  for (const name of ['', 'mediator', 'entry', 'noteLoader', 'schema'])
    getLogger(name || undefined).setLevel('trace', false);

  const secret = 'SECRET';
  const user = { userID: '1', authToken: secret };
  // What the host hands over that is a user's own, each in the command that has it.
  const values: { readonly [command: string]: unknown } = {
    content: { content: secret },
    authtoken: { token: secret },
    paste: { value: secret, values: [{ type: 'text/plain', value: secret }] },
    crypt: { decrypt: { plainText: secret } },
    createlink: { title: secret, url: 'https://corvanta.example' },
    createtemplate: { title: secret },
    updateUserInfo: user,
    mathblock: { type: 'insert', latex: secret },
    bookmark: { type: 'insert', url: `https://x.test/${secret}`, title: secret },
    renameattachment: { hash: '1', filename: secret },
    resources: [{ hash: '1', action: 'update', filename: secret }],
    ...Object.fromEntries(['search', 'find', 'replace'].map(name => [name, { keyword: secret }])),
    ...Object.fromEntries(['title', 'inserthtml', 'inserttext', 'rtecontent'].map(name => [name, secret])),
  };
  // Collected and compared at the end, so that one run names every command that leaks and not just
  // the first.
  const leaks: string[] = [];
  // Empties both lists, acts, then searches the console output and the log and analytics messages
  // to the host. What was logged before the act, such as by an unwatched `open`, is not counted.
  const watch = (what: string, act: () => void) => {
    written.length = 0;
    sent = [];
    try {
      act();
    } catch {
      // What fails must keep quiet too.
    }
    // An error turns into '{}' in JSON, which would hide its message, so its stack is written out.
    const logged = [written, sentOf('saveLog'), sentOf('analytics')].map(part =>
      JSON.stringify(part, (_key, entry) => (entry instanceof Error ? entry.stack : entry)),
    );
    if (logged.join().includes(secret))
      leaks.push(`${what}: ${logged.join().match(/.{0,120}SECRET.{0,60}/)?.[0]}`);
  };
  const open = () =>
    setup(`<vq-note><h1>${secret}</h1><div>${secret}</div></vq-note>`, {
      title: secret,
      resources: [{ hash: '1', filename: secret }],
      bookCover: { title: secret },
      search: secret,
      rte: { aiRequestInfo: { description: { input: secret } } },
    });
  watch('setup', open);
  // Each command runs with its value as an object and as JSON text. One without an entry in
  // `values` gets undefined both times, since `JSON.stringify(undefined)` gives undefined.
  for (const name of commandNames) {
    open();
    watch(`exec ${name}`, () => vq().execCommand(name, values[name]));
    watch(`exec ${name} text`, () => vq().execCommand(name, JSON.stringify(values[name])));
    // Opened again, as the command may have changed or closed the note; with everything selected,
    // the queries have the secret within reach.
    open();
    vq().execCommand('selectall');
    watch(`query ${name}`, () => vq().queryCommandValue(name));
    watch(`state ${name}`, () => vq().queryCommandState(name));
  }
  const form = { values: { title: { value: secret } } };
  watch('a form', () => vq().execCommand('resolveFormDialog', form));
  expect(leaks).toEqual([]);
});
