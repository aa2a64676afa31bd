/** A request that the host may answer later. */
export interface RequestRoute {
  /** The payload's field that names the request. */
  identifier: string;
  /** No answer is expected. */
  oneway?: boolean;
}

/** A command by which the host answers. */
export interface ReplyRoute {
  /** Where the reply names its request: a path with dots. */
  identifier: string;
}

type Payload = Record<string, unknown>;

/** What the host answers to the requests of `hostRoutes`. */
interface HostReplies {
  requestAuth: { token: string; lastRefreshed?: number; errorCode?: number };
  showOptions: { selectedOptionId?: string };
  getFromCache: { data?: { data?: unknown } };
}

export interface RouterOptions {
  sendMessage: (name: string, payload: Payload) => unknown;
  routesToHost: { readonly [name: string]: RequestRoute };
  routesFromHost: { readonly [name: string]: ReplyRoute };
  /** A reply that no request waits for: an error, unless the page takes it silently. */
  ignoreUnknownReplies?: boolean;
}

let lastCorrelationId = 0;

/** Makes questions and answers of two one-way channels: notifications to the host, its commands to the page. */
export class Router {
  /** What waits for its answer, by the value of its identifier. */
  readonly messages = new Map<unknown, (reply: Payload) => void>();

  constructor(private readonly options: RouterOptions) {}

  static getCorrelationId(): number {
    lastCorrelationId += 1;
    return lastCorrelationId;
  }

  toHostAsync<Name extends keyof HostReplies>(name: Name, payload: Payload): Promise<HostReplies[Name]>;
  toHostAsync(name: string, payload: Payload): Promise<unknown>;
  toHostAsync(name: string, payload: Payload): Promise<unknown> {
    const { sendMessage, routesToHost } = this.options;
    if (!Object.hasOwn(routesToHost, name)) throw new Error(`no route to the host: ${name}`);
    const { identifier, oneway } = routesToHost[name];
    if (!oneway && !payload[identifier]) payload[identifier] = Router.getCorrelationId();
    if (oneway) {
      sendMessage(name, payload);
      return Promise.resolve();
    }
    return new Promise(resolve => {
      // The host may answer before the sender returns.
      this.messages.set(payload[identifier], resolve);
      sendMessage(name, payload);
    });
  }

  /** Takes a command that is a reply. False: it is none, and goes on to the editor. */
  fromHost(name: string, payload: unknown): boolean {
    const { routesFromHost, ignoreUnknownReplies } = this.options;
    if (!Object.hasOwn(routesFromHost, name)) return false;
    const id = routesFromHost[name].identifier
      .split('.')
      .reduce((value, step) => (value as Payload | undefined)?.[step], payload);
    const resolve = this.messages.get(id);
    this.messages.delete(id);
    if (resolve) resolve(payload as Payload);
    else if (!ignoreUnknownReplies) throw new Error(`no request waits for this ${name}`);
    return true;
  }
}

export const hostRoutes = {
  routesToHost: {
    requestAuth: { identifier: 'serviceName' },
    showOptions: { identifier: 'correlationId' },
    getFromCache: { identifier: 'correlationId' },
    saveInCache: { identifier: 'correlationId', oneway: true },
  },
  routesFromHost: {
    authtoken: { identifier: 'service' },
    optionselected: { identifier: 'showEvent.correlationId' },
    cacheddata: { identifier: 'cacheRequest.correlationId' },
  },
};
