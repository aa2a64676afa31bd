/*
 * Syncs the stored series, templates and banners with the service. A run reads one catalogue
 * object from the device and passes it through every step, which replace its collections as they
 * write them, so that what is returned matches what was stored. The lists are fetched only when
 * they are old, a refresh is forced or another user has come. A fetch that fails doesn't fail the
 * run: it goes on with what the device has, and the retry count decides how soon the next one
 * comes.
 */
import { withoutNulls } from '../../../common/data/withoutNulls';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { localStore as deviceStore } from '../../../common/storage/localStore';
import { parseJson } from '../../../common/text/parseJson';
import type { EventObserver } from '../EventObserver';
import { inFlight } from '../inFlight';
import type { TemplateUser } from '../SetupConfig';
import { isOlderThan, SyncEngine } from '../SyncEngine';
import type { TemplateStatistics } from '../service/serviceReplies';
import type { TemplateServiceClient } from '../service/TemplateServiceClient';
import { TemplateServiceError } from '../serviceErrors';
import { withTimeout } from '../withTimeout';
import {
  type Catalogue,
  type Collection,
  isSeries,
  readTemplate,
  type SentTemplate,
  type SeriesRecord,
} from './catalogueTypes';
import type { GalleryLocalStore } from './GalleryLocalStore';

const userKey = 'gallerySyncUser';
/**
 * Written only after a whole fetch. While it differs from the schema below, a fetch asks for
 * everything from version 0.
 */
const schemaKey = 'gallerySchemaVersion';
const schema = '3';
const mostRetries = 3;

/** Brings the device's copy of the catalogue up to date. */
export class GallerySyncEngine extends SyncEngine<Catalogue> {
  /** Failed fetches since the last that worked. */
  private retryCount = 0;
  private readonly sigRequests = new Map<string, Promise<string | undefined>>();
  /** Opens what the service keeps for the notes. */
  sig?: string;

  /**
   * The client's own maxAges object is handed on, not a copy, so the age checks here go by
   * whatever it holds at the time.
   */
  constructor(
    private readonly localStore: GalleryLocalStore,
    private readonly networkClient: TemplateServiceClient,
    observer: EventObserver,
    private readonly user: TemplateUser,
  ) {
    super(getLogger('brimPattern.sync'), observer, networkClient.maxAges);
  }

  /** A page may need a note's pictures before it has fetched the catalogue, or without ever doing so. */
  async signature(): Promise<string | undefined> {
    // A signature that is known is used again; after an empty answer the next call asks anew.
    this.sig ||= await inFlight(this.sigRequests, 'sig', () => this.networkClient.getSig());
    return this.sig;
  }

  protected async run(): Promise<Catalogue> {
    const { localStore, networkClient, user, log } = this;
    const catalogue = await this.readCatalogue();
    // A failure here or at the banners ends the run before the lists are looked at, so a forced
    // refresh stays pending for the next run.
    const statistics = user.businessID ? undefined : await networkClient.getTemplateStatistics();
    const { bannersList } = await networkClient.GetBanners({ terminalType: 1, platform: 1 });

    const isOtherUser = deviceStore.getItem(userKey) !== String(user.userID);
    // The check of the age has to come first, because it also clears the forced refresh. Behind a
    // true isOtherUser it would be skipped, and the next run would fetch once more.
    if (this.isTemplateFetchNeeded(catalogue.seriesCollection) || isOtherUser) {
      try {
        await this.fetchCatalogue(catalogue);
        // Kept only once the fetch has worked: after a failure the user still counts as another
        // one, and the next run fetches again.
        deviceStore.setItem(userKey, String(user.userID));
        deviceStore.setItem(schemaKey, schema);
        this.retryCount = 0;
      } catch (error) {
        log.debug('[FULL FETCH ERROR]:', errorText(error));
        // When the service itself reports an error, quick repeats are left out and the next run
        // waits for the usual time. Other failures, such as a missing signature, are retried soon.
        if (error instanceof TemplateServiceError) {
          log.info('Persistent error on fetch.');
          this.retryCount = 0;
        } else this.retry();
      }
    }
    if (statistics?.statisticsList.length) await this.applyUsageCounts(catalogue, statistics.statisticsList);
    await localStore.setBanners(bannersList);
    this.changed = true;
    const [series, templates] = [catalogue.seriesCollection.items, catalogue.templateCollection.items];
    log.debug(`SYNC SUCCESS. we know of ${series.length} series and ${templates.length} templates.`);
    return catalogue;
  }

  /**
   * With a period of 300 s and series fetched 100 s ago, the next run is due in 200 s. After one
   * or two failures it is due in 3 s, after the third only when a full period has passed.
   */
  protected msToNextRefresh({ seriesCollection }: Catalogue): number {
    if (this.retryCount === 0) return this.msUntilOld(seriesCollection.lastPublicServiceFetch);
    return this.retryCount < mostRetries ? 3000 : this.period;
  }

  private async readCatalogue(): Promise<Catalogue> {
    const { localStore } = this;
    try {
      const reading = Promise.all([localStore.getTemplateCollection(), localStore.getSeriesCollection()]);
      const [templateCollection, seriesCollection] = await withTimeout(10_000, reading);
      return { seriesCollection, templateCollection };
    } catch (error) {
      this.log.debug('[SYNC TIMEOUT ERROR]:', errorText(error));
      this.retry();
      // Without the stored collections there is nothing to merge into, so the run fails; the retry
      // asked for above still follows it.
      throw error;
    }
  }

