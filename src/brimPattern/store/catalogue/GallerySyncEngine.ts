import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { localStore as deviceStore } from '../../../common/storage/localStore';
import { parseJson } from '../../../common/text/parseJson';
import type { GalleryUser } from '../service/TemplateGrpcClient';
import type { TemplateServiceClient } from '../service/TemplateServiceClient';
import { TemplateServiceError } from '../serviceErrors';
import { withTimeout } from '../withTimeout';
import type { Collection, SeriesRecord, TemplateRecord } from './catalogueTypes';
import type { GalleryLocalStore } from './GalleryLocalStore';

const userKey = 'gallerySyncUser';
const schemaKey = 'gallerySchemaVersion';
const schema = '3';
const retryDelay = 1000;
const mostRetries = 3;

interface Observer {
  trigger(event: string, ...args: unknown[]): void;
}

interface Catalogue {
  seriesCollection: Collection<SeriesRecord>;
  templateCollection: Collection<TemplateRecord>;
}

/** Brings the device's copy of the catalogue up to date. One run at a time. */
export class GallerySyncEngine {
  private readonly log = getLogger('brimPattern.sync');
  private syncing = false;
  private wantsToSync = false;
  private forcePublicRefresh = false;
  private changed = false;
  private nextSyncDelay = 0;
  private retryCount = 0;
  /** Opens what the service keeps for the notes. */
  sig?: string;

  constructor(
    private readonly localStore: GalleryLocalStore,
    private readonly networkClient: TemplateServiceClient,
    private readonly observer: Observer,
    private readonly user: GalleryUser,
  ) {}

  forcePublicRefreshOnNextSync(): void {
    this.forcePublicRefresh = true;
  }

  async sync(): Promise<void> {
    if (this.syncing) {
      this.wantsToSync = true;
      return;
    }
    this.syncing = true;
    this.wantsToSync = false;
    this.changed = false;
    this.nextSyncDelay = 0;
    this.log.debug('SYNC START');
    try {
      this.observer.trigger('sync.start');
      const catalogue = await this.run();
      if (this.changed) this.observer.trigger('change');
      this.observer.trigger('sync.stop', this.msToNextRefresh(catalogue.seriesCollection));
      this.observer.trigger('synced', catalogue);
    } catch (error) {
      this.log.warn('SYNC FAILURE', errorText(error));
      this.observer.trigger('sync.stop', this.msToNextRefresh());
    }
    this.syncing = false;
    if (this.wantsToSync) setTimeout(() => this.sync(), this.nextSyncDelay);
  }

  private async run(): Promise<Catalogue> {
    const { localStore, networkClient, user } = this;
    const [templateCollection, seriesCollection] = await withTimeout(
      10_000,
      Promise.all([localStore.getTemplateCollection(), localStore.getSeriesCollection()]),
    );
    const catalogue = { seriesCollection, templateCollection };
    const statistics = user.businessID ? undefined : await networkClient.getTemplateStatistics();
    const { bannersList } = await networkClient.getBanners();

    const isOtherSchema = deviceStore.getItem(schemaKey) !== schema;
    const isOtherUser = deviceStore.getItem(userKey) !== String(user.userID);
    if (this.isFetchNeeded(seriesCollection) || isOtherUser) {
      try {
        await this.fetchCatalogue(catalogue, isOtherSchema);
        deviceStore.setItem(userKey, String(user.userID));
        deviceStore.setItem(schemaKey, schema);
        this.changed = true;
      } catch (error) {
        this.log.info('[FULL FETCH ERROR]:', errorText(error));
        if (!(error instanceof TemplateServiceError)) this.syncAgainSoon();
      }
    }
    if (statistics?.statisticsList.length) {
      const counts = new Map<number, number>(
        statistics.statisticsList.map((entry: any) => [entry.templateid, entry.usagecount]),
      );
      const { templateCollection: templates } = catalogue;
      templates.items = templates.items.map(item => ({ ...item, usageCount: counts.get(item.templateId) }));
      await localStore.setTemplateCollection(templates);
      this.changed = true;
    }
    await localStore.setBanners(bannersList);
    this.changed = true;
    return catalogue;
  }

  private isFetchNeeded({ lastPublicServiceFetch = 0 }: Collection<unknown>): boolean {
    const age = Date.now() - lastPublicServiceFetch;
    const isNeeded = this.forcePublicRefresh || age >= 1000 * this.networkClient.maxAges.listPublicTemplates;
    this.forcePublicRefresh = false;
    return isNeeded;
  }

  private async fetchCatalogue(catalogue: Catalogue, isOtherSchema: boolean): Promise<void> {
    const { localStore, networkClient } = this;
    const { seriesCollection, templateCollection } = catalogue;
    const versionOf = ({ productionversion = 0 }: Collection<unknown>) =>
      isOtherSchema ? 0 : productionversion;
    const [series, templates] = await Promise.all([
      networkClient.getAllSeries(versionOf(seriesCollection)),
      networkClient.getIncrementalTemplates(versionOf(templateCollection)),
    ]);
    const sig = await networkClient.getSig();
    if (!sig) throw new Error('no signature');
    this.sig = sig;

    const lastPublicServiceFetch = Date.now();
    // Templates first: the series, whose age decides on the next fetch, count only when both are here.
    if (templates.result) {
      catalogue.templateCollection = {
        lastPublicServiceFetch,
        productionversion: templates.result.productionversion,
        items: mergeTemplates(templateCollection.items, parseJson(templates.result.templates || '[]')),
      };
      await localStore.setTemplateCollection(catalogue.templateCollection);
    }
    catalogue.seriesCollection = series.result
      ? {
          lastPublicServiceFetch,
          productionversion: series.result.productionversion,
          items: parseJson(series.result.seriesinfo || '[]'),
        }
      : { ...seriesCollection, lastPublicServiceFetch };
    await localStore.setSeriesCollection(catalogue.seriesCollection);
  }

  private syncAgainSoon(): void {
    this.nextSyncDelay = retryDelay;
    if (this.retryCount >= mostRetries) return;
    this.retryCount += 1;
    this.log.debug('Sync meet some problems, Retry start');
    setTimeout(() => this.sync(), retryDelay);
  }

  private msToNextRefresh(series?: Collection<unknown>): number {
    const period = 1000 * Math.min(...Object.values(this.networkClient.maxAges));
    if (!series || this.retryCount === mostRetries) return period;
    if (this.retryCount > 0) return 3000;
    return Math.max(0, period - (Date.now() - (series.lastPublicServiceFetch ?? 0)));
  }
}

/** A template whose notes can't be read takes the whole list with it: none of it is kept. */
function mergeTemplates(known: TemplateRecord[], fetched: any[]): TemplateRecord[] {
  const templates = new Map(known.map(template => [template.templateId, template]));
  for (const template of fetched) {
    if (template.state !== 'PRODUCTION') continue;
    try {
      // The suggestions to new users are marked here, not by the catalogue.
      const { isNux, nuxOrder } = templates.get(template.templateId) ?? {};
      templates.set(template.templateId, {
        ...(isNux && { isNux, nuxOrder }),
        ...template,
        construction: JSON.parse(template.construction),
      });
    } catch {
      throw new TemplateServiceError(0, 0, '');
    }
  }
  return [...templates.values()].map(template => ({ ...template, order: 0 }));
}
