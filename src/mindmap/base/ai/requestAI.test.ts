/*
 * Checks how a request is put into the stream's address and how an answer comes to its end.
 * `request` swaps EventSource for `FakeStream`, starts a request and writes statuses, texts and
 * errors into one list, so that their order is tested too. The tests then play the service through
 * the fake. The tables at the end check the covering of blocked words and the service address made
 * from a host.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { answerText } from './answerText';
import { getServiceBaseUrl } from './getServiceBaseUrl';
import { requestAI, urlSafeBase64Encode } from './requestAI';

class FakeStream {
  /**
   * The newest stream made, kept across tests; it doesn't change when a request opens none.
   */
  static last: FakeStream;
  onopen: ((event: Event) => void) | null = null;
  onmessage: ((event: { data: string }) => void) | null = null;
  onerror: ((event: Event) => void) | null = null;
  close = vi.fn();
  constructor(
    readonly url: string,
    readonly options: { withCredentials: boolean },
  ) {
    FakeStream.last = this;
  }
  send(event: string, code = 8200, data = {}) {
    this.onmessage?.({ data: JSON.stringify({ event, status: { code }, data }) });
  }
}

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

function request(options = {}) {
  vi.stubGlobal('EventSource', FakeStream);
  const heard: unknown[] = [];
  requestAI({
    desc: 'tea',
    hostName: 'static.notes.example',
    // Statuses, texts and errors share this list, and an error that isn't a number is written as
    // "broken".
    onStatusChange: status => heard.push(status),
    listeners: {
      message: ({ data }) => heard.push(data.text),
      error: reason => heard.push(typeof reason === 'number' ? reason : 'broken'),
    },
    ...options,
  });
  return { heard, stream: FakeStream.last };
}

test('the request stands whole in the address', () => {
  const { stream } = request({ auth: 'S=1:U=2' });
  const { origin, pathname, searchParams } = new URL(stream.url);
  expect(origin + pathname).toBe('https://notes.example/third/ai-gateway/text-completion-stream');
  expect([...searchParams.keys()]).toEqual([
    'app_type',
    'request_id',
    'scenario_name',
    'description',
    'auth',
  ]);
  expect(searchParams.get('request_id')).toMatch(/^[\w-]{22}$/);
  expect(searchParams.get('description')).toBe(urlSafeBase64Encode({ input: 'tea', continueAfter: '' }));
  // The auth value travels in the address here, and cookies stay out.
  expect(stream.options.withCredentials).toBe(false);
});

// Each row gives what is heard after the first piece. The last piece still delivers its text
// before "done", and a refusal reports "content" before its code, whereas a broken connection
// doesn't.
test.each([
  [
    'its last piece',
    (stream: FakeStream) => stream.send('CONTENT', 8200, { text: 'b', finish_reason: 'stop' }),
    ['content', 'b', 'done'],
  ],
  ['the end event', (stream: FakeStream) => stream.send('DONE'), ['content', 'done']],
  ['a refusal', (stream: FakeStream) => stream.send('CONTENT', 6403), ['content', 6403, 'done']],
  ['a broken connection', (stream: FakeStream) => stream.onerror?.(new Event('error')), ['broken', 'done']],
])('an answer ends with %s, and nothing comes after it', (_, end, expected) => {
  const { heard, stream } = request();
  // Leaves no trace in the list: what can't be parsed is skipped, and the stream goes on.
  stream.onmessage?.({ data: 'no JSON' });
  stream.send('CONTENT', 8200, { text: 'a' });
  end(stream);
  // Comes after the end, so its text must not be in the list.
  stream.send('CONTENT', 8200, { text: 'late' });
  expect(heard).toEqual(['connecting', 'content', 'content', 'a', ...expected]);
  expect(stream.close).toHaveBeenCalledOnce();
});

test('without a host no stream opens', () => {
  const before = FakeStream.last;
  // This host yields no service address, so the request fails before any stream is made, yet still
  // ends with "done" to free whoever waits for it.
  const { heard, stream } = request({ hostName: '/' });
  expect(heard).toEqual(['connecting', 'broken', 'done']);
  expect(stream).toBe(before);
});

test('a stream that never opens ends after two minutes', () => {
  vi.useFakeTimers();
  const { heard } = request();
  // Only "done" follows: running out of time is not reported as an error.
  vi.advanceTimersByTime(120_000);
  expect(heard).toEqual(['connecting', 'done']);
});

// Both `ab` in `abab` become two stars each, hence four. An empty blocked word is passed over, and
// null for the text or the list counts as nothing.
test.each([
  [{ text: 'abab $& c', blocked_words: [{ matchItem: 'ab' }, { matchItem: '' }] }, '**** $& c'],
  [{ text: 'tea', blocked_words: null }, 'tea'],
  [{ text: null }, ''],
])('of the piece %j, %j shows', (piece, shown) => {
  expect(answerText(piece)).toBe(shown);
});

// Only one leading `static.` is taken off, and only if something follows it; a port is kept.
test.each([
  ['static.static.a.example', 'https://static.a.example'],
  ['a.example:8080', 'https://a.example:8080'],
  ['static.', 'https://static.'],
])('the services of %s are at %s', (host, address) => {
  expect(getServiceBaseUrl(host)).toBe(address);
});
