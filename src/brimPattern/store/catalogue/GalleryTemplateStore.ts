/*
 * Answers from the device what the gallery asks for, and gets from the service what the device
 * lacks. The list methods first wait for a sync, unless told to be fast, and then read the local
 * store; a series gets its full templates by a join on templateId. For a template, each note's
 * text is looked up, fetched if absent, then given its resources, and kept after both steps. The
 * two maps of pending promises let callers that overlap share one request and one conversion.
 */
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { inFlight } from '../inFlight';
import type { SetupConfig } from '../SetupConfig';
import { longestWait, SyncedStore } from '../SyncedStore';
import type { SetLoading } from '../service/GalleryNetworkClient';
import { TemplateServiceClient } from '../service/TemplateServiceClient';
import { TemplateOfflineError } from '../serviceErrors';
import { buildVqex } from '../vqex/buildVqex';
import { holdsNote } from '../vqex/holdsNote';
import { parseVqex } from '../vqex/parseVqex';
import { withTimeout } from '../withTimeout';
import {
  type Banner,
  type Catalogue,
  notesOf,
  SeriesKind,
  type SeriesRecord,
  type TemplateNoteRef,
  type TemplateRecord,
} from './catalogueTypes';
import { downloadResources } from './downloadResources';
import { GalleryLocalStore } from './GalleryLocalStore';
import { GallerySyncEngine } from './GallerySyncEngine';

/**
 * Five minutes for the whole template, all notes and their resources together.
 */
const APPLY_TEMPLATE_TIMEOUT = 300_000;

interface ListOptions {
  forcePublicRefresh?: boolean;
  /** From the device, without waiting for the network. */
  fast?: boolean;
}

interface NoteOptions {
  /**
   * With neither option set, fetching and formatting still start, but the caller doesn't wait for
   * them.
   */
  waitForContent?: boolean;
  /** Until its resources are in it. */
  waitForFormat?: boolean;
}

/**
 * The version is part of the key, so version 2 of a note doesn't meet the text kept for version 1.
 */
const keyOf = ({ noteid, version }: TemplateNoteRef) => `${noteid}-${version}`;

/** The gallery's templates. */
export class GalleryTemplateStore extends SyncedStore {
  private readonly log = getLogger('template.store');
  readonly networkClient: TemplateServiceClient;
  readonly localStore: GalleryLocalStore;
  readonly syncEngine: GallerySyncEngine;
  /** What is on its way, by note and version. */
  private readonly contentPromise = new Map<string, Promise<string>>();
  /**
   * Kept apart from contentPromise because both use the same keys: in one map, a caller who wants
   * finished text could get the promise of the raw one.
   */
  private readonly formatPromise = new Map<string, Promise<string>>();

  constructor(
    readonly config: SetupConfig,
    setLoading?: SetLoading,
  ) {
    super();
    const user = config.user ?? {};
    this.networkClient = new TemplateServiceClient(config, setLoading);
    this.localStore = GalleryLocalStore.getStorage(
      user.serviceHost?.startsWith('stage') ? 'brimPatterns/stage' : 'brimPatterns',
    );
    this.syncEngine = new GallerySyncEngine(this.localStore, this.networkClient, this, user);
    // The timer lets the constructor finish before the sync is started. With nux set, nothing is
    // started here.
    if (!config.templates?.nux) this.refreshTimer = setTimeout(() => this.activateSync(true));
  }

  protected forceRefresh(): void {
    this.syncEngine.forcePublicRefreshOnNextSync();
  }

  private async upToDate({ forcePublicRefresh, fast }: ListOptions): Promise<void> {
    if (forcePublicRefresh) this.forceRefresh();
    // A sync that fails or takes too long is no error here: the caller goes on with what is
    // stored, which may be old or empty.
    if (!fast) await this.getPendingPromise('synced', longestWait).catch(() => {});
  }

  async listSyncResult(): Promise<Catalogue> {
    const [seriesCollection, templateCollection] = await Promise.all([
      this.localStore.getSeriesCollection(),
      this.localStore.getTemplateCollection(),
    ]);
    return { seriesCollection, templateCollection };
  }

  /** The series with the templates that they name; one that the catalogue lacks is left out. */
  unboxSeriesCollection({ seriesCollection, templateCollection }: Catalogue): SeriesRecord[] {
    const byId = new Map(templateCollection.items.map(template => [template.templateId, template]));
    const merged = (entry: TemplateRecord) => {
      // The catalogue's fields win over the entry's, which count only where the template has none.
      // The empty list lets flatMap drop the entry.
      const template = byId.get(entry.templateId);
      return template ? [{ ...entry, ...template }] : [];
    };
    return seriesCollection.items.map(series => ({
      ...series,
      subseriesInfo: (series.subseriesInfo ?? []).map(subseries => {
        const entries = subseries.templates ?? [];
        return {
          ...subseries,
          templates: series.type === SeriesKind.baidu ? entries : entries.flatMap(merged),
        };
      }),
    }));
  }

