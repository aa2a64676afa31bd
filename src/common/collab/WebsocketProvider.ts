import { errorText } from '../log/errorText';
import { getLogger } from '../log/loggers';
import type { ProtocolPlugin } from './ProtocolPlugin';
import { isTrafficLogged, logFrame } from './trafficLog';

const log = getLogger('websocket');

export interface ConnectionReport {
  status: 'connecting' | 'connected' | 'disconnected' | 'error';
}

type ReportListener = (report: ConnectionReport) => void;

export interface ProviderOptions {
  params?: Record<string, unknown>;
  WebSocketPolyfill?: typeof WebSocket;
  wsStateChangeCallback?: ReportListener;
  /** Pauses the traffic when the page can't take changes; returns what ends this. */
  installSuspension?: (traffic: Pausable) => () => void;
}

export interface Pausable {
  suspend(): void;
  resume(): void;
}

function addressOf(server: string, room: string, params: Record<string, unknown>): string {
  const query = Object.entries(params)
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(String(value))}`)
    .join('&');
  return `${server.replace(/\/+$/, '')}/${room}${query && `?${query}`}`;
}

/**
 * Keeps one connection to the collaboration service open, and hands its frames to the protocols. What is
 * sent while there is none is lost: each protocol starts its exchange anew when the connection opens.
 */
export class WebsocketProvider {
  /** Silence after which a connection counts as dead. The service and every collaborator speak more often. */
  static messageReconnectTimeout = 45_000;
  static reconnectTimeoutBase = 1200;
  static maxReconnectTimeout = 10_000;

  /** Holds the user's token: it must reach no log. */
  url: string;
  readonly protocols: ProtocolPlugin[] = [];
  shouldConnect = false;
  wsconnected = false;
  wsconnecting = false;
  ws: WebSocket | null = null;
  wsLastMessageReceived = 0;
  wsUnsuccessfulReconnects = 0;
  wsStateChangeCallback: ReportListener;
  messageSuspend = false;
  readonly websocketDebug = isTrafficLogged();

  private readonly addressOfRoom: (room: string) => string;
  private readonly SocketClass: typeof WebSocket;
  private readonly checkInterval: ReturnType<typeof setInterval>;
  private reconnectTimer?: ReturnType<typeof setTimeout>;
  private readonly removeSuspension?: () => void;
  private statusListeners: ReportListener[] = [];
  /** Connections in a row that the service opened and closed without a word. */
  private refusals = 0;
  private hasHeard = false;
  /** Frames that wait for the end of a pause. */
  private held: Pick<MessageEvent, 'data'>[] = [];

  constructor(
    server: string,
    room: string,
    {
      params = {},
      WebSocketPolyfill = WebSocket,
      wsStateChangeCallback = () => {},
      installSuspension,
    }: ProviderOptions,
    protocols: ProtocolPlugin[],
  ) {
    this.addressOfRoom = name => addressOf(server, name, params);
    this.url = this.addressOfRoom(room);
    this.SocketClass = WebSocketPolyfill;
    this.wsStateChangeCallback = wsStateChangeCallback;
    this.registerProtocols(protocols);
    this.checkInterval = setInterval(
      () => this.closeWhenStale(),
      WebsocketProvider.messageReconnectTimeout / 10,
    );
    this.removeSuspension = installSuspension?.(this);
  }

  private get isClosing(): boolean {
    return Number(this.ws?.readyState) > WebSocket.OPEN;
  }

  connect(): void {
    this.shouldConnect = true;
    if (this.isClosing) this.leaveSocket();
    this.setupWS();
  }

  /** Holds from the next connection on. */
  setRoom(room: string): void {
    this.url = this.addressOfRoom(room);
  }

  disconnect(): void {
    this.shouldConnect = false;
    this.ws?.close();
  }

  /** Others' changes go on waiting for the end of a pause; this page's own may have no other chance. */
  sendRest(): void {
    const isPaused = this.messageSuspend;
    this.messageSuspend = false;
    for (const protocol of this.protocols) protocol.sendRest();
    this.messageSuspend = isPaused;
  }

  destroy(): void {
    this.sendRest();
    clearInterval(this.checkInterval);
    this.removeSuspension?.();
    this.shouldConnect = false;
    this.leaveSocket();
    clearTimeout(this.reconnectTimer);
    for (const protocol of this.protocols) protocol.destroy();
  }

  registerProtocols(protocols: ProtocolPlugin[]): void {
    this.protocols.splice(0, this.protocols.length, ...protocols);
    for (const protocol of protocols)
      protocol.registerWrite(
        frame => this.send(frame, protocol.hearsInPause),
        () => this.wsconnected && (protocol.hearsInPause || !this.messageSuspend),
      );
  }

  /** The listener hears the next report only. */
  once(_event: 'status', listener: ReportListener): void {
    this.statusListeners.push(listener);
  }

  onceStatus(listener: (status: ConnectionReport['status']) => void): void {
    this.once('status', ({ status }) => listener(status));
  }

  suspend(): void {
    this.messageSuspend = true;
  }

  resume(): void {
    this.messageSuspend = false;
    for (const message of this.held.splice(0)) this.onMessageHandler(message);
    for (const protocol of this.protocols) protocol.onOpen();
  }

  readonly send = (frame: Uint8Array, isSentInPause = false): void => {
    if (this.messageSuspend && !isSentInPause) return;
    if (this.websocketDebug) logFrame('sent', frame);
    if (this.wsconnected && !this.isClosing) this.ws?.send(frame as BufferSource);
  };

  setupWS(): void {
    if (!this.shouldConnect || this.ws) return;
    const socket = new this.SocketClass(this.url);
    socket.binaryType = 'arraybuffer';
    this.ws = socket;
    this.wsLastMessageReceived = Date.now();
    this.wsconnecting = true;
    this.wsconnected = false;
    socket.onopen = () => this.onOpenHandler();
    socket.onclose = () => this.onCloseHandler();
    socket.onmessage = event => this.onMessageHandler(event);
    socket.onerror = () => this.onErrorHandler();
    this.report('connecting');
  }

  onOpenHandler(): void {
    this.wsLastMessageReceived = Date.now();
    this.wsconnecting = false;
    this.wsconnected = true;
    this.wsUnsuccessfulReconnects = 0;
    this.hasHeard = false;
    for (const protocol of this.protocols) protocol.onOpen();
    this.report('connected');
  }

  onCloseHandler(): void {
    this.ws = null;
    this.wsconnecting = false;
    this.held = [];
    if (this.wsconnected) {
      this.wsconnected = false;
      this.refusals = this.hasHeard ? 0 : this.refusals + 1;
      this.report('disconnected');
      for (const protocol of this.protocols) protocol.onClose();
    } else this.wsUnsuccessfulReconnects++;
    // One silent close is an accident; a service that keeps turning us away isn't asked without a pause.
    const failures = this.wsUnsuccessfulReconnects + Math.max(0, this.refusals - 1);
    const { reconnectTimeoutBase, maxReconnectTimeout } = WebsocketProvider;
    clearTimeout(this.reconnectTimer);
    this.reconnectTimer = setTimeout(
      () => this.setupWS(),
      Math.min(Math.log10(failures + 1) * reconnectTimeoutBase, maxReconnectTimeout),
    );
  }

  private holdsBack(data: unknown): boolean {
    if (!this.messageSuspend || !(data instanceof ArrayBuffer)) return false;
    const [type] = new Uint8Array(data);
    return this.protocols.some(({ TYPE_ID, waitsInPause }) => TYPE_ID === type && waitsInPause);
  }

  onMessageHandler({ data }: Pick<MessageEvent, 'data'>): void {
    if (this.holdsBack(data)) this.held.push({ data });
    const protocols = this.messageSuspend
      ? this.protocols.filter(({ hearsInPause }) => hearsInPause)
      : this.protocols;
    if (!protocols.length) return;
    if (!this.messageSuspend) this.wsLastMessageReceived = Date.now();
    this.hasHeard = true;
    if (!(data instanceof ArrayBuffer)) return;
    const frame = new Uint8Array(data);
    if (this.websocketDebug) logFrame('received', frame);
    try {
      for (const protocol of protocols) protocol.onMessage(frame);
    } catch (error) {
      log.error(`A frame of protocol ${frame[0]} was dropped:`, errorText(error));
    }
  }

  onErrorHandler(): void {
    this.report('error');
  }

  private closeWhenStale(): void {
    // The clock may have been set back.
    const silence = Math.abs(Date.now() - this.wsLastMessageReceived);
    if (silence > WebsocketProvider.messageReconnectTimeout) this.leaveSocket();
  }

  /** The browser tells of a close only when the other side has answered: on a dead line that takes a minute. */
  private leaveSocket(): void {
    const { ws } = this;
    if (!ws) return;
    ws.onopen = ws.onclose = ws.onmessage = ws.onerror = null;
    ws.close();
    this.onCloseHandler();
  }

  private report(status: ConnectionReport['status']): void {
    const report = { status };
    this.wsStateChangeCallback(report);
    for (const listener of this.statusListeners.splice(0)) listener(report);
  }
}
