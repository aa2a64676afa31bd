/*
 * Connects a `SharedAPI` to a fake host: each operation the engine calls is added to `calls` and
 * then passed to an optional callback. Tests drive the engine with `start` and `answer` and read
 * the calls back with the query methods. The two functions at the end build messages and link
 * payloads with little typing.
 */
import type { Operations } from '../../bridge/service';
import type { MainAppV2 } from '../../records/CommunicationEngineClient';
import type { InAppMessage, MessageRequest, MessageResponse } from '../../records/CommunicationEngineTypes';
import { SharedAPI } from '../SharedAPI';

type Operation = keyof typeof MainAppV2;
type ArgumentOf<Name extends Operation> = NonNullable<Parameters<Operations<typeof MainAppV2>[Name]>[0]>;
/**
 * A union of pairs, one for each operation, so that comparing `operation` in a callback also
 * narrows `argument`.
 */
type HostCall = { [Name in Operation]: [operation: Name, argument: ArgumentOf<Name>] }[Operation];

/** A host for tests: it keeps every call of the engine, in order. */
export class TestHost {
  readonly calls: [Operation, ...unknown[]][] = [];
  /**
   * Index of the first call that `takeNames` has not returned yet.
   */
  private seen = 0;
  readonly engine: SharedAPI;

  constructor(onCall: (...call: HostCall) => void = () => {}) {
    const serve = (operation: Operation) => (argument?: unknown) => {
      this.calls.push([operation, argument]);
      onCall(...([operation, argument] as HostCall));
    };
    this.engine = new SharedAPI({
      dismissMessage: serve('dismissMessage'),
      saveState: serve('saveState'),
      show: serve('show'),
      fetchHtml: serve('fetchHtml'),
      sendAnalyticsEvent: serve('sendAnalyticsEvent'),
      syncMessages: serve('syncMessages'),
      placementsAvailable: serve('placementsAvailable'),
      log: serve('log'),
    });
  }

  start(savedState = ''): void {
    const bytes = new TextEncoder().encode(savedState);
    this.engine.initialize({ uiLanguage: 'en', supportedPlacements: [0, 1, 2], savedState: bytes });
  }

  /** The arguments of every call of one operation so far. */
  all<Name extends Operation>(operation: Name): ArgumentOf<Name>[] {
    return this.calls
      .filter(([name]) => name === operation)
      .map(([, argument]) => argument as ArgumentOf<Name>);
  }

  last<Name extends Operation>(operation: Name): ArgumentOf<Name> {
    // Undefined at run time if there was no such call, so `answer` throws before the first sync
    // request.
    return this.all(operation).at(-1)!;
  }

  /** The names of the calls since the last look. */
  takeNames(): Operation[] {
    const fresh = this.calls.slice(this.seen);
    this.seen = this.calls.length;
    return fresh.map(([name]) => name);
  }

  /** Answers the last sync request. */
  answer(messages: InAppMessage[], more: MessageResponse = {}): void {
    const { guid }: MessageRequest = this.last('syncMessages');
    // `more` comes last and can replace the guid, for instance to answer an outdated request.
    this.engine.processServerResponse({ messages, messageRequestGuid: guid, ...more });
  }

  /** Starts the engine and gives it messages with their HTML. */
  startWith(...messages: InAppMessage[]): void {
    this.start();
    this.answer(messages);
    // `all` returns a new array, so templates requested during the loop are not served.
    for (const uri of this.all('fetchHtml')) this.engine.htmlFetched(uri, `<p>${uri}</p>`);
  }
}

export const message = (key: string, more: InAppMessage = {}): InAppMessage => ({
  key,
  placement: 0,
  offline: false,
  expires: Number.MAX_SAFE_INTEGER,
  content: { templateUri: `template:${key}` },
  ...more,
});

/**
 * `btoa` throws on characters above U+00FF, so payloads have to stay within that range.
 */
export const link = (payload: unknown): string => btoa(JSON.stringify(payload));
