import type { Decoder } from 'lib0/decoding';
import { type Doc, encodeStateAsUpdate } from 'yjs';
import { NoteSyncProtocol } from '../../../common/collab/NoteSyncProtocol';
import { MESSAGE_SYNC_STEP1 } from '../../../common/collab/syncConstants';
import { remoteOrigin } from '../../../common/collab/syncMessages';
import { WebsocketProvider } from '../../../common/collab/WebsocketProvider';
import type { Editor } from '../../base/editor/Editor';
import type { RealtimeConnector, SyncMetadata } from '../../base/editor/RealtimeLayer';
import { guid } from '../../base/text/guid';
import { type Answer, SessionProtocol } from './SessionProtocol';

export type Refusal = 'otherEditor' | 'deleted' | 'replaced';

export interface ConnectorListener {
  /** The note as the host handed it over, for a service that has none yet. */
  firstVersion(): Doc;
  /** The page has all that the service has; runs once for each connection. */
  synced(): void;
  /** The service has stored all of this page's changes. */
  saved(): void;
  /** The connection has ended for good. */
  refused(reason: Refusal): void;
}

/** Well within the silence after which a connection counts as dead. */
const heartbeat = 15_000;
/** Of the developers' switch. */
const artificialDelay = 1000;

/** Tells when each side has handed over what the other lacked. */
class Exchange extends NoteSyncProtocol {
  onExchanged?: () => void;

  override onProtocolReadMessage(reader: Decoder): void {
    const isAsked = reader.arr[reader.pos] === MESSAGE_SYNC_STEP1;
    super.onProtocolReadMessage(reader);
    if (isAsked) this.onExchanged?.();
  }
}

/** Keeps the shared document in step with the service, and knows which of this page's changes are stored. */
export class Connector implements RealtimeConnector {
  syncMetadata: SyncMetadata | null = null;
  serverVersion = '';
  readonly provider: WebsocketProvider;
  private readonly exchange: Exchange;
  private readonly session: SessionProtocol;
  /** This page's changes: how many there were, and how many of them are stored. */
  private made = 0;
  private stored = 0;
  private isAsking = false;
  /** It tells of the note as a whole; later ones only of new changes. */
  private isFirstConfirmation = true;
  private isDeletionDue = false;

  constructor(
    private readonly editor: Editor,
    private readonly doc: Doc,
    private readonly listener: ConnectorListener,
  ) {
    const { config, context, life } = editor;
    this.exchange = new Exchange(doc, false);
    this.exchange.onExchanged = () => this.establish();
    this.session = new SessionProtocol({
      opened: () =>
        this.session.ask({
          type: 'hello',
          userID: String(config.user.userID ?? ''),
          name: String(config.user.displayName ?? ''),
        }),
      closed: () => this.lose(),
      answered: answer => this.hear(answer),
    });
    const protocols = [this.session, this.exchange];
    this.provider = new WebsocketProvider(
      config.realtime.url,
      this.room(),
      { params: { clientID: doc.clientID } },
      protocols,
    );
    const { send } = this.provider;
    for (const protocol of protocols)
      protocol.registerWrite(frame =>
        context.realtime.delay ? life.setTimeout(() => send(frame), artificialDelay) : send(frame),
      );
    doc.on('update', (_, origin) => origin !== remoteOrigin && this.countChange());
    life.setInterval(() => this.askForConfirmation(), heartbeat);
    life.onEnd(() => this.provider.destroy());
    this.provider.connect();
  }

  get isSaved(): boolean {
    return this.stored === this.made;
  }

  updateAuthToken(token: string): void {
    this.editor.context.user.authToken = token;
    this.provider.setRoom(this.room());
  }

  sendDeleteNoteMessage(): void {
    this.isDeletionDue = !this.editor.context.realtime.connected;
    if (!this.isDeletionDue) this.session.ask({ type: 'delete' });
  }

  private room(): string {
    const { config, context } = this.editor;
    return [config.note.guid, config.user.shardID, context.user.authToken]
      .map(part => encodeURIComponent(part ?? ''))
      .join('/');
  }

  private hear(answer: Answer): void {
    if (answer.type === 'deleted') this.refuse('deleted');
    else if (answer.type === 'saved') this.confirm(answer.count, answer.syncMetadata);
    else this.enter(answer);
  }

  private enter({ holds, copy, version, syncMetadata }: Extract<Answer, { type: 'welcome' }>): void {
    const ownCopy = this.doc.getMap('metadata').get('copy');
    this.syncMetadata = syncMetadata;
    if (version !== this.serverVersion) {
      this.serverVersion = version;
      this.editor.dispatchEvent('realtimeServerVersionUpdated');
    }
    if (holds === 'other form') this.refuse('otherEditor');
    else if (holds === 'nothing') {
      const first = ownCopy ? this.doc : this.listener.firstVersion();
      if (!ownCopy) first.getMap('metadata').set('copy', guid());
      this.session.ask({ type: 'create' }, encodeStateAsUpdate(first));
    }
    // Two copies that began apart would merge into a note that says everything twice.
    else if (ownCopy && ownCopy !== copy) this.refuse('replaced');
    else {
      this.exchange.start();
      this.exchange.onOpen();
    }
  }

  private establish(): void {
    const { editor } = this;
    this.setConnected(true);
    editor.dispatchEvent('realtimeSessionEstablished', { syncMetadata: this.syncMetadata });
    this.listener.synced();
    editor.context.realtime.saved = this.isSaved;
    if (this.isDeletionDue) this.sendDeleteNoteMessage();
    this.askForConfirmation();
  }

  private lose(): void {
    this.exchange.stop();
    this.isAsking = false;
    this.setConnected(false);
  }

  /** Nothing more goes out: the service has another note by now, or none, or the page can't read its own. */
  close(): void {
    this.lose();
    this.provider.destroy();
  }

  private refuse(reason: Refusal): void {
    this.close();
    this.listener.refused(reason);
  }

  private setConnected(connected: boolean): void {
    const { context } = this.editor;
    if (connected === context.realtime.connected) return;
    context.realtime.connected = connected;
    this.editor.dispatchEvent('realtimeConnectStateChanged', { connected });
  }

  private countChange(): void {
    this.made++;
    this.editor.context.realtime.saved = false;
    this.askForConfirmation();
  }

  /** Only behind the exchange: before it, the service may lack what was written while the line was cut. */
  private askForConfirmation(): void {
    if (this.isAsking || !this.editor.context.realtime.connected) return;
    this.isAsking = true;
    this.session.ask({ type: 'confirm', count: this.made });
  }

  private confirm(count: number, syncMetadata: SyncMetadata): void {
    const isNews = count > this.stored || this.isFirstConfirmation;
    this.isAsking = this.isFirstConfirmation = false;
    this.stored = count;
    this.syncMetadata = syncMetadata;
    this.editor.context.realtime.saved = this.isSaved;
    if (this.isSaved) this.listener.saved();
    else this.askForConfirmation();
    if (isNews) this.editor.dispatchEvent('realtimeNoteSavedNotification', { syncMetadata });
  }
}
