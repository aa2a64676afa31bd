import type { NoteSection } from '../../../common/host/mediator/SetupConfig';
import type { TemplateUser } from '../../store/SetupConfig';
import { longestWait, SyncedStore } from '../../store/SyncedStore';
import { TemplateDecorator } from './TemplateDecorator';
import { TemplateLocalStore } from './TemplateLocalStore';
import { TemplateRestClient } from './TemplateRestClient';
import { answerTo, type ChangeMark, TemplateSyncEngine } from './TemplateSyncEngine';
import type { PendingMark, TemplateCollection, TemplateEntry, TemplateItem } from './templateTypes';

/** Why the service never confirmed what a caller waits for. */
class TemplateSyncFailure extends Error {
  readonly code?: number;
  readonly limit?: number;

  constructor(
    readonly failureFromConnectivity: boolean,
    { code, limit }: { code?: number; limit?: number },
  ) {
    super('failure');
    this.code = code;
    this.limit = limit;
  }
}

const WAIT_TO_SYNC_ON_INIT_SECONDS = 1;

export interface ManagerStoreOptions {
  client?: string;
  businessID?: number;
  locale?: string;
}

/** What a host renews from time to time, while its user goes on. */
export type Tokens = Pick<TemplateUser, 'authToken' | 'businessAuthToken'>;

interface Change {
  /** False when the service refuses it. What can't be sent now waits on the device, and stands. */
  isTaken: Promise<boolean>;
}

/**
 * The user's templates and those of the team: what changes here shows at once, and the service hears
 * of it when it can.
 */
export class TemplateManagerStore extends SyncedStore {
  readonly networkClient: TemplateRestClient;
  readonly localStore: TemplateLocalStore;
  readonly syncEngine: TemplateSyncEngine;
  private readonly decorator: TemplateDecorator;

  constructor(
    endPoint: string | undefined,
    private configUser: TemplateUser,
    private configNote: NoteSection,
    private options: ManagerStoreOptions = {},
    embedded = false,
  ) {
    super();
    this.networkClient = new TemplateRestClient(endPoint, configUser, configNote, embedded);
    const name = `${this.networkClient.endPoint}/${configUser.userID}`;
    this.localStore = TemplateLocalStore.getStorage(name);
    this.syncEngine = new TemplateSyncEngine(
      this.localStore,
      this.networkClient,
      this,
      options.locale ?? 'en',
      embedded,
    );
    this.decorator = new TemplateDecorator(this.localStore, this.networkClient, this.emitChange);
    this.refreshTimer = setTimeout(() => this.sync(), WAIT_TO_SYNC_ON_INIT_SECONDS * 1000);
  }

  /** The same user has opened another note. What is under way for the last one goes on. */
  serve(user: TemplateUser, note: NoteSection, options: ManagerStoreOptions): void {
    this.configUser = user;
    this.configNote = note;
    this.options = options;
    this.networkClient.serve(user, note);
    this.syncEngine.locale = options.locale ?? 'en';
  }

  renew(tokens: Tokens): void {
    this.serve({ ...this.configUser, ...tokens }, this.configNote, this.options);
    this.activateSync(true);
  }

  protected forceRefresh(): void {
    this.syncEngine.forceRefreshOnNextSync();
  }

  async listTemplates({
    forceRefresh = false,
    forcePublicRefresh = false,
    fast = false,
  } = {}): Promise<TemplateItem[]> {
    if (forceRefresh) this.syncEngine.forceRefreshOnNextSync();
    if (forcePublicRefresh) this.syncEngine.forcePublicRefreshOnNextSync();
    const local = () => this.localStore.getCollection();
    const collection: TemplateCollection = fast
      ? await local()
      : await this.getPendingPromise<TemplateCollection>('synced', longestWait).catch(local);
    const shown = collection.items.filter(entry => this.isShown(entry));
    return Promise.all(shown.map(entry => this.decorator.decorateItem(entry, false)));
  }

  private isShown({ item, tmp, pending_delete, pending_create, ...entry }: TemplateEntry): boolean {
    if (tmp || pending_delete || pending_create) return false;
    return Boolean(entry.public) || Boolean(item.bid) === Boolean(this.options.businessID);
  }