  async listAllSeries(options: ListOptions = {}): Promise<SeriesRecord[]> {
    this.log.debug('Start list all series:', options);
    await this.upToDate(options);
    return this.unboxSeriesCollection(await this.listSyncResult());
  }

  async listAllTemplates(options: ListOptions = {}): Promise<TemplateRecord[]> {
    await this.upToDate(options);
    return (await this.localStore.getTemplateCollection()).items;
  }

  async listAllBanners(options: ListOptions = {}): Promise<Banner[]> {
    this.log.debug('Start list all banners:', options);
    await this.upToDate(options);
    return this.localStore.getBanners();
  }

  async getTemplate(id: number, options: NoteOptions = {}): Promise<TemplateRecord | undefined> {
    return this.decorateTemplateContent(await this.localStore.getTemplateItem(id), options);
  }

  /** The template with all that the host needs to make notes of it. */
  async applyTemplate(id: number): Promise<TemplateRecord> {
    const complete = this.getTemplate(id, { waitForContent: true, waitForFormat: true });
    const template = await withTimeout(APPLY_TEMPLATE_TIMEOUT, complete);
    if (!template) throw new Error(`template ${id} doesn't exist`);
    return template;
  }

  async decorateTemplateContent(template: TemplateRecord | undefined, options: NoteOptions) {
    // notesOf makes a new list of the same note objects, so content set on them is in the template
    // that is returned. No template means no notes, and one note that rejects fails the whole
    // call.
    const notes = notesOf(template?.construction);
    await Promise.all(notes.map(note => this.decorateItemWithContent(note, options)));
    return template;
  }

  /** Gives the note its export text, when the device has one or somebody waits for it. */
  async decorateItemWithContent(
    note: TemplateNoteRef,
    { waitForContent, waitForFormat }: NoteOptions,
  ): Promise<TemplateNoteRef> {
    const stored = await this.localStore.getTemplateContent(keyOf(note));
    if (stored) note.content = stored.content;
    // Nothing is left to do for a finished text, and nothing can be done with neither a stored
    // text nor an address.
    if (stored?.formatted || !(stored || note.noteurl)) return note;
    const content = this.withSignature(stored?.content ?? this.fetchContent(note));
    // Works on a copy, so text finished in the background doesn't change the caller's note later.
    // A failed fetch rejects this promise too.
    const formatted = content.then(text => this.decorateItemAttachment({ ...note, content: text }));
    // Where nobody waits, the next one who asks tries again.
    formatted.catch(error => this.log.debug('note not complete', errorText(error)));
    if (waitForFormat) note.content = (await formatted).content;
    else if (waitForContent) note.content = await content;
    return note;
  }

  /** Puts the note's resources into its text. */
  async decorateItemAttachment(note: TemplateNoteRef & { content: string }): Promise<TemplateNoteRef> {
    note.content = await inFlight(this.formatPromise, keyOf(note), async () => {
      // Where the text names a source, withSignature has already waited for the signature that is
      // passed here.
      const { title, vqml, resources, metaData } = parseVqex(note.content, this.syncEngine.sig);
      const list = Object.values(resources);
      let { content } = note;
      if (list.length > 0 && vqml !== undefined) {
        const downloaded = await downloadResources(list, this);
        // Throwing before keepContent leaves the raw text stored as not formatted, so the next
        // call can go straight to the resources.
        if (!downloaded) throw navigator.onLine ? new Error('resources missing') : new TemplateOfflineError();
        content = buildVqex(title, vqml, downloaded, metaData);
        if (!content) throw new Error('note could not be written');
      }
      await this.keepContent(note, content, true);
      return content;
    });
    return note;
  }

  /** The text, once what it keeps elsewhere can be asked for. */
  private async withSignature(coming: string | Promise<string>): Promise<string> {
    const text = await coming;
    if (/<source-url[\s>]/i.test(text)) await this.syncEngine.signature();
    return text;
  }

  private fetchContent(note: TemplateNoteRef): Promise<string> {
    return inFlight(this.contentPromise, keyOf(note), async () => {
      const content = await this.networkClient.fetchNoteContent(note.noteurl!);
      if (!content) throw new Error('content could not be null');
      // What isn't one would stay on the device for good.
      if (!holdsNote(parseVqex(content).vqml)) throw new Error('no note in the answer');
      // Kept before the change is told, and as not formatted, so that a later call still adds the
      // resources.
      await this.keepContent(note, content, false);
      this.log.debug('[GET CONTENT FROM SERVICE]');
      this.emitChange();
      return content;
    });
  }

  /** A device that is full fetches it again next time. */
  private keepContent(note: TemplateNoteRef, content: string, formatted: boolean): Promise<void> {
    // Raw and finished text go under the same key, told apart by formatted. A failure is only
    // logged, and the caller still gets the text.
    return this.localStore
      .setNoteContent({ noteId: keyOf(note), noteVersion: note.version, content, formatted })
      .catch(error => this.log.warn('note not kept', errorText(error)));
  }
}
