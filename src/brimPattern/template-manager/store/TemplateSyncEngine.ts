import { getLogger } from '../../../common/log/loggers';
import type { EventObserver } from '../../store/EventObserver';
import { isOlderThan, SyncEngine } from '../../store/SyncEngine';
import { mergeOwnTemplates, mergePublicTemplates } from './mergeTemplates';
import type { TemplateLocalStore } from './TemplateLocalStore';
import type { TemplateRestClient } from './TemplateRestClient';
import type { PendingMark, TemplateCollection, TemplateEntry } from './templateTypes';

/** A create that keeps failing is given up after this many seconds. */
export const CREATE_TIMEOUT_SECONDS = 10;

/** After so many seconds, another page's creation is taken to be left over from one that has gone. */
const abandonedAfter = 120;
/** An entry with several marks is worked on for the first of them. */
const marks = ['pending_delete', 'pending_create', 'pending_update', 'pending_fetch'] as const;

const changeMarks = ['pending_update', 'pending_delete'] as const;
export type ChangeMark = (typeof changeMarks)[number];

/** The event that tells whether the service refused this very change of the template. */
export const answerTo = (entry: TemplateEntry, mark: ChangeMark): string =>
  `${entry.id} ${mark} ${entry[mark]}`;

interface Failure {
  /** The service refused: it won't change its mind. */
  persistent?: boolean;
  /** The request never left. */
  fast?: boolean;
}

/**
 * Carries what the user changed to the service, fetches what the service has, and tells the observer
 * how it went: once for the sync, and once under the id of each template that somebody may wait for.
 */
export class TemplateSyncEngine extends SyncEngine<TemplateCollection> {
  private forceRefresh = false;
  private needListFetch = false;
  /** The templates whose last change the service refused. */
  private readonly refused = new Set<string>();
  /** The device's list is the service's own, and not old. */
  hasList = false;
  /** The creations that were asked for here. Other pages of the user find them in the database too. */
  readonly ownCreations = new Set<string>();

  constructor(
    private readonly localStore: TemplateLocalStore,
    private readonly networkClient: TemplateRestClient,
    observer: EventObserver,
    public locale: string,
    private readonly embedded: boolean,
  ) {
    super(getLogger('template.sync'), observer, networkClient.maxAges);
  }

  forceRefreshOnNextSync(): void {
    this.forceRefresh = true;
  }

  protected msToNextRefresh({ lastServiceFetch }: TemplateCollection): number {
    return this.msUntilOld(lastServiceFetch);
  }

  protected async run(): Promise<TemplateCollection> {
    const { maxAges } = this;
    this.needListFetch = false;
    let collection = await this.localStore.getCollection();
    const pending: Record<PendingMark, TemplateEntry[]> = {
      pending_delete: [],
      pending_create: [],
      pending_update: [],
      pending_fetch: [],
    };
    for (const entry of collection.items) {
      const mark = marks.find(name => entry[name]);
      if (mark) pending[mark].push(entry);
    }
    if (this.forceRefresh || isOlderThan(collection.lastServiceFetch, maxAges.listTemplates)) {
      this.forceRefresh = false;
      this.needListFetch = true;
    }
    const fetches = pending.pending_fetch;
    const changes = changeMarks.flatMap(mark =>
      collection.items
        .filter(entry => entry[mark])
        .map(entry => ({ id: entry.id, mark, answer: answerTo(entry, mark) })),
    );
    this.refused.clear();
    await Promise.all([
      ...pending.pending_delete.map(entry => this.sendDelete(entry)),
      ...pending.pending_create.map(entry => this.sendCreate(entry, fetches)),
      ...pending.pending_update.map(entry => this.sendUpdate(entry)),
    ]);
    if (this.needListFetch) await this.fetchOwnList(fetches);
    else {
      this.hasList = true;
      await Promise.all(fetches.map(entry => this.fetchOne(entry)));
    }
    const isPublicDue =
      this.forcePublicRefresh || isOlderThan(collection.lastPublicServiceFetch, maxAges.listPublicTemplates);
    this.forcePublicRefresh = false;
    if (isPublicDue && !this.embedded) await this.fetchPublicList();
    collection = await this.localStore.getCollection();
    this.settleFetches(fetches, collection);
    this.settleCreations(collection);
    for (const { id, mark, answer } of changes) {
      const isListed = collection.items.some(entry => entry.id === id);
      const isRefused = this.refused.has(id);
      // What somebody else deleted can't be deleted, and is gone all the same; it can't be renamed either.
      const isGone = this.hasList && !isListed;
      this.observer.trigger(answer, isGone ? mark === 'pending_update' : isRefused);
    }
    this.log.debug(`SYNC SUCCESS. we know of ${collection.items.length} templates.`);
    return collection;
  }

  /** The service's word is final: the list shows how things stand there. */
  private recover(task: string, { id }: TemplateEntry): void {
    this.log.warn(`Persistent error on ${task} - recovering.`);
    this.refused.add(id);
    this.needListFetch = true;
  }

  private async sendDelete(entry: TemplateEntry): Promise<void> {
    if (!entry.id) {
      this.log.error('abnormal pending delete.');
      return;
    }
    try {
      await this.networkClient.removeTemplate(entry.id, Boolean(entry.isUndo));
    } catch (error) {
      this.syncAgainSoon();
      if (!(error as Failure).persistent) return;
      this.recover('delete', entry);
    }
    await this.localStore.removeItem(entry.id);
    this.changed = true;
    this.observer.trigger(entry.id, entry);
  }

