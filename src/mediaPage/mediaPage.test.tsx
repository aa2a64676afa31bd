/*
 * Tests the media page in a browser, from the host's commands to what is stored, rendered and
 * reported. `page.noteEditor` plays the host and its notifications land in `told`; an iframe with
 * a mocked `VQ` plays the editor. Tests go in through `run`, through `page.VQ` or through window
 * messages. The store outlives a single test, so `beforeEach` resets it, and `afterEach` takes the
 * frame and the window's objects away.
 */
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { leftBehind, watchPage } from '../common/testing/watchPage';
import { ConvertStatus, type DialogueEntry, MediaContentClass } from './base/mediaRecords';
import { change, mediaState } from './base/mediaStore';
import { MediaPageBridge } from './bridge/MediaPageBridge';
import { StatusOverlay } from './overlays/StatusOverlay';
import { CopyButton } from './recording/CopyButton';
import { currentPassage } from './recording/Transcript';
import { formatTime, secondsOf } from './recording/useRecording';
import { mediaAnalytics } from './texts/mediaAnalytics';
import { setLanguage, translate } from './texts/translate';
import { MediaPageApp } from './views/MediaPageApp';

const held = watchPage();
const page = window as unknown as Record<string, any>;
let bridge: MediaPageBridge;
let told: [string, any][];
let frame: HTMLIFrameElement;
const editor = { execCommand: vi.fn(), queryCommandValue: vi.fn() };

const run = (command: string, payload?: unknown) => page.MP.execCommand(command, payload);
const mediaData = { id: 'g', noteId: 'n', hash: 'ab', filesize: 5, contentClass: 'VOICE_NOTE' };

beforeEach(() => {
  told = [];
  // Has to be there before `initializeIframe`, which tells the host `ready` at once.
  page.noteEditor = { handlePageEvent: (name: string, info: string) => told.push([name, JSON.parse(info)]) };
  bridge = new MediaPageBridge();
  frame = document.body.appendChild(document.createElement('iframe'));
  frame.title = 'content';
  // An iframe without an address has a blank document of the same origin right away, so its window
  // can be written to. The `noteEditor` put there is one of the objects that the bridge must
  // remove from the frame.
  Object.assign(frame.contentWindow!, { VQ: editor, noteEditor: {} });
  bridge.setIframe(frame);
  bridge.initializeIframe();
  change('RESET_MEDIA_PAGE');
  setLanguage('en');
});

afterEach(() => {
  frame.remove();
  delete page.noteEditor;
  // A new bridge takes over the history of an `MP` it finds, and the count of kept commands would
  // then depend on the tests before.
  delete page.MP;
  delete page.VQ;
  vi.restoreAllMocks();
});

