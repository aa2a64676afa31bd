/**
 * Defines the records and codes of the online check and a small typed event hub. An event code
 * from a message is turned into a handler name by methodMap; the protocol runs that handler and
 * emits what follows from it, such as an answer or a changed list.
 */
export const CollaboratorStatus = { online: 0, noResponse: 1, offline: 2 } as const;
export const UserType = { anonymity: 0, qzUser: 1 } as const;

export interface Collaborator {
  status: number;
  clientID: number;
  userDeviceID: string;
  userID?: number;
  userType: number;
  color: string;
  /** Checks since the last sign of life. */
  lostTimesInOnePeriod: number;
}

interface Events {
  needToRespond: [];
  broadcastHeartBeat: [];
  change: [list: Collaborator[]];
}

/** What the messages of the online check mean. */
export const onlineEvents = { online: 0, onlineEcho: 1, heartbeat: 2, offline: 3 } as const;

/** Joins the messages of one online check with what follows from them. */
export class CollaboratorController {
  private static instance?: CollaboratorController;

  readonly methodMap = {
    [onlineEvents.online]: 'onEnter',
    [onlineEvents.onlineEcho]: 'onResponse',
    [onlineEvents.heartbeat]: 'onReceiveHeartBeat',
    [onlineEvents.offline]: 'onOffline',
  } as const;

  private readonly listeners: { [E in keyof Events]?: ((...args: Events[E]) => void)[] } = {};

  /**
   * Each check gets its own hub, so listeners of an earlier check aren't called by a new one.
   */
  static forceCreateInstance(): CollaboratorController {
    CollaboratorController.instance = new CollaboratorController();
    return CollaboratorController.instance;
  }

  on<E extends keyof Events>(event: E, listener: (...args: Events[E]) => void): void {
    const list: unknown[] = this.listeners[event] ?? [];
    list.push(listener);
    // Puts the list back because the first listener of an event starts a new array.
    Object.assign(this.listeners, { [event]: list });
  }

  emit<E extends keyof Events>(event: E, ...args: Events[E]): void {
    // Listeners run in the order of their registration, and an event without any is ignored.
    for (const listener of this.listeners[event] ?? []) listener(...args);
  }
}