  private isTemplateFetchNeeded({ lastPublicServiceFetch }: Collection<unknown>): boolean {
    const isNeeded =
      this.forcePublicRefresh || isOlderThan(lastPublicServiceFetch, this.maxAges.listPublicTemplates);
    // A forced refresh counts for one check only; a retry sets it again.
    this.forcePublicRefresh = false;
    return isNeeded;
  }

  private async fetchCatalogue(catalogue: Catalogue): Promise<void> {
    const { localStore, networkClient } = this;
    const isOtherSchema = deviceStore.getItem(schemaKey) !== schema;
    const since = ({ productionversion = 0 }: Collection<unknown>) => ({
      currentVersion: isOtherSchema ? 0 : productionversion,
    });
    const [series, templates] = await Promise.all([
      networkClient.getAllSeries(since(catalogue.seriesCollection)),
      networkClient.getIncrementalTemplates(since(catalogue.templateCollection)),
    ]);
    // Fetched before anything is stored: without a signature both collections keep their old
    // versions and are asked for again.
    const sig = await networkClient.getSig();
    if (!sig) throw new Error('no signature');
    this.sig = sig;

    const lastPublicServiceFetch = Date.now();
    // No result leaves the series as they are, but still counts as a fetch, so their age starts
    // again from now.
    catalogue.seriesCollection = series.result
      ? {
          lastPublicServiceFetch,
          productionversion: series.result.productionversion,
          items: withoutNulls(parseJson<SeriesRecord[]>(series.result.seriesinfo || '[]')).filter(isSeries),
        }
      : { ...catalogue.seriesCollection, lastPublicServiceFetch };
    await localStore.setSeriesCollection(catalogue.seriesCollection);
    if (templates.result) {
      const { templates: list, productionversion } = templates.result;
      await this.applyFetchedTemplateCollection(catalogue, parseJson(list || '[]'), productionversion);
    }
  }

  /**
   * A list with a template that can't be read is not taken, and its version is asked for again. Only a device
   * that would show nothing otherwise takes what can be read of it.
   */
  private async applyFetchedTemplateCollection(
    catalogue: Catalogue,
    sent: SentTemplate[],
    version: number,
  ): Promise<void> {
    const fetched = sent.filter(template => template?.state === 'PRODUCTION').map(readTemplate);
    const isWhole = !fetched.includes(undefined);
    // If one of ten templates can't be read, a device that has some keeps those unchanged. An
    // empty one stores the other nine without version or time, so that the next fetch starts from
    // version 0.
    if (isWhole || catalogue.templateCollection.items.length === 0)
      await this.changeTemplates(catalogue, ({ items }) => {
        // What was sent is laid over the stored templates by id, since an incremental list needn't
        // name those that haven't changed.
        const templates = new Map(items.map(template => [template.templateId, template]));
        for (const template of fetched) {
          if (!template) continue;
          // The suggestions to new users are marked here, not by the catalogue.
          const { isNux, nuxOrder } = templates.get(template.templateId) ?? {};
          templates.set(template.templateId, { ...(isNux && { isNux, nuxOrder }), ...template });
        }
        return {
          ...(isWhole && { lastPublicServiceFetch: Date.now(), productionversion: version }),
          items: [...templates.values()].map(template => ({ ...template, order: 0 })),
        };
      });
    if (isWhole) return;
    this.log.debug('[FETCH TEMPLATE ERROR]');
    // Thrown even if the readable part was stored, so that run records neither user nor schema.
    // Its type keeps the run from retrying at once.
    throw new TemplateServiceError(0, 0, '');
  }

  private async applyUsageCounts(catalogue: Catalogue, statistics: TemplateStatistics[]) {
    const counts = new Map(statistics.map(({ templateid, usagecount }) => [templateid, usagecount]));
    // Templates without a statistic lose the count they had. A failed write is only logged, since
    // the catalogue is usable without counts.
    await this.changeTemplates(catalogue, ({ items, ...collection }) => ({
      ...collection,
      items: items.map(item => ({ ...item, usageCount: counts.get(item.templateId) })),
    })).catch(error => this.log.debug('usage counts not kept', errorText(error)));
  }

  /** Suggestions to a new user may have come while the service was asked. */
  private changeTemplates(
    catalogue: Catalogue,
    change: (stored: Catalogue['templateCollection']) => Catalogue['templateCollection'],
  ): Promise<void> {
    // The change is worked out from what is stored at the moment of writing, not from what the run
    // read at its start, and the run's catalogue takes over the same result.
    return this.localStore.setTemplateCollection(stored => {
      catalogue.templateCollection = change(stored);
      return catalogue.templateCollection;
    });
  }

  /**
   * The first three failures each ask for another run a second later. A fourth in a row asks for
   * none, and the count stays at three until a fetch works or the service reports an error.
   */
  private retry(): void {
    if (this.retryCount >= mostRetries) return;
    this.retryCount += 1;
    this.log.debug('Sync meet some problems, Retry start');
    this.forcePublicRefresh = true;
    this.syncAgainSoon();
  }
}
