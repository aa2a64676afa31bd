import { debounce } from '../../../common/timing/debounce';
import { EventObserver } from '../../store/EventObserver';
import { TemplateDecorator } from './TemplateDecorator';
import { TemplateLocalStore } from './TemplateLocalStore';
import { TemplateRestClient } from './TemplateRestClient';
import { TemplateSyncEngine } from './TemplateSyncEngine';
import { TemplateSyncFailure } from './TemplateSyncFailure';
import type {
  PendingMark,
  TemplateCollection,
  TemplateEntry,
  TemplateItem,
  TemplateNote,
  TemplateUser,
} from './templateTypes';

const WAIT_TO_SYNC_ON_INIT_SECONDS = 1;
/** How long a caller waits for the service before it gets what the device has. */
const longestWait = 10_000;

export interface ManagerStoreOptions {
  client?: string;
  businessID?: number;
  locale?: string;
}

/**
 * The user's templates and those of the team: what changes here shows at once, and the service hears
 * of it when it can. Its own event "change" says that the list has to be shown again.
 */
export class TemplateManagerStore extends EventObserver {
  readonly networkClient: TemplateRestClient;
  readonly localStore: TemplateLocalStore;
  readonly syncEngine: TemplateSyncEngine;
  private readonly decorator: TemplateDecorator;
  private readonly emitChange = debounce(() => this.trigger('change'), 100);
  private refreshTimer: ReturnType<typeof setTimeout> | undefined;
  private stopWaitingForRefresh = () => {};

  constructor(
    endPoint: string | undefined,
    private readonly configUser: TemplateUser,
    private readonly configNote: TemplateNote,
    private readonly options: ManagerStoreOptions = {},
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

  sync(): void {
    this.syncEngine.sync();
  }

  /** Syncs now, and again whenever the lists have grown old. */
  activateSync(force: boolean): void {
    if (force) this.syncEngine.forceRefreshOnNextSync();
    this.stopWaitingForRefresh();
    this.stopWaitingForRefresh = this.once('sync.stop', (delay: number) => {
      clearTimeout(this.refreshTimer);
      this.refreshTimer = setTimeout(() => this.activateSync(true), delay);
    });
    this.sync();
  }

  deactivateSync(): void {
    clearTimeout(this.refreshTimer);
    this.stopWaitingForRefresh();
  }

  /** Syncs, and waits for what the sync says under that name. */
  getPendingPromise(name: string, timeout?: number): Promise<any> {
    const outcome = this.outcomeOf(name, timeout);
    this.sync();
    return outcome;
  }

  private outcomeOf(name: string, timeout?: number): Promise<any> {
    return new Promise((resolve, reject) => {
      const stop = this.once(name, outcome => {
        clearTimeout(timer);
        if (outcome?.error)
          reject(new TemplateSyncFailure(this.networkClient.failureFromConnectivity, outcome.error));
        else resolve(outcome);
      });
      const timer = timeout
        ? setTimeout(() => {
            stop();
            reject(new Error('timeout'));
          }, timeout)
        : undefined;
    });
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
      : await this.getPendingPromise('synced', longestWait).catch(local);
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
    const outcome = this.outcomeOf(id, longestWait).catch(() => undefined);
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
    await this.localStore.setItem(item.guid, { id: item.guid, pending_create: Date.now(), item });
    this.emitChange();
    return { item, createPromise: this.getPendingPromise(item.guid) as Promise<TemplateEntry> };
  }

  async updateTemplate(id: string, description?: string, access?: TemplateItem['access']): Promise<void> {
    const changes = { ...(description && { description }), ...(access && { access }) };
    await this.setItemFlag(id, 'pending_update', true, changes);
    this.sync();
  }

  async removeTemplate(id: string, isUndo = false): Promise<void> {
    await this.setItemFlag(id, 'pending_delete', true);
    if (isUndo) await this.setItemFlag(id, 'isUndo', true);
    this.sync();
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
      entry[mark] = Date.now();
      return entry;
    });
    this.emitChange();
    return entry;
  }
}
