/*
 * Drives the engine through a `TestHost` that records what the engine asks of it, and checks which
 * calls come, in which order and when. A test usually starts the engine, answers its sync with
 * messages, delivers their templates and then plays the host's part: request, visible, dismissed,
 * link clicked. Time is faked, so the limits for answers, cooldowns and unanswered shows are
 * tested to the millisecond. `last` and `all` look at the recorded calls of one operation, while
 * `takeNames` gives the names since it was last called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setConfig, setDebugParams } from '../environment/settings';
import { link, message, TestHost } from './testing/testHost';

const minute = 60_000;
/**
 * The event types as numbers, as they stand in the `events` of a sync request.
 */
const [show, dismiss, track] = [0, 1, 2];

// The date is faked along with the timers, so ages and cooldowns grow only when a test advances
// the clock.
beforeEach(() => {
  vi.useFakeTimers({ now: 1_800_000_000_000 });
});
// Config and debug switches belong to the module and not to one engine, so a cooldown set in one
// test would otherwise hold back messages in the next.
afterEach(() => {
  vi.useRealTimers();
  setConfig({});
  setDebugParams({ frequentSyncs: false, alwaysProcessServerResponse: false });
});

const typesOf = (request: any) => request.events.map((event: any) => event.type);

// `initialize` applies `debugParams` before it looks at the language, so the refused call has
// still switched on frequent syncs. That is why a sync follows within a minute here, where it
// otherwise takes hours.
test('without a language nothing starts, and the debug switches of the call still count', () => {
  const host = new TestHost();
  host.engine.requestPlacement(0);
  host.engine.initialize({ debugParams: { frequentSyncs: true } });
  expect(host.takeNames()).toEqual(['log', 'log']);
  host.start();
  expect(host.takeNames()).toEqual(['saveState', 'placementsAvailable', 'syncMessages']);
  host.start();
  vi.advanceTimersByTime(minute);
  expect(host.takeNames()).toEqual(['syncMessages']);
});

test('what follows from a call reaches the host in a fixed order', () => {
  const host = new TestHost();
  host.start();
  host.answer([message('a', { offline: true, placement: 2 }), message('b'), message('c', { placement: 2 })]);
  host.takeNames();
  for (const key of ['a', 'b', 'c']) host.engine.htmlFetched(`template:${key}`, key);
  // Placements come in the order of their messages and once each: `a` and `c` share 2, and `b`
  // adds 0.
  expect(host.last('placementsAvailable')).toEqual([2, 0]);

  host.takeNames();
  host.engine.requestPlacement(2);
  expect(host.last('show')).toEqual({ placement: 2, html: 'a', priority: 1 });
  host.engine.placementIsVisible(2);
  // The request itself changes nothing worth saving and leads to `show` alone. The other three
  // calls come from `placementIsVisible`, with the state saved before the event leaves.
  expect(host.takeNames()).toEqual(['show', 'saveState', 'syncMessages', 'sendAnalyticsEvent']);

  host.answer([message('a'), message('b')]);
  host.takeNames();
  // The fake clock stands still, so one millisecond of cooldown is enough to keep `b` from being
  // offered after the click.
  setConfig({ cooldownPeriodMillis: 1 });
  host.engine.userAction(2, link({ e: 'clicked', d: true }));
  expect(host.last('sendAnalyticsEvent')).toEqual({
    category: 'communication_engine',
    action: 'a',
    label: 'track-clicked',
  });
  expect(host.last('placementsAvailable')).toEqual([]);
  // One link makes two actions. The click is saved, synced and reported first; then the host is
  // told to close, and the dismissal is saved. It causes no second sync, because the one with the
  // click is still unanswered.
  expect(host.takeNames()).toEqual([
    ...['saveState', 'syncMessages', 'sendAnalyticsEvent'],
    ...['dismissMessage', 'saveState', 'placementsAvailable'],
  ]);
});