  /** The template with its content, or a failure when there is none to be had. */
  async getTemplate(id: string, fast: boolean): Promise<TemplateItem> {
    if (fast) {
      const known = await this.localStore.getItem(id);
      if (!known) throw new Error(`template ${id} doesn't exist`);
      return this.decorator.decorateItem(known, true);
    }
    // A sync that is under way may answer as soon as the template is marked.
    const outcome = this.next<TemplateEntry>(id, longestWait).catch(() => undefined);
    const marked = await this.setItemFlag(id, 'pending_fetch', false);
    this.sync();
    const entry: TemplateEntry = (await outcome) ?? marked;
    return this.decorator.decorateItem(entry, true);
  }

  async createTemplate(description: string, access: TemplateItem['access'], isBusinessNote?: boolean) {
    const { userID, displayName } = this.configUser;
    const now = new Date().toISOString();
    const item: TemplateItem = {
      guid: crypto.randomUUID(),
      description,
      content_class: this.configNote.source,
      created_by_id: userID,
      created_by_name: displayName,
      created_ts: now,
      last_edited_by_id: userID,
      last_edited_by_name: displayName,
      last_edited_ts: now,
      orig_note_guid: this.configNote.guid,
      access,
      isBusinessNote,
    };
    this.syncEngine.ownCreations.add(item.guid);
    // A run that is under way may send it as soon as it is stored.
    const createPromise = this.confirmation(item.guid);
    await this.localStore.setItem(item.guid, { id: item.guid, pending_create: Date.now(), item });
    this.emitChange();
    this.sync();
    return { item, createPromise };
  }

  private async confirmation(id: string): Promise<TemplateEntry> {
    const outcome = await this.next<TemplateEntry | { error: object }>(id);
    if (!('error' in outcome)) return outcome;
    throw new TemplateSyncFailure(this.networkClient.failureFromConnectivity, outcome.error);
  }

  updateTemplate(id: string, description?: string, access?: TemplateItem['access']): Promise<Change> {
    const changes = { ...(description && { description }), ...(access && { access }) };
    return this.change(id, 'pending_update', changes);
  }

  async removeTemplate(id: string, isUndo = false): Promise<Change> {
    if (isUndo) await this.setItemFlag(id, 'isUndo', true);
    return this.change(id, 'pending_delete');
  }

  /** Resolves as soon as the change shows here. */
  private async change(id: string, mark: ChangeMark, changes?: Partial<TemplateItem>): Promise<Change> {
    const entry = await this.setItemFlag(id, mark, true, changes);
    const isRefused = this.next<boolean>(answerTo(entry, mark), longestWait).catch(() => false);
    this.sync();
    return { isTaken: isRefused.then(refused => !refused) };
  }

  searchTemplates(query: string): Promise<TemplateItem[]> {
    return this.networkClient.listTemplates(query);
  }

  async applyTemplate(id: string): Promise<unknown> {
    return this.networkClient.applyTemplate(await this.getTemplate(id, true));
  }

  getSetting(key: string, fallback?: unknown): Promise<unknown> {
    return this.localStore.getSetting(key, fallback);
  }

  setSetting(key: string, value: unknown): Promise<void> {
    return this.localStore.setSetting(key, value);
  }

  updateNote(guid: string): void {
    this.networkClient.updateNote(guid);
    this.configNote.guid = guid;
  }

  /** Marks what the service has to hear about the template, and changes what is shown of it. */
  async setItemFlag(
    id: string,
    mark: PendingMark | 'isUndo',
    mustExist: boolean,
    changes: Partial<TemplateItem> = {},
  ): Promise<TemplateEntry> {
    let entry: TemplateEntry = { id, tmp: true, item: {} as TemplateItem };
    await this.localStore.updateItem(id, known => {
      if (!known && mustExist) throw new Error(`template ${id} doesn't exist`);
      if (known) entry = known;
      Object.assign(entry.item, changes);
      // A sync tells a second change from the one it is sending by the mark alone.
      entry[mark] = Math.max(Date.now(), Number(entry[mark] ?? 0) + 1);
      return entry;
    });
    this.emitChange();
    return entry;
  }
}
