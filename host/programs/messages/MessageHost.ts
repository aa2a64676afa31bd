/*
 * Speaks for the app in a two-way binary protocol with the engine's page. Text from the page
 * enters by receive, is decoded and ends in one of the operations, which change the view or answer
 * through the engine client. Calls to the engine leave by the same transport. The view is replaced
 * on each change and the subscribers are told, so a screen can draw from it. A page must be opened
 * before anything can be sent, since text without a page is dropped.
 */
import { BinaryNativeTransport } from '../../../src/comm_engine/bridge/BinaryNativeTransport';
import { BinaryProtocol } from '../../../src/comm_engine/bridge/BinaryProtocol';
import { makeClient, makeProcessor, type Operations } from '../../../src/comm_engine/bridge/service';
import { MainAppV2, SharedAPIV2 } from '../../../src/comm_engine/records/CommunicationEngineClient';
import {
  CommEngineClientType,
  CommEnginePlacement,
  type ShowRequest,
} from '../../../src/comm_engine/records/CommunicationEngineTypes';
import { localStore } from '../../../src/common/storage/localStore';
import { logBridge } from '../../app/bridgeLog';
import type { HostSettings } from '../program';
import { MessageService } from './messageService';

const storageKey = 'messages saved state';
/**
 * Typed over each client the settings allow, so a new one does not compile until it has a number
 * here.
 */
const clientTypes: Record<HostSettings['client'], number> = {
  android: CommEngineClientType.ANDROID,
  ios: CommEngineClientType.IOS,
  mac: CommEngineClientType.MAC,
  win: CommEngineClientType.WINDOWS,
  web: CommEngineClientType.WEB,
};

export interface MessageView {
  /** Where the engine has a message. */
  available: number[];
  shown?: ShowRequest;
}

/** The native app's end of the message engine: it keeps its state, fetches for it and shows messages. */
export class MessageHost {
  view: MessageView = { available: [] };
  private readonly listeners = new Set<() => void>();
  private service = new MessageService();
  private page: Pick<Window, 'commsEngineReceive'> | undefined;
  /**
   * Limits the host to one request of its own for each opened page; later ones come from the user.
   */
  private hasGreeted = false;

  /**
   * The page is looked up at each send, so one transport serves every page that is opened. The
   * fields below build on one another and must keep this order.
   */
  private readonly transport = new BinaryNativeTransport(text => this.page?.commsEngineReceive(text));
  private readonly protocol = new BinaryProtocol(this.transport);
  private readonly engine = logged('→', makeClient(SharedAPIV2, this.protocol));
  /**
   * Logging wraps the delay, so a call is logged on arrival and carried out afterwards. The
   * operations reach for the engine only when they run.
   */
  private readonly process = makeProcessor(
    MainAppV2,
    // The app answers later, never within the page's own call.
    logged('←', later(this.operations())),
    this.protocol,
  );

  /**
   * An arrow function, so that it keeps its host when passed on alone, and stays the same function
   * between renders.
   */
  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** The engine's page has loaded. */
  open(page: Window, { client, locale }: HostSettings): void {
    // Must come before initialize, whose message would otherwise have no page to go to.
    this.page = page;
    this.hasGreeted = false;
    this.update({ available: [], shown: undefined });
    const saved = localStore.getItem(storageKey);
    this.engine.initialize({
      clientType: clientTypes[client],
      supportedPlacements: Object.values(CommEnginePlacement),
      savedState: saved === null ? undefined : new TextEncoder().encode(saved),
      locale,
      uiLanguage: locale,
    });
  }

  /** The page called its host object. */
  receive(message: string): void {
    // The transport has to hold the text before the processor reads from it.
    this.transport.receive(message);
    this.process();
  }

  request(placement: number): void {
    this.engine.requestPlacement(placement);
  }

  /** The user followed a link in the message that shows. */
  follow(address: string): void {
    // A malformed address gives null, and one without userAction gives no payload; both are
    // ignored. The lookup undoes the percent-encoding, so the engine gets the base64 text itself.
    const payload = URL.parse(address)?.searchParams.get('userAction');
    if (payload && this.view.shown) this.engine.userAction(this.view.shown.placement, payload);
  }

  /** The user closed the message by the app's own means. */
  dismiss(): void {
    // Taken before the update clears it, because the engine is told which placement was dismissed.
    const { shown } = this.view;
    this.update({ shown: undefined });
    this.engine.placementWasDismissed(shown?.placement);
  }

  /** What a newly installed app knows. Nor has the service heard yet what its user has read. */
  forget(): void {
    // Clears only what is kept outside the page. A running engine has its own memory until its
    // page is loaded anew.
    localStore.removeItem(storageKey);
    this.service = new MessageService();
  }

  private update(change: Partial<MessageView>): void {
    // A new object each time, set before the listeners run, as they compare and read it.
    this.view = { ...this.view, ...change };
    for (const listener of this.listeners) listener();
  }

  private operations(): Operations<typeof MainAppV2> {
    return {
      // The engine asked for this, so unlike dismiss it reports nothing back.
      dismissMessage: () => this.update({ shown: undefined }),
      saveState: (state = '') => localStore.setItem(storageKey, state),
      show: request => {
        this.update({ shown: request });
        this.engine.placementIsVisible(request?.placement);
      },
      fetchHtml: (uri = '') => this.engine.htmlFetched(uri, this.service.template(uri)),
      sendAnalyticsEvent: () => {},
      syncMessages: (request = {}) => this.engine.processServerResponse(this.service.answer(request)),
      placementsAvailable: (available = []) => {
        this.update({ available });
        // The app has just opened, and has room for one message.
        if (this.hasGreeted || available.length === 0) return;
        // An empty list does not count as the greeting. If the first list with entries is card and
        // full screen, the card is requested, and later lists only update the view.
        this.hasGreeted = true;
        this.request(available[0]);
      },
      log: () => {},
    };
  }
}

type AnyOperations = Record<string, (...args: never[]) => void>;

/**
 * Replaces each function by one that hands its call to change, which decides when it runs. Results
 * are dropped, so this suits only operations that return nothing.
 */
function wrap<T extends AnyOperations>(
  operations: T,
  change: (name: string, run: () => void, args: unknown[]) => void,
): T {
  const wrapped = Object.entries(operations).map(([name, run]) => [
    name,
    (...args: never[]) => change(name, () => run(...args), args),
  ]);
  return Object.fromEntries(wrapped);
}

function later<T extends AnyOperations>(operations: T): T {
  // Timers of equal delay fire in the order they were set, so the operations keep the order of the
  // calls.
  return wrap(operations, (_, run) => void setTimeout(run));
}

function logged<T extends AnyOperations>(direction: '→' | '←', operations: T): T {
  return wrap(operations, (name, run, args) => {
    // Logged before the run, so that the entry stands ahead of any that the call itself causes.
    logBridge(direction, name, args);
    run();
  });
}