test('the host hands a note over; its token reaches the audio address and no log', () => {
  const lines: unknown[] = [];
  for (const level of ['log', 'info', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, level).mockImplementation((...args) => void lines.push(...args));
  const setup = { serverUrl: 'https://s', auth: 'sécret', mediaData, protectedResources: [{ hash: 'ab' }] };
  expect(run('setupMediaPage', setup)).toBe(true);
  // `btoa` takes é as the single byte E9 and makes 'c+ljcmV0' of the token. Its plus sign would
  // mean a space in a query, so it has to arrive as %2B.
  expect(mediaState().mediaData?.url).toBe(
    'https://s/third/ai-resource/ext/play-audio?resource_guid=g&note_guid=n&hash=ab-5&auth=c%2BljcmV0',
  );
  // `btoa` throws on characters beyond Latin-1, and `execCommand` answers false for that. The
  // address is made before the store is touched, so the former token is still in place on the next
  // line.
  expect(run('setupMediaPage', { ...setup, auth: '秘密' })).toBe(false);
  expect(mediaState().auth).toBe('sécret');
  expect(run('nothing')).toBe(false);
  expect(JSON.stringify(lines)).not.toMatch(/sécret|秘密|c%2Blj/);

  // What is told later adds to that, and another recording is another file.
  const address = () =>
    mediaState()
      .mediaData?.url?.match(/guid=(\w+).*hash=(.*)&/)
      ?.slice(1);
  // An empty string counts as nothing said, except for a title, and a null hash doesn't replace
  // the known one either. The address therefore stays the same.
  run('setMediaData', { title: 'Meeting', id: '', hash: null, contentClass: '' });
  expect(address()).toEqual(['g', 'ab-5']);
  expect(mediaState().mediaData).toMatchObject({ title: 'Meeting', contentClass: 'VOICE_NOTE' });
  // A new id clears hash, filesize and url. Without the first two no address can be made, and the
  // old one must not play under the new id.
  run('setMediaData', { id: 'next' });
  expect(address()).toBeUndefined();
  run('setMediaData', { hash: 'cd', filesize: 7 });
  expect(address()).toEqual(['next', 'cd-7']);

  run('statusChange', { convertStatus: 'FAIL' });
  // `statusChange` spreads the known media data around the new status, so the id is kept.
  expect(mediaState().mediaData).toMatchObject({ id: 'next', status: { convertStatus: 'FAIL' } });
  for (let i = 0; i < 150; i++) run('startEditing');
  // The history is cut to its last 100 entries before the new one is added, which makes 101 the
  // most it holds.
  expect(page.MP.history).toHaveLength(101);
});

test('towards the host the page is the editor in its frame', async () => {
  editor.queryCommandValue.mockReturnValue('[{"hash":"1"}]');
  run('setProtectedResources', [{ hash: '2' }]);
  // The page adds its protected resources after the editor's own.
  expect(page.VQ.queryCommandValue('resources')).toBe('[{"hash":"1"},{"hash":"2"}]');
  // An answer that is no JSON list makes `filterCommandResult` throw; `forwardCall` logs that and
  // returns undefined.
  editor.queryCommandValue.mockReturnValue('');
  expect(page.VQ.queryCommandValue('resources')).toBeUndefined();
  page.VQ.execCommand('margin', { note: { top: 8 } });
  page.VQ.execCommand('setmargin', {});
  expect(mediaState().margin).toEqual({ top: 8 });
  // Some hosts hand all over as JSON text.
  page.VQ.execCommand('margin', '{"note":{"top":9}}');
  expect(mediaState().margin).toEqual({ top: 9 });
  page.VQ.execCommand('bold', 1);
  // `margin` and `setmargin` are dealt with in the page, so `bold` is the one command that gets
  // through.
  expect(editor.execCommand.mock.calls).toEqual([['bold', 1]]);
  expect(page.VQ.unknown()).toBeUndefined();
  // The focus isn't in the frame, so the copy concerns the page's own selection: the host is sent
  // that, and the editor isn't asked.
  expect(page.VQ.queryCommandValue('copy')).toBeUndefined();
  expect(told.at(-1)?.[0]).toBe('copyToClipboard');
  expect((frame.contentWindow as any).noteEditor).toBeUndefined();
});

test('the host can open and close notes though the frame shows another page than the editor’s', async () => {
  // A data address has an opaque origin, so reading `VQ` from its window throws. The bridge's
  // `editor` getter takes that as having no editor.
  frame.src = 'data:text/html,';
  await new Promise(resolve => frame.addEventListener('load', resolve, { once: true }));
  expect([run('setupMediaPage', { mediaData }), run('clear')]).toEqual([true, true]);
  // Who goes on to the note would have had an empty page.
  expect(() => bridge.focusNote()).not.toThrow();
});

test.each<[string, () => void]>([
  ['the host opens another note', () => page.VQ.setup({ guid: 'next' })],
  ['the host closes it', () => page.VQ.cleanup()],
  ['another recording comes', () => run('setupMediaPage', { mediaData })],
  ['the note becomes one of another kind', () => run('setMediaData', { contentClass: 'SIMPLE_NOTE' })],
  ['the page is cleared', () => run('clear')],
])('the last letters are told before %s, while the host can read them', (_, end) => {
  // `renderMediaData` closes the note for another kind only if it knows the present one, so the
  // store needs a `contentClass` first.
  change('SET_MEDIA_DATA', mediaData);
  const frameWindow = frame.contentWindow as any;
  let contentChanged = true;
  // The editor's answers by query. `title` reports through the frame's `noteEditor`, which is
  // there only while `hearAtOnce` runs: asked for outside of that, it would throw.
  const answers: Record<string, (options?: { reset?: boolean }) => string> = {
    title() {
      // The query puts the name that is being written into the note.
      frameWindow.noteEditor.handlePageEvent('rename', '{}');
      return 'Note';
    },
    // Left out, `reset` is true. If the bridge asked without `reset: false`, it would use up the
    // answer that the host still needs.
    changes({ reset = true } = {}) {
      const answer = JSON.stringify({ contentChanged });
      // Who asks is told once.
      if (reset) contentChanged = false;
      return answer;
    },
    stats: () => '{}',
  };
  editor.queryCommandValue.mockImplementation((query: string, options) => answers[query](options));
  let isGone = false;
  const leave = () => {
    isGone = true;
  };
  // After either call the note counts as gone, and what is told from then on comes too late.
  frameWindow.VQ = { ...editor, setup: leave, cleanup: leave };
  // The title that the note came with is no news.
  page.VQ.setup('{"title":"Note"}');
  // The setup just above has called `leave` itself.
  isGone = false;
  // The frame goes with what the page shows.
  const shown = mediaState();
  const heard: string[] = [];
  let known: unknown;
  page.noteEditor.handlePageEvent = (event: string) => {
    // A stored change makes another state object, so comparing by reference leaves out what is
    // told after the page has moved on.
    if (!isGone && mediaState() === shown) heard.push(event);
    // Asks as a host would, in the middle of the notification, when the note must still answer
    // that it has changed.
    if (event === 'contentChanged') known = JSON.parse(page.VQ.queryCommandValue('changes'));
  };
  end();
  expect(heard.slice(0, 2)).toEqual(['rename', 'contentChanged']);
  expect(known, 'what the host is answered when it asks').toEqual({ contentChanged: true });
});

test('a host that fails when it hears of the page is told all the same that it is ready', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // `initializeIframe` calls this just before it sends `ready`; an error that escaped would keep
  // `ready` from being sent.
  page.noteEditor.onWebViewLoaded = () => {
    throw new Error('not yet');
  };
  // `beforeEach` has already caused one `ready`.
  told = [];
  bridge.initializeIframe();
  expect(told).toEqual([['ready', {}]]);
});

