/*
 * Plays random sequences of network, user and host steps against a real `SharedAPI` and compares
 * it with a simple model of what should happen. `World` holds both: its public methods are the
 * steps, and the engine's calls come back through `TestHost`, where each show is checked against
 * the expected state. Timers are counted after every step. At the end, `settle` lets the
 * outstanding events through, and those the service took must equal those the user caused. All of
 * it runs on a fake clock.
 */
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setConfig } from '../environment/settings';
import type { InAppMessage, MessageRequest } from '../records/CommunicationEngineTypes';
import { link, message, TestHost } from './testing/testHost';

const cooldownPeriodMillis = 45_000;
/**
 * Two messages share each placement, so one can be dismissed or expire while the other is still
 * due there.
 */
const placements: Record<string, number> = { a: 0, b: 0, c: 1, d: 1 };

/** A device, its user and the service, on a network that delays and loses. */
class World {
  /** A slow service: it goes on sending what the user has dismissed. */
  private readonly published = new Map<string, InAppMessage>();
  private requests: { request: MessageRequest; sentAt: number }[] = [];
  /** The last of them, as far as the engine knows. */
  private isUnanswered = false;
  /**
   * Kept over a restart, so a template that the earlier engine asked for can reach the next one.
   */
  private readonly fetches: string[] = [];
  private savedState = '';
  private host!: TestHost;

  private shown: { key: string; since: number; visible: boolean } | undefined;
  /** As the last answer that counted had them. */
  private expiries = new Map<string, number>();
  /** What was dismissed, until an answer leaves it out that came after the service had heard of it. */
  private readonly dismissed = new Set<string>();
  /**
   * Dismissed keys whose DISMISS event has not yet come with a request whose answer counted.
   */
  private readonly unheard = new Set<string>();
  /**
   * Lets the first show pass the cooldown check: the time since then is infinite.
   */
  private lastDismissTime = Number.NEGATIVE_INFINITY;
  readonly recordedEvents: string[] = [];
  readonly takenEvents: string[] = [];

  constructor() {
    for (const key in placements) this.publish(key, true, 10 ** 9);
    this.restart();
    this.answer(true);
    while (this.fetches.length > 0) this.fetch();
  }

  restart(): void {
    // Read before the timers are cleared; otherwise expiries and dismissals would be compared with
    // a clock that had jumped back.
    const time = Date.now();
    vi.clearAllTimers(); // Sets the clock back, too.
    vi.setSystemTime(time);
    // Settings belong to the module, not to the engine, so a new host alone would inherit the old
    // cooldown.
    setConfig({});
    this.shown = undefined;
    this.requests = [];
    this.host = new TestHost((operation, argument) => {
      if (operation === 'syncMessages') {
        this.requests.push({ request: argument, sentAt: Date.now() });
        this.isUnanswered = true;
      } else if (operation === 'fetchHtml') this.fetches.push(argument);
      else if (operation === 'saveState') this.savedState = argument;
      else if (operation === 'dismissMessage') this.shown = undefined;
      else if (operation === 'show') this.show(argument.html!);
    });
    this.host.start(this.savedState);
  }

  private show(key: string): void {
    expect(this.shown, 'two messages at once').toBeUndefined();
    expect([...this.dismissed], 'a dismissed message').not.toContain(key);
    // Also fails for a key that the last counted answer left out, as its expiry is then undefined.
    expect(this.expiries.get(key), 'an expired message').toBeGreaterThan(Date.now());
    expect(Date.now() - this.lastDismissTime, 'in the cooldown').toBeGreaterThanOrEqual(cooldownPeriodMillis);
    this.shown = { key, since: Date.now(), visible: false };
  }

  publish(key: string, offline: boolean, lifetime: number): void {
    const expires = Date.now() + lifetime;
    this.published.set(key, message(key, { offline, expires, placement: placements[key] }));
  }

  withdraw(key: string): void {
    this.published.delete(key);
  }

  answer(newest: boolean): void {
    const sent = newest ? this.requests.at(-1) : this.requests[0];
    if (!sent) return;
    const { request, sentAt } = sent;
    const messages = [...this.published.values()];
    const heard: string[] = [];
    // Only the last request still waits for its answer, and not for long.
    if (sent === this.requests.at(-1) && Date.now() < sentAt + 20_000) {
      for (const { type, messageKey, timeOccurred } of request.events ?? []) {
        this.takenEvents.push(`${type} ${messageKey} ${timeOccurred}`);
        if (type === 1) heard.push(messageKey!);
      }
      this.expiries = new Map(messages.map(({ key, expires }) => [key!, Number(expires)]));
      // Runs before `heard` leaves `unheard`. If this request is the first to carry the dismissal
      // of "a", "a" is still unheard here and stays dismissed; only a later answer without "a"
      // releases it, and "a" may then be published and shown again.
      for (const key of this.dismissed)
        if (!this.published.has(key) && !this.unheard.has(key)) this.dismissed.delete(key);
      for (const key of heard) this.unheard.delete(key);
      // Emptied before the engine gets the answer, so a request that it sends in response is kept,
      // and `settle` answers that one too.
      this.requests = [];
      this.isUnanswered = false;
    } else this.requests = this.requests.filter(other => other !== sent);
    const { guid: messageRequestGuid } = request;
    // Late and outdated answers are delivered as well; the model did not change for them, so the
    // engine has to ignore them.
    this.host.engine.processServerResponse({
      messages,
      messageRequestGuid,
      config: { cooldownPeriodMillis },
    });
  }