test('a message is checked with the service at the last second when the last answer is 30 seconds old', () => {
  const host = new TestHost();
  host.startWith(message('a'), message('other', { placement: 1 }));
  // One millisecond short of the limit the message is shown at once; at 30,000 the same request
  // leads to a sync instead.
  vi.advanceTimersByTime(29_999);
  host.engine.requestPlacement(0);
  expect(host.last('show')).toMatchObject({ html: '<p>template:a</p>' });
  host.engine.placementWillNotBeVisible(0);

  vi.advanceTimersByTime(1);
  host.takeNames();
  host.engine.requestPlacement(0);
  expect(host.last('syncMessages')).toMatchObject({ knownMessages: [{ key: 'a' }, { key: 'other' }] });
  host.engine.requestPlacement(1);
  // Asking for placement 1 while the check is under way sends no second sync.
  expect(host.takeNames()).toEqual(['syncMessages']);

  // After 20 seconds the unanswered check has run out, so this request starts a new one, and its
  // answer brings the show.
  vi.advanceTimersByTime(20_000);
  host.engine.requestPlacement(0);
  // The page knows the content: the service left it out.
  host.answer([message('a', { content: undefined }), message('other')]);
  expect(host.all('show')).toHaveLength(2);
  host.engine.placementWillNotBeVisible(0);

  vi.advanceTimersByTime(30_000);
  host.engine.requestPlacement(0);
  // The check finds that the service no longer has the message, so nothing is shown now or at the
  // next request.
  host.answer([]);
  host.engine.requestPlacement(0);
  expect(host.all('show')).toHaveLength(2);
});

test('an offline message needs no check', () => {
  const host = new TestHost();
  host.startWith(message('a', { offline: true }));
  vi.advanceTimersByTime(5 * 60 * minute);
  host.engine.requestPlacement(0);
  expect(host.last('show').html).toBe('<p>template:a</p>');
});

// One request is in flight at a time. `show` leaves at once, both clicks wait for its answer, and
// an answer counts only if it comes in less than 20 seconds.
test('events wait for the answer to the request in flight, and go again until one counts', () => {
  const host = new TestHost();
  host.startWith(message('a'));
  host.engine.requestPlacement(0);
  host.takeNames();
  host.engine.placementIsVisible(0);
  expect(typesOf(host.last('syncMessages'))).toEqual([show]);
  for (const e of ['one', 'two']) host.engine.userAction(0, link({ e }));
  expect(host.all('syncMessages')).toHaveLength(2);

  vi.advanceTimersByTime(19_999);
  host.answer([message('a')]);
  expect(typesOf(host.last('syncMessages'))).toEqual([track, track]);

  // At exactly 20,000 milliseconds the answer comes too late. The two clicks stay queued and go
  // out again, later joined by the dismissal.
  vi.advanceTimersByTime(20_000);
  host.answer([]);
  expect(host.all('syncMessages')).toHaveLength(3);
  vi.advanceTimersByTime(40_000);
  expect(host.all('syncMessages')).toHaveLength(4);
  host.engine.placementWasDismissed(0);
  vi.advanceTimersByTime(2 * minute);
  expect(typesOf(host.last('syncMessages'))).toEqual([track, track, dismiss]);
  // This answer is in time and settles all three events. With nothing left to send, the next sync
  // is the regular one, between 11 and 12 hours later.
  host.answer([]);
  vi.advanceTimersByTime(11 * 60 * minute);
  expect(host.all('syncMessages')).toHaveLength(5);
  vi.advanceTimersByTime(60 * minute);
  expect(host.all('syncMessages')).toHaveLength(6);
});

// The stray answer has an empty message list, which would remove `a` if it were accepted. Only its
// cooldown of 1000 milliseconds takes effect, and that is what delays `b` at the end: 999 is too
// early, 1000 is enough.
test('an answer to no request in flight changes the cooldown only, unless debugging takes any', () => {
  const host = new TestHost();
  host.startWith(message('a'));
  const stray = { messageRequestGuid: 'other', messages: [], config: { cooldownPeriodMillis: 1000 } };
  host.engine.processServerResponse(stray);
  host.engine.requestPlacement(0);
  expect(host.all('show')).toHaveLength(1);
  host.engine.placementIsVisible(0);
  host.engine.placementWasDismissed(0);
  setDebugParams({ alwaysProcessServerResponse: true });
  host.engine.processServerResponse({ messages: [message('b')] });
  host.engine.htmlFetched('template:b', 'b');

  vi.advanceTimersByTime(999);
  host.engine.requestPlacement(0);
  expect(host.all('show')).toHaveLength(1);
  vi.advanceTimersByTime(1);
  host.engine.requestPlacement(0);
  expect(host.last('show').html).toBe('b');
});