test('only the frame is listened to', async () => {
  const info = JSON.stringify({ a: 1 });
  // A constructed event can name its source and is handled before `dispatchEvent` returns, so
  // `told` can be checked without waiting.
  const from = (source: Window | null, data: unknown) =>
    window.dispatchEvent(new MessageEvent('message', { source, data }));
  told = [];
  // Four messages are dropped, each for another reason: the wrong window, a `ready` that the
  // bridge keeps to itself because it sends its own, an info that is no JSON, and data with a
  // `source` field. The fifth goes on to the host.
  from(window, { name: 'contentChanged', info });
  from(frame.contentWindow, { name: 'ready', info });
  from(frame.contentWindow, { name: 'broken', info: '{' });
  from(frame.contentWindow, { name: 'contentChanged', info, source: 'tool' });
  from(frame.contentWindow, { name: 'contentChanged', info });
  expect(told).toEqual([['contentChanged', { a: 1 }]]);
});

test('texts, times and reports', () => {
  // Parts count by sixties from the right: '1:2:3' is 3600 + 120 + 3 = 3723, and a lone '90' is
  // seconds.
  expect(['01:15', '1:2:3', '90'].map(secondsOf)).toEqual([75, 3723, 90]);
  expect([75, 3723].map(formatTime)).toEqual(['01:15', '01:02:03']);
  const passages = [
    { startMs: 0, endMs: 5000 },
    { startMs: 4000, endMs: 9000 },
  ] as DialogueEntry[];
  // The time is in seconds, the passages in milliseconds. At 4.5 both passages cover the moment
  // and the later one wins; 9 is the end of the last, which no longer belongs to it.
  expect([3, 4.5, 9].map(time => currentPassage(passages, time))).toEqual([0, 1, -1]);
  setLanguage('zh');
  // This key has no Chinese text, and a key without one is given back as it is.
  const key = 'components.statusOverlay.networkError';
  expect([translate('components.copyButton.copyText'), translate(key)]).toEqual(['复制全文', key]);
  run('setupMediaPage', { userId: 7, mediaData: { ...mediaData, status: { polishCode: 1004 } } });
  mediaAnalytics.meetingNote.editClick();
  // Reports go to the host like other notifications, with the user's id taken from the store.
  expect(told.at(-1)).toEqual([
    'analytics',
    {
      action: 'edit_click',
      user_id: 7,
      category: 'qz_ai_meeting_detail',
      label: 'ai_transcriptions_meeting',
    },
  ]);
});

test('the overlay tells of a limit, and that it did when the user goes on to the note', async () => {
  const root: Root = createRoot(document.body.appendChild(document.createElement('div')));
  const onStartEditing = vi.fn();
  const show = (statusCode: number, status: (typeof ConvertStatus)[keyof typeof ConvertStatus]) =>
    root.render(
      <StatusOverlay
        type="convert"
        showTrigger
        onRetry={() => {}}
        {...{ status, statusCode, onStartEditing }}
      />,
    );
  show(8500, ConvertStatus.FAIL);
  await expect.element(screen.getByRole('button', { name: 'Retry' })).toBeVisible();
  // The durations aren't among the overlay's props; they reach it through the store.
  run('setupMediaPage', { mediaData: { status: { remainingDuration: '3:00', audioDuration: '9:30' } } });
  show(1108, ConvertStatus.FAIL);
  await expect.element(screen.getByText('3:00')).toHaveTextContent('9:30');
  // For a limit, trying again isn't offered, unlike for the failure with 8500 above.
  expect(screen.getByRole('button', { name: 'Retry' }).all()).toEqual([]);
  // Some hosts say of what they don't know that it is null.
  run('setupMediaPage', { mediaData: { status: { remainingDuration: null, audioDuration: '9:30' } } });
  await expect.element(screen.getByText('9:30')).toHaveTextContent('0:00');
  await screen.getByRole('button', { name: 'Edit' }).click();
  await screen.getByRole('button', { name: 'Confirm' }).click();
  // The argument carries on that the overlay has told of a limit.
  expect(onStartEditing).toHaveBeenCalledWith(true);
  show(0, ConvertStatus.FINISHED);
  await vi.waitFor(() => expect(screen.getByRole('button', { name: 'Edit' }).all()).toEqual([]));
  root.unmount();
});