  private async sendCreate(entry: TemplateEntry, fetches: TemplateEntry[]): Promise<void> {
    const { id } = entry;
    if (!this.ownCreations.has(id) && !isOlderThan(entry.pending_create, abandonedAfter)) return;
    const created = await this.networkClient
      .createTemplate(entry.item)
      .catch(error => this.createFailed(entry, error));
    if (!created) return;
    this.changed = true;
    if (!created.created_ts) {
      // Only acknowledged: what became of it has to be fetched.
      delete entry.pending_create;
      entry.pending_fetch = true;
      fetches.push(entry);
      await this.localStore.setItem(id, entry);
      return;
    }
    await this.localStore.removeItem(id);
    const confirmed = { id: created.guid, lastServiceFetch: Date.now(), item: created };
    await this.localStore.setItem(created.guid, confirmed);
    this.observer.trigger(id, confirmed);
  }

  private async createFailed(entry: TemplateEntry, error: Failure): Promise<undefined> {
    this.syncAgainSoon();
    const waited = Date.now() - (entry.pending_create ?? 0);
    if (!error.fast && !error.persistent && waited <= CREATE_TIMEOUT_SECONDS * 1000) return;
    this.log.warn(`Fast or timeout error on create - recovering. waitTime for create was ${waited}`);
    await this.localStore.removeItem(entry.id);
    this.needListFetch = true;
    this.observer.trigger(entry.id, { error });
    this.observer.trigger('change');
  }

  private async sendUpdate(entry: TemplateEntry): Promise<void> {
    const sent = { ...entry };
    let outcome: object = entry;
    try {
      const updated = await this.networkClient.updateTemplate(entry.item);
      delete entry.pending_fetch;
      entry.lastServiceFetch = Date.now();
      if (updated?.created_ts) entry.item = updated;
    } catch (error) {
      this.syncAgainSoon();
      if (!(error as Failure).persistent) return;
      this.recover('update', entry);
      outcome = {};
    }
    delete entry.pending_update;
    await this.storeAnswer(entry, sent);
    this.changed = true;
    this.observer.trigger(entry.id, outcome);
  }

  private async fetchOne(entry: TemplateEntry): Promise<void> {
    const { networkClient, localStore } = this;
    const sent = { ...entry };
    if (isOlderThan(entry.lastServiceFetch, networkClient.maxAges.getTemplate)) {
      try {
        entry.item = await networkClient.getTemplate(entry.id);
        entry.lastServiceFetch = Date.now();
        delete entry.tmp;
      } catch (error) {
        if (!(error as Failure).persistent) return;
        this.log.warn('Persistent error on fetch - recovering.');
        this.wantsToSync = true;
        if (entry.tmp) {
          await localStore.removeItem(entry.id);
          return;
        }
      }
    }
    delete entry.pending_fetch;
    await this.storeAnswer(entry, sent);
  }

  /** Unless the user changed the template again meanwhile: that goes out with the next sync. */
  private async storeAnswer(entry: TemplateEntry, sent: TemplateEntry): Promise<void> {
    await this.localStore.updateItem(entry.id, current => {
      if (!current || !marks.some(mark => current[mark] !== sent[mark])) return entry;
      this.wantsToSync = true;
    });
  }

  private async fetchOwnList(fetches: TemplateEntry[]): Promise<void> {
    try {
      const fetched = await this.networkClient.listTemplates();
      this.log.debug(`full list fetch received ${fetched.length}`);
      const listed = new Set(fetched.map(({ guid }) => guid));
      await this.localStore.updateCollection(collection => {
        // The list also answers who has asked for one of its templates meanwhile.
        for (const entry of collection.items)
          if (entry.pending_fetch && listed.has(entry.id) && !fetches.some(({ id }) => id === entry.id))
            fetches.push(entry);
        return mergeOwnTemplates(fetched, collection);
      });
      this.changed = true;
      this.hasList = true;
    } catch (error) {
      this.hasList = false;
      if (this.isFinal(error)) return;
      this.forceRefresh = true;
      this.syncAgainSoon();
    }
  }

  private async fetchPublicList(): Promise<void> {
    try {
      const fetched = await this.networkClient.listPublicTemplates(this.locale);
      this.log.debug(`full public template list fetch received ${fetched.length}`);
      await this.localStore.updateCollection(collection => mergePublicTemplates(fetched, collection));
      this.changed = true;
    } catch (error) {
      if (this.isFinal(error)) return;
      this.forcePublicRefresh = true;
      this.syncAgainSoon();
    }
  }

  private isFinal(error: unknown): boolean {
    const { persistent = false } = error as Failure;
    if (persistent) this.log.warn('Persistent error on fetch.');
    return persistent;
  }

  /** The answer to a creation may get lost on its way: then a list, perhaps another page's, confirms it. */
  private settleCreations({ items }: TemplateCollection): void {
    for (const entry of items)
      if (!entry.pending_create && this.ownCreations.delete(entry.id)) this.observer.trigger(entry.id, entry);
  }

  private settleFetches(fetches: TemplateEntry[], collection: TemplateCollection): void {
    for (const { id } of fetches) {
      const found = collection.items.find(entry => entry.id === id);
      const isUnknown = !found || (found.pending_fetch && found.tmp);
      if (found && isUnknown) collection.items.splice(collection.items.indexOf(found), 1);
      this.observer.trigger(id, isUnknown ? { id, item: { guid: id } } : found);
    }
  }
}