test('a template is requested twice, and again after a failed fetch once the service answers', () => {
  const host = new TestHost();
  host.start();
  host.answer([message('a')]);
  vi.advanceTimersByTime(24 * 60 * minute);
  expect(host.all('fetchHtml')).toEqual(['template:a', 'template:a']);
  // A call without HTML reports a failed fetch. Neither this nor the request below causes a third
  // fetch; only the next answer of the service does.
  host.engine.htmlFetched('template:a');
  host.engine.requestPlacement(0);
  expect(host.all('fetchHtml')).toHaveLength(2);
  host.answer([message('a')]);
  expect(host.all('fetchHtml')).toHaveLength(3);
  host.engine.htmlFetched('template:a', 'now');
  // An empty result that comes late does not replace the template already held.
  host.engine.htmlFetched('template:a');
  host.engine.requestPlacement(0);
  expect(host.last('show').html).toBe('now');
});

// A wrong placement means that host and engine disagree about what is on the screen, so the engine
// stops showing anything. A start from the saved state brings it back, message and template
// included, without a new fetch.
test.each([
  ['placementIsVisible', 'Acknowledging show, but client passed 2 when it should have been 0'],
  ['placementWillNotBeVisible', 'Aborting show, but client passed 2 when it should have been 0'],
] as const)('%s for another placement stops the engine until the host starts it again', (call, problem) => {
  const host = new TestHost();
  host.startWith(message('a', { offline: true }));
  host.engine.requestPlacement(0);
  host.engine[call](2);
  expect(host.last('log')).toContain(problem);
  host.engine.requestPlacement(0);
  expect(host.all('show')).toHaveLength(1);
  host.start(host.last('saveState'));
  host.engine.requestPlacement(0);
  expect(host.all('show')).toHaveLength(2);
});

// Starting three more times must leave as many timers as the first start did; a leftover would add
// syncs or fetches of its own.
test('an engine that is started again leaves no timer of the one before', () => {
  const host = new TestHost();
  host.startWith(message('a'));
  const before = vi.getTimerCount();
  for (let i = 0; i < 3; i++) host.startWith(message('a'));
  expect(vi.getTimerCount()).toBe(before);
});

test('an engine that was stopped and started again sends no event twice', () => {
  const host = new TestHost();
  host.startWith(message('a', { offline: true }));
  host.engine.requestPlacement(0);
  host.engine.placementIsVisible(0);
  // The message is at placement 0, so this mismatch stops the engine while the sync with the show
  // event is still unanswered.
  host.engine.placementWasDismissed(2);
  host.start(host.last('saveState'));
  host.answer([message('a')]);
  vi.advanceTimersByTime(5 * minute);
  host.engine.requestPlacement(1);
  // Counts over all syncs, those before the stop and those after the new start.
  expect(host.all('syncMessages').flatMap(typesOf)).toEqual([show]);
});

test('a closed message stays closed, though an answer lacks it before the service has heard of that', () => {
  const host = new TestHost();
  const closed = message('a', { offline: true });
  host.startWith(closed);
  host.engine.requestPlacement(0);
  host.engine.placementIsVisible(0);
  host.engine.placementWasDismissed(0);
  // This answers the sync that left before the message was closed and carried only the show event.
  // Its missing message therefore does not prove that the service knows of the closing, and the
  // engine must go on remembering the key.
  host.answer([]);
  host.answer([closed]);
  // Every requested template is delivered, so a missing show cannot be due to missing HTML.
  for (const uri of host.all('fetchHtml')) host.engine.htmlFetched(uri, 'a');
  vi.advanceTimersByTime(24 * 60 * minute);
  host.engine.requestPlacement(0);
  expect(host.all('show')).toHaveLength(1);
});

// The callback runs at each host call, and its exception stands for a host that cannot write.
// Logging fails too, so reporting the failure must not throw either.
test('on a device that is full a message still shows and closes, and what happened is saved once there is room', () => {
  let isFull = true;
  const host = new TestHost((...[operation]) => {
    if (isFull && (operation === 'saveState' || operation === 'log')) throw new Error('no room');
  });
  host.startWith(message('a', { offline: true }));
  host.engine.requestPlacement(0);
  host.engine.placementIsVisible(0);
  host.engine.userAction(0, link({ e: 'clicked', d: true }));
  expect([host.all('show').length, host.all('dismissMessage')]).toEqual([1, [0]]);
  isFull = false;
  // Any later action gives the saver another chance, and it then writes the whole state, including
  // the dismissal that could not be saved before.
  host.engine.requestPlacement(0);
  expect(JSON.parse(host.last('saveState'))).toMatchObject({ dismissedKeys: ['a'] });
});