test('on Android the edit button comes back when the work has failed', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const show = (status: (typeof ConvertStatus)[keyof typeof ConvertStatus]) =>
    flushSync(() =>
      root.render(
        <StatusOverlay type="convert" status={status} onRetry={() => {}} onStartEditing={() => {}} />,
      ),
    );
  run('setupMediaPage', { client: 'android' });
  for (const status of [ConvertStatus.NOT_START, ConvertStatus.IN_PROGRESS, ConvertStatus.FAIL]) show(status);
  await expect.element(screen.getByRole('button', { name: 'Edit' }), { timeout: 20_000 }).toBeVisible();
  root.unmount();
});

test('recordings that follow one another leave nothing behind', async () => {
  const place = document.body.appendChild(document.createElement('div'));
  const left = await leftBehind(held, async () => {
    const root = createRoot(place);
    root.render(<MediaPageApp />);
    // The two kinds have views with frames of their own, so the bridge is given the new frame each
    // time.
    for (const contentClass of [MediaContentClass.VOICE_NOTE, MediaContentClass.SIMPLE_NOTE]) {
      run('setupMediaPage', { wjurl: 'about:blank', mediaData: { ...mediaData, contentClass } });
      // The app renders after the command has returned, so the frame has to be waited for.
      await expect.poll(() => place.querySelector('iframe')).not.toBeNull();
      bridge.setIframe(place.querySelector('iframe')!);
      bridge.initializeIframe();
    }
    // Unmounted inside the watched function, so that what is found afterwards is what the cleaning
    // up has missed.
    root.unmount();
  });
  expect(left).toEqual([]);
});

test('“Copied” goes while the recording plays on', async () => {
  // The real clipboard may refuse to write without focus or permission.
  vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const render = () => root.render(<CopyButton content="said" />);
  render();
  // Renders ten times a second, as a playing recording might. A timer that began anew with each
  // rendering would never run out, and the toast would stay.
  const playing = setInterval(render, 100);
  await screen.getByRole('button', { name: 'Copy Full Text' }).click();
  const toast = screen.getByText('Copied to Clipboard');
  await expect.element(toast).toBeVisible();
  await expect.poll(() => toast.query()).toBeNull();
  clearInterval(playing);
  root.unmount();
});

test('the transcript of a long talk isn’t drawn anew while that plays', () => {
  let drawn = 0;
  const passage = {
    ...{ speaker: 0, time: '00:00', startMs: 0, endMs: 9000 },
    // Drawing a passage reads its content, so the getter counts the drawings.
    get content() {
      drawn++;
      return 'said';
    },
  };
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  flushSync(() => root.render(<MediaPageApp />));
  flushSync(() => run('setupMediaPage', { mediaData, originalContentData: { dialogueData: [passage] } }));
  const tick = () => flushSync(() => place.querySelector('audio')!.dispatchEvent(new Event('seeking')));
  tick();
  // Counted after a first tick, which may still bring a change of its own; the second one must add
  // nothing.
  const before = drawn;
  tick();
  // Makes sure that the passage is on the page: an equal count would prove nothing if it had never
  // been drawn.
  expect(place.textContent).toContain('said');
  expect(drawn).toBe(before);
  root.unmount();
});

test('a passage plays from its start, also where the recording never tells its length', () => {
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  flushSync(() => root.render(<MediaPageApp />));
  const passage = { speaker: 0, time: '01:15', content: 'said', startMs: 75_000, endMs: 90_000 };
  flushSync(() => run('setupMediaPage', { mediaData, originalContentData: { dialogueData: [passage] } }));
  const audio = place.querySelector('audio')!;
  const seek = () =>
    [...place.querySelectorAll('button')].find(button => button.textContent === '01:15')!.click();
  seek();
  // Nothing is loaded, so the duration is NaN, and the press leaves the position alone.
  expect(audio.currentTime).toBe(0);
  // A stream without a known end reports an infinite duration. The element's own property hides
  // the read-only one of its prototype; after that the press goes to 75,000 ms, which is 75
  // seconds.
  Object.defineProperty(audio, 'duration', { value: Number.POSITIVE_INFINITY });
  seek();
  expect(audio.currentTime).toBe(75);
  root.unmount();
});
