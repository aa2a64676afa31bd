/*
 * Drives WebsocketProvider and its protocols against a TestService in the same page, mostly on
 * fake time. `connect` opens a provider with a given list of protocols, and `page` gives one the
 * note, the awareness and the comments of a page. What a page sends reaches the service at once,
 * but answers wait in the socket until `arrive` is called, so a test decides what is late, lost or
 * out of order. A socket opens in a timer, so time has to advance before anything is exchanged.
 */
import * as fc from 'fast-check';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Doc } from 'yjs';
import { NoteSyncProtocol } from '../../../common/collab/NoteSyncProtocol';
import { WebsocketProvider } from '../../../common/collab/WebsocketProvider';
import { noteLives } from '../../base/editor/noteLives';
import { hideConvertMenu, showConvertMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { commentingDelegator } from '../comments/commentDocument';
import { installSuspension } from '../suspension';
import { TestService } from '../testing/testService';
import { AwarenessProtocol } from './AwarenessProtocol';
import { CommentSyncProtocol } from './CommentSyncProtocol';
import { ConvertProtocol } from './ConvertProtocol';
import { OnlineCheckProtocol } from './OnlineCheckProtocol';

/**
 * `connect` fills this and `afterEach` empties it. Some tests destroy a provider themselves, so
 * `destroy` has to bear a second call.
 */
const providers: WebsocketProvider[] = [];
let service: TestService;

beforeEach(() => {
  vi.useFakeTimers();
  service = new TestService();
});
afterEach(() => {
  // `splice(0)` hands out the providers and empties the list for the next test. They end before
  // real time returns, because their timers belong to the fake clock.
  for (const provider of providers.splice(0)) provider.destroy();
  vi.useRealTimers();
});

/**
 * `reports` collects each status in the order in which it is told. The two slashes that end the
 * address and the fixed client number 5 show up in the test of `provider.url`.
 */
function connect(protocols: ConstructorParameters<typeof WebsocketProvider>[3], note = 'g') {
  const reports: string[] = [];
  const provider = new WebsocketProvider(
    'ws://service//',
    `${note}/s1/token`,
    {
      params: { clientID: 5 },
      WebSocketPolyfill: service.Socket,
      wsStateChangeCallback: ({ status }) => reports.push(status),
      installSuspension,
    },
    protocols,
  );
  providers.push(provider);
  provider.connect();
  return { provider, reports };
}

/**
 * The pages share one service but have a note and comments of their own, so they become equal
 * through frames alone.
 */
function page(name: string) {
  const doc = new Doc({ gc: false });
  const comments = new commentingDelegator({ guid: 'g', shard: 0, userId: 1 });
  const awareness = new AwarenessProtocol(doc);
  const { provider } = connect([new NoteSyncProtocol(doc), awareness, new CommentSyncProtocol(comments)]);
  // Looked up anew at each call, since a reconnect replaces `provider.ws`. It gives undefined
  // while the socket isn't open, which is why callers write `socket()?.`.
  const socket = () => [...service.sockets].find(candidate => candidate === (provider.ws as unknown));
  return { name, doc, comments, provider, socket, awareness };
}

/**
 * Lets 12 seconds pass in six rounds of 2000 ms. One round isn't enough: a frame that arrives at a
 * later socket can cause one for a socket that has had its turn, and that waits for the next
 * round.
 */
const settle = () => {
  for (let i = 0; i < 6; i++) {
    vi.advanceTimersByTime(2000);
    for (const socket of service.sockets) socket.arrive();
  }
};

test('the address holds note, shard, token and client; a dropped connection comes back, slower each time', () => {
  const { provider, reports } = connect([]);
  expect(provider.url).toBe('ws://service/g/s1/token?clientID=5');
  // A second call while the first is still connecting must not open another socket, so
  // 'connecting' is reported once.
  provider.connect();
  vi.advanceTimersByTime(1);
  expect(reports).toEqual(['connecting', 'connected']);
  // The service goes down before the socket closes, so that each new attempt fails and the wait
  // after it grows.
  service.isUp = false;
  provider.ws?.close();
  const waits: number[] = [];
  let last = 0;
  // Time moves by single milliseconds, so the gap between two reports of 'connecting' is known to
  // the millisecond. The limit of 5000 ends the loop if the attempts stop.
  for (let now = 0; waits.length < 3 && now < 5000; now++) {
    const before = reports.filter(status => status === 'connecting').length;
    vi.advanceTimersByTime(1);
    if (reports.filter(status => status === 'connecting').length === before) continue;
    waits.push(now - last);
    last = now;
  }
  const base = WebsocketProvider.reconnectTimeoutBase;
  expect(waits[0]).toBeLessThan(4);
  // A precision of -1 allows a difference of less than 5 ms. The factor grows from about 0.30 for
  // this wait to about 0.48 for the next.
  expect(waits[1]).toBeCloseTo(Math.log10(2) * base, -1);
  expect(waits[2]).toBeCloseTo(Math.log10(3) * base, -1);
  expect(reports).toContain('disconnected');
});

test('silence, a pause, faulty frames and a clock that is set back end nothing for good', () => {
  // Keeps the output quiet and records it: the address holds the token, which must not get into
  // the log.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const a = page('a');
  settle();
  const socket = a.socket()!;
  // Frames that are empty, end too early or can't be decoded. In [0, 2, 200, 1] the last two bytes
  // are the length 72 + 1 * 128 = 200, but no content follows.
  for (const frame of [[0], [0, 3, 0], [0, 2, 200, 1], [2, 0], [1, 3, 1, 9, 9], [7, 2, 255, 255], [], [5, 1]])
    socket.onmessage?.({ data: Uint8Array.from(frame).buffer });
  socket.onmessage?.({ data: 'text' as unknown as ArrayBuffer });
  expect(a.provider.wsconnected).toBe(true);
  expect(JSON.stringify(log.mock.calls)).not.toContain('token');

  // What is typed during a pause stays in the page's own document, and the service gets it after
  // `resume`.
  a.provider.suspend();
  a.doc.getMap('m').set('typed', 1);
  expect(service.note.getMap('m').size).toBe(0);
  a.provider.resume();
  settle();
  expect(service.note.getMap('m').get('typed')).toBe(1);

  // From here on closing a socket brings no `onclose`, and no frame arrives. The provider has to
  // notice the silence by itself and open a new socket without waiting for the old one to end.
  service.isDead = true;
  vi.advanceTimersByTime(WebsocketProvider.messageReconnectTimeout * 1.2);
  const second = a.socket();
  expect(second).not.toBe(socket);
  expect(a.provider.wsconnected).toBe(true);
  // Sets the clock back by an hour. If silence were measured by the date alone, it would seem to
  // last less than nothing, and the reconnect would be an hour late.
  vi.setSystemTime(Date.now() - 3_600_000);
  vi.advanceTimersByTime(WebsocketProvider.messageReconnectTimeout * 1.2);
  expect(a.socket()).not.toBe(second);
  expect(a.provider.wsconnected).toBe(true);
});

test('what others write while the answer that it builds on is on its way is there with it', () => {
  const text = service.note.getText('t');
  text.insert(0, 'one');
  const { doc, socket } = page('a');
  // The socket opens and the page asks for the note. The answer with 'one' now waits in the
  // socket.
  vi.advanceTimersByTime(1);
  // Hands the page the update ahead of the waiting answer. The length fits into one byte because
  // so small an update stays below 128 bytes.
  service.note.once('update', (update: Uint8Array) => {
    socket()?.onmessage?.({ data: Uint8Array.from([0, 2, update.length, ...update]).buffer });
  });
  text.insert(3, ' two');
  // The update builds on 'one', which the page lacks. Yjs keeps it back until that is there, so
  // nothing shows yet.
  expect(doc.getText('t').toString()).toBe('');
  // Just the first waiting frame arrives. That both words appear proves that the early update was
  // kept and not dropped.
  socket()?.arrive(1);
  expect(doc.getText('t').toString()).toBe('one two');
});

test('who has written for an hour without a connection goes on at once when it is back', () => {
  // The test compares time that is really spent, which a fake clock can't show.
  vi.useRealTimers();
  const sent: Uint8Array[] = [];
  let isOpen = false;
  const [own, other] = [new NoteSyncProtocol(new Doc({ gc: false })), new NoteSyncProtocol(new Doc())];
  // Takes the place of a provider: the first function receives the frames, and the second says
  // whether there is a connection.
  own.registerWrite(
    frame => sent.push(frame),
    () => isOpen,
  );
  const text = own.doc.getText('t');
  const timeOf = (run: () => void) => {
    const start = performance.now();
    run();
    return performance.now() - start;
  };
  const writing = timeOf(() => {
    for (let i = 0; i < 8000; i++) text.insert(i, 'a');
  });
  isOpen = true;
  // The first write after the break may not cost as much as half of the 8000 before it, so the
  // backlog can't be worked through again one by one at that moment.
  expect(timeOf(() => text.insert(8000, 'b'))).toBeLessThan(writing / 2);
  // The frames have to carry what was written while there was no connection too, or the other
  // document would lack the text that the last letter follows.
  for (const frame of sent) other.onMessage(frame);
  expect(other.doc.getText('t').toString()).toBe(text.toString());
});

test('pages end equal over connections that break, lag and lose frames', () => {
  // `who` is an index into three pages. `n` has one digit, which keeps the guid made from it well
  // formed and lets pages meet in the same ten threads.
  const step = fc.record({
    who: fc.nat(2),
    what: fc.constantFrom(
      'write',
      'comment',
      'mention',
      'delete',
      'drop',
      'arrive',
      'pause',
      'resume',
      'wait',
      'down',
      'up',
    ),
    n: fc.nat(9),
  });
  // Without `size: 'max'` fast-check would favour arrays far shorter than the permitted 60 steps.
  fc.assert(
    fc.property(fc.array(step, { maxLength: 60, size: 'max' }), steps => {
      // `beforeEach` runs once for the test but this function once for each run, so each run needs
      // a service without the notes of the last.
      service = new TestService();
      const pages = ['a', 'b', 'c'].map(page);
      vi.advanceTimersByTime(1);
      for (const { who, what, n } of steps) {
        const { doc, comments, provider, socket, name } = pages[who];
        const guid = `0000000${n}-0000-4000-8000-000000000000`;
        // The remainder keeps the place within the text: with a length of 4 and n = 9 it is 9 % 5
        // = 4, the end.
        if (what === 'write') doc.getText('t').insert(n % (doc.getText('t').length + 1), name + n);
        if (what === 'comment') {
          // The thread and its first comment share a guid. A page asks its own document whether
          // the thread exists, so two pages can create the same one at once.
          const first = { threadGuid: guid, guid, author: who + 1, text: name, createTime: n };
          if (comments.threadExists(guid)) comments.updateThread({ guid, status: n % 3, resolver: null });
          else comments.newThread(first, [n], Uint8Array.of(0));
        }
        if (what === 'mention' && comments.threadExists(guid))
          comments.newAtMention({ threadGuid: guid, commentGuid: guid, to: n });
        if (what === 'delete' && doc.getText('t').length > 3) doc.getText('t').delete(0, 2);
        // Frames that wait in the socket are lost with it, which the next connection has to make
        // up for.
        if (what === 'drop') provider.ws?.close();
        // With n = 0 nothing arrives, and a small n leaves the rest under way.
        if (what === 'arrive') socket()?.arrive(n);
        if (what === 'pause') provider.suspend();
        if (what === 'resume') provider.resume();
        if (what === 'wait') vi.advanceTimersByTime(n * 300);
        if (what === 'down' || what === 'up') service.isUp = what === 'up';
      }
      service.isUp = true;
      // The longest wait between attempts passes, so a page that was waiting to reconnect has had
      // its turn.
      vi.advanceTimersByTime(WebsocketProvider.maxReconnectTimeout);
      // A run can end within a pause. Pages that aren't paused are resumed too, which must change
      // nothing for them.
      for (const { provider } of pages) provider.resume();
      settle();
      const [a, ...others] = pages;
      for (const { doc, comments } of others) {
        expect(doc.getText('t').toString()).toBe(a.doc.getText('t').toString());
        for (const root of ['threads', 'comments', 'mentions'])
          expect(comments.doc.getMap(root).toJSON()).toEqual(a.comments.doc.getMap(root).toJSON());
      }
      // Ends the timers of this run, which would otherwise go on during the next on the same fake
      // clock.
      for (const { provider } of pages) provider.destroy();
    }),
    { numRuns: 30 },
  );
});

describe('who is there', () => {
  test('a state reaches the others, is kept alive, and goes when its client falls silent', () => {
    const a = page('a');
    const b = page('b');
    settle();
    a.awareness.awarenessController.setLocalStateField('user', { name: 'Ann' });
    settle();
    const seen = () => b.awareness.awarenessController.getState(a.doc.clientID);
    expect(seen()).toEqual({ user: { name: 'Ann' } });
    // Twenty times 12 seconds make four minutes without a change. The state survives them only if
    // it is renewed.
    for (let i = 0; i < 20; i++) settle();
    expect(seen()).toBeDefined();
    a.provider.disconnect();
    // After 48 seconds of silence the other's state is gone, while the page's own, still empty,
    // stays.
    for (let i = 0; i < 4; i++) settle();
    expect(seen()).toBeUndefined();
    expect(b.awareness.awarenessController.getLocalState()).toEqual({});
  });

  test('who comes back sees those who have not moved, and is seen, though nobody is told anything new', () => {
    const [a, b] = [page('a'), page('b')];
    settle();
    for (const { awareness, name } of [a, b])
      awareness.awarenessController.setLocalStateField('user', { name });
    settle();
    const names = ({ awareness }: typeof a) =>
      [...awareness.awarenessController.getStates().values()].map(({ user }) => user?.name).sort();
    // Puts an awareness frame straight into a page's socket, as if the service had sent it:
    // protocol 1, the length in one byte, then the states.
    const tell = ({ socket }: typeof a, states: Uint8Array) =>
      socket()!.deliver(Uint8Array.from([1, states.length, ...states]));
    expect([a, b].map(names)).toEqual([
      ['a', 'b'],
      ['a', 'b'],
    ]);

    a.provider.ws!.close();
    // Runs the `onclose` of the closed socket. The new one opens in the 10 ms below.
    vi.advanceTimersByTime(0);
    // The service takes a caret away together with its connection, and gives a newcomer those that it knows.
    b.awareness.awarenessController.removeAwarenessStates([a.doc.clientID]);
    vi.advanceTimersByTime(10);
    // This is the state that the page knew before the break. It has to be accepted though nothing
    // in it has changed.
    tell(a, b.awareness.encodeAwarenessUpdate([b.doc.clientID]));
    for (const { socket } of [a, b]) socket()!.arrive();
    expect([a, b].map(names)).toEqual([
      ['a', 'b'],
      ['a', 'b'],
    ]);
  });

  test('who moves, comes or goes while another composes a word is where he is once that word has ended', () => {
    const list = vi.fn();
    const awareness = new AwarenessProtocol(new Doc());
    const online = new OnlineCheckProtocol('d0', 0, 1, () => '#fff', list);
    const { provider } = connect([awareness, online]);
    const b = page('b');
    settle();
    // Frames still arrive during the pause, but neither the caret nor the device list may change
    // before `resume`.
    provider.suspend();
    b.awareness.awarenessController.setLocalStateField('user', { name: 'Ben' });
    connect([
      new OnlineCheckProtocol(
        'd1',
        1,
        2,
        () => '#fff',
        () => {},
      ),
    ]);
    vi.advanceTimersByTime(10);
    for (const socket of service.sockets) socket.arrive();
    expect(awareness.awarenessController.getState(b.doc.clientID)).toBeUndefined();
    expect(list).not.toHaveBeenCalled();
    provider.resume();
    // Nothing arrives between `resume` and this line, so what was held back has to be applied
    // within that call.
    expect(awareness.awarenessController.getState(b.doc.clientID)).toEqual({ user: { name: 'Ben' } });
    expect(list).toHaveBeenCalledWith([expect.objectContaining({ userDeviceID: 'd1' })]);
  });

  test('a page that announces its end is gone at once, and back when it stays', () => {
    const [a, b] = [page('a'), page('b')];
    settle();
    a.awareness.awarenessController.setLocalStateField('user', { name: 'Ann' });
    settle();
    const seen = () => b.awareness.awarenessController.getState(a.doc.clientID);
    // Both pages live in one window. No time passes before the check, so the state can't have gone
    // by running out.
    dispatchEvent(new Event('beforeunload'));
    for (const socket of service.sockets) socket.arrive();
    expect(seen()).toBeUndefined();
    settle();
    expect(seen()).toEqual({ user: { name: 'Ann' } });
  });

  test('the host hears of each other device, and when one stops answering', () => {
    const lists: unknown[][] = [[], []];
    const protocol = (i: number) =>
      new OnlineCheckProtocol(
        `d${i}`,
        i,
        i && 300,
        () => '#fff',
        list => lists[i].push(structuredClone(list)),
      );
    const a = connect([protocol(0)]);
    const b = connect([protocol(1)]);
    settle();
    // One list in 12 seconds: checks that find nothing new aren't told.
    expect(lists[0]).toMatchObject([[{ userDeviceID: 'd1', userID: 300, status: 0, userType: 1 }]]);
    expect(lists[1]).toMatchObject([[{ userDeviceID: 'd0', status: 0, userType: 0 }]]);
    expect((lists[1][0] as object[])[0]).not.toHaveProperty('userID');
    b.provider.disconnect();
    // Over five minutes the host hears of three stages: the device answers, it has stopped
    // answering, it is off the list.
    for (let i = 0; i < 25; i++) settle();
    expect(lists[0].map(list => (list as { status: number }[]).map(({ status }) => status))).toEqual([
      [0],
      [1],
      [],
    ]);
    a.provider.disconnect();
  });
});

test.each([
  [1, true],
  [101, true],
  [1000, true],
  [0, false],
  [200, false],
])('a conversion and the reply %i', (code, isVerdict) => {
  const finished = vi.fn();
  const protocol = new ConvertProtocol(new Doc(), finished);
  // Codes from 128 on take two bytes, the low seven bits first: 1000 = 7 * 128 + 104 becomes 232,
  // 7.
  protocol.onMessage(Uint8Array.from([4, 0, ...(code < 128 ? [code] : [(code & 127) | 128, code >> 7])]));
  expect(finished.mock.calls).toEqual(isVerdict ? [[code]] : []);
  // A verdict isn't followed by a second call when the time runs out. A reply that is none leaves
  // the wait going, which then ends with 102.
  vi.advanceTimersByTime(30_000);
  expect(finished).toHaveBeenCalledTimes(1);
  expect(finished).toHaveBeenCalledWith(isVerdict ? code : 102);
});

test('what is written and said while the service still takes a note in reaches it when the note closes', () => {
  const doc = new Doc({ gc: false });
  const text = doc.getText('t');
  text.insert(0, 'one');
  const convert = new ConvertProtocol(doc, () => {});
  const comments = new commentingDelegator({ guid: 'g', shard: 0, userId: 1 });
  const commentSync = new CommentSyncProtocol(comments, false);
  const { provider } = connect([convert, new NoteSyncProtocol(doc, false), commentSync]);
  // The note goes out when the socket opens. No frame is ever let through to the page, so it
  // learns of no verdict.
  vi.advanceTimersByTime(1);
  expect(service.note.getText('t').toString()).toBe('one');
  text.insert(3, ' two');
  comments.newThread({ threadGuid: 't', guid: 't', author: 1, text: 'Why?' }, [], new Uint8Array());
  // What is left has to be sent before the socket closes, since a closed TestSocket drops what it
  // is given.
  provider.destroy();
  expect(service.note.getText('t').toString()).toBe('one two');
  expect([...service.comments.getMap('threads').keys()]).toEqual(['t']);
});

test('a note goes out to be shared though its writer has left off in the middle of a word', () => {
  const doc = new Doc({ gc: false });
  doc.getText('t').insert(0, 'one');
  const { provider } = connect([new ConvertProtocol(doc, () => {}), new NoteSyncProtocol(doc, false)]);
  // The pause begins before the socket opens, so the note is first sent in the midst of it.
  provider.suspend();
  vi.advanceTimersByTime(1);
  expect(service.note.getText('t').toString()).toBe('one');
});

test('traffic rests while text is composed or a menu of the note is open', () => {
  // The element has to be in the document before `connect`, because `installSuspension` looks it
  // up to listen on it.
  const note = document.body.appendChild(document.createElement('vq-note'));
  const { provider } = connect([]);
  const compose = (type: string) => note.dispatchEvent(new CompositionEvent(type));
  const seen = [provider.messageSuspend];
  const step = (run: () => unknown) => {
    run();
    seen.push(provider.messageSuspend);
  };
  step(() => compose('compositionstart'));
  step(() => dispatchToStore(showConvertMenu({ nodeTypeName: 'p' })));
  // The word has ended but the menu is still open, so traffic keeps resting until that is hidden
  // too.
  step(() => compose('compositionend'));
  step(() => dispatchToStore(hideConvertMenu()));
  expect(seen).toEqual([false, true, true, true, false]);
  // No event tells that a word has ended in a note that was locked for a moment.
  noteLives.begin().stand();
  noteLives.current.access.setByHost(true);
  step(() => compose('compositionstart'));
  // Locks and unlocks at once. Nobody may write in between, which alone has to end the
  // composition.
  step(() => noteLives.current.access.lock()());
  expect(seen.slice(-2)).toEqual([true, false]);
  note.remove();
});