  fetch(): void {
    const uri = this.fetches.shift();
    // The HTML is the bare key, "a" for "template:a", which is how `show` can tell the message
    // from `argument.html`.
    if (uri) this.host.engine.htmlFetched(uri, uri.replace('template:', ''));
  }

  request(placement: number): void {
    this.host.engine.requestPlacement(placement);
  }

  confirm(): void {
    if (!this.shown || this.shown.visible) return;
    this.shown.visible = true;
    // Comes before the call to the engine: `record` moves the clock by 1 ms and notes the time,
    // and the engine must stamp its event with the same one.
    this.record(0);
    this.host.engine.placementIsVisible(placements[this.shown.key]);
  }

  decline(): void {
    if (!this.shown || this.shown.visible) return;
    const { key } = this.shown;
    this.shown = undefined;
    this.host.engine.placementWillNotBeVisible(placements[key]);
  }

  click(): void {
    if (!this.shown?.visible) return;
    this.record(2);
    this.host.engine.userAction(placements[this.shown.key], link({ e: 'click' }));
  }

  dismiss(byLink: boolean): void {
    if (!this.shown?.visible) return;
    const { key } = this.shown;
    this.record(1);
    this.dismissed.add(key);
    this.unheard.add(key);
    this.lastDismissTime = Date.now();
    // By link, the engine has to close the message itself: `shown` stays set until its
    // `dismissMessage` call, and without that the next show would fail.
    if (byLink) this.host.engine.userAction(placements[key], link({ d: true }));
    else {
      this.shown = undefined;
      this.host.engine.placementWasDismissed(placements[key]);
    }
  }

  /** The host means another message than the engine, which stops until the host starts it again. */
  disagree(): void {
    if (!this.shown) return;
    // Always differs from the placement shown: 0 becomes 1, and 1 becomes 2.
    const other = placements[this.shown.key] + 1;
    const { engine } = this.host;
    if (this.shown.visible) engine.placementWasDismissed(other);
    else engine.placementIsVisible(other);
    this.shown = undefined;
    this.host.start(this.savedState);
  }

  /** Whatever began or ended: it looks for news, tries its last request again, and waits for each template. */
  expectNoTimerLeft(): void {
    // With an unanswered request and fetches for a, a and b, this allows 1 + 1 + 2 = 4 timers.
    const allowed = 1 + Number(this.isUnanswered) + new Set(this.fetches).size;
    expect(vi.getTimerCount(), 'timers').toBeLessThanOrEqual(allowed);
  }

  wait(time: number): void {
    vi.advanceTimersByTime(time);
    // The host gives up after the same 300,000 ms as the engine, so a later `confirm` does
    // nothing.
    if (this.shown && !this.shown.visible && Date.now() - this.shown.since >= 300_000) this.shown = undefined;
  }

  /** The network holds until the service has all it is owed. */
  settle(): void {
    this.restart();
    while (this.requests.length > 0) this.answer(true);
  }

  private record(type: number): void {
    // Nobody does two things within a millisecond.
    vi.advanceTimersByTime(1);
    this.recordedEvents.push(`${type} ${this.shown?.key} ${Date.now()}`);
  }
}

/**
 * `keyof` sees public members only, which leaves out `show` and `record`; mapping fields to
 * `never` drops the event lists.
 */
type Step = keyof {
  [Name in keyof World as World[Name] extends (...args: any[]) => void ? Name : never]: unknown;
};
const step = (name: Step, ...args: fc.Arbitrary<unknown>[]) => fc.tuple(fc.constant(name), ...args);

const key = fc.constantFrom(...Object.keys(placements));
const request = step('request', fc.constantFrom(0, 1));
/**
 * `request` and `confirm` are listed twice to be drawn twice as often. Without `size: 'max'`,
 * fast-check would favour sequences far shorter than 100.
 */
const steps = fc.array(
  fc.oneof(
    step('publish', key, fc.boolean(), fc.constantFrom(40_000, 10 ** 9)),
    step('withdraw', key),
    step('answer', fc.boolean()),
    step('fetch'),
    request,
    request,
    step('confirm'),
    step('confirm'),
    step('decline'),
    step('click'),
    step('dismiss', fc.boolean()),
    step('disagree'),
    step('wait', fc.constantFrom(1, 10_000, 20_000, 45_000, 300_000, 5 * 10 ** 7)),
    step('restart'),
  ),
  { maxLength: 100, size: 'max' },
);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * A configured seed of 7 gives 70 to 79; without one the seeds are 0 to 9, so every run repeats
 * the same sequences.
 */
const seeds = Array.from({ length: 10 }, (_, round) => (fc.readConfigureGlobal().seed ?? 0) * 10 + round);

test.each(seeds)(
  'whatever happens in whatever order, one live message shows at a time, no event is lost, no timer left (%i)',
  seed => {
    let events = 0;
    fc.assert(
      fc.property(steps, sequence => {
        vi.setSystemTime(1_800_000_000_000);
        const world = new World();
        for (const [name, ...args] of sequence) {
          (world[name] as (...args: unknown[]) => void)(...args);
          world.expectNoTimerLeft();
        }
        world.settle();
        // Sorted because the order of arrival does not matter. Duplicates stay in, so an event
        // taken twice fails just like a lost one.
        expect(world.takenEvents.sort()).toEqual(world.recordedEvents.sort());
        events += world.recordedEvents.length;
      }),
      { numRuns: 50, seed },
    );
    // The sequences do reach the states in question.
    expect(events).toBeGreaterThan(30);
  },
);