test('a sync that the host fails to pass on is tried again', () => {
  // The host records a call before this runs, so the first two syncs fail and the third gets
  // through.
  const host = new TestHost((...[operation]) => {
    if (operation === 'syncMessages' && host.all(operation).length < 3) throw new Error('not now');
  });
  host.startWith(message('a', { offline: true }));
  host.engine.requestPlacement(0);
  host.engine.placementIsVisible(0);
  vi.advanceTimersByTime(10 * minute);
  expect(host.all('syncMessages').length).toBeGreaterThan(2);
});

test('a show that the host leaves unanswered is over after five minutes, at the next request', () => {
  const host = new TestHost();
  host.startWith(message('a', { offline: true }), message('b', { offline: true, placement: 1 }));
  host.engine.requestPlacement(0);
  // Closing by link does not end a show that was never reported visible: a request for placement 1
  // still gets nothing at 299,999 milliseconds.
  host.engine.userAction(0, link({ d: true }));
  vi.advanceTimersByTime(299_999);
  host.engine.requestPlacement(1);
  expect(host.all('show')).toHaveLength(1);
  vi.advanceTimersByTime(1);
  // This single request first drops the old show and then brings up the message at placement 1.
  host.engine.requestPlacement(1);
  expect(host.last('show')).toMatchObject({ placement: 1 });
});

test('the cooldown outlives the page, but not a clock that was set back', () => {
  const host = new TestHost();
  host.startWith(message('a', { offline: true }), message('b', { offline: true }));
  setConfig({ cooldownPeriodMillis: 10 * minute });
  host.engine.requestPlacement(0);
  host.engine.placementIsVisible(0);
  host.engine.placementWasDismissed(0);

  // Acts as a page that is loaded anew: the config is emptied, so the cooldown can only come from
  // the saved state.
  const restart = () => {
    setConfig({});
    const next = new TestHost();
    next.start(host.last('saveState'));
    return next;
  };
  expect(restart().last('placementsAvailable')).toEqual([]);
  vi.advanceTimersByTime(10 * minute);
  expect(restart().last('placementsAvailable')).toEqual([0]);
  // The saved closing now lies almost a year in the future. The engine may wait for one cooldown
  // at most, not until the clock has caught up.
  vi.setSystemTime(Date.now() - 365 * 24 * 60 * minute);
  const earlier = restart();
  vi.advanceTimersByTime(10 * minute);
  earlier.engine.requestPlacement(0);
  expect(earlier.all('show')).toHaveLength(1);
});

// JSON that is cut off, JSON that is no state object, and a state whose members have the wrong
// types. None may stop the start or leave traces in the first sync.
test.each([
  '{"version":1,"mess',
  'null',
  '[]',
  '{"version":1,"messages":5,"events":[null,{}],"templates":[1,["a"]],"dismissedKeys":{}}',
])('the saved state %s starts an empty engine', saved => {
  const host = new TestHost();
  host.start(saved);
  host.answer([message('a')]);
  host.engine.htmlFetched('template:a', 'a');
  host.engine.requestPlacement(0);
  expect(host.last('show').html).toBe('a');
  expect(host.all('syncMessages')[0]).toMatchObject({ knownMessages: [], events: [] });
});

test('the payload of a link is an object, in ASCII, UTF-8 or one byte for a letter', () => {
  const host = new TestHost();
  host.startWith(message('a'));
  host.engine.requestPlacement(0);
  host.engine.placementIsVisible(0);
  const utf8 = new TextEncoder().encode('{"e":"打开"}');
  // The second payload has its `+` turned into a space, as reading a query string does. The last
  // two are valid but do nothing: there is no event name, and `d` is 1 instead of `true`.
  for (const payload of [
    link({ e: 'café' }),
    link({ e: 'a>>>' }).replace('+', ' '),
    btoa(String.fromCharCode(...utf8)),
    link({}),
    link({ d: 1, e: '' }),
  ])
    host.engine.userAction(0, payload);
  // Answers the sync with the show event, so that the waiting clicks leave together in the next
  // one.
  host.answer([]);
  expect(host.last('syncMessages').events!.map((event: any) => event.label)).toEqual([
    'café',
    'a>>>',
    '打开',
  ]);
  // No base64, no JSON, `null`, an array and an empty text: each throws to the caller before any
  // action is made.
  for (const payload of ['%', btoa('x'), link(null), link([]), ''])
    expect(() => host.engine.userAction(0, payload)).toThrow();
  expect(host.all('dismissMessage')).toEqual([]);
});
