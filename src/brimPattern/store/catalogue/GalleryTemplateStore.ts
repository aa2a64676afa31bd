import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { debounce } from '../../../common/timing/debounce';
import { EventObserver } from '../EventObserver';
import type { GalleryUser } from '../service/TemplateGrpcClient';
import { TemplateServiceClient } from '../service/TemplateServiceClient';
import { buildVqex } from '../vqex/buildVqex';
import { parseVqex } from '../vqex/parseVqex';
import { withTimeout } from '../withTimeout';
import {
  type Banner,
  notesOf,
  SeriesKind,
  type SeriesRecord,
  type TemplateNoteRef,
  type TemplateRecord,
} from './catalogueTypes';
import { downloadResources } from './downloadResources';
import { GalleryLocalStore } from './GalleryLocalStore';
import { GallerySyncEngine } from './GallerySyncEngine';

const APPLY_TEMPLATE_TIMEOUT = 300_000;
/** Then a list is shown as the device has it. */
const longestWait = 10_000;

export interface StoreConfig {
  user?: GalleryUser;
  templates?: { nux?: boolean };
}

interface ListOptions {
  forcePublicRefresh?: boolean;
  /** From the device, without waiting for the network. */
  fast?: boolean;
}

interface NoteOptions {
  waitForContent?: boolean;
  /** Until its resources are in it. */
  waitForFormat?: boolean;
}

/** The gallery's templates. "change" says that there is something new to show. */
export class GalleryTemplateStore extends EventObserver {
  private readonly log = getLogger('template.store');
  readonly networkClient: TemplateServiceClient;
  readonly localStore: GalleryLocalStore;
  readonly syncEngine: GallerySyncEngine;
  private refreshTimer: ReturnType<typeof setTimeout> | undefined;
  /** What is on its way, by note and version. */
  private readonly contentPromise = new Map<string, Promise<string>>();
  private readonly formatPromise = new Map<string, Promise<string>>();
  private readonly emitChange = debounce(() => this.trigger('change'), 100);

  constructor(
    readonly config: StoreConfig,
    setLoading?: (name: string, isLoading: boolean) => void,
  ) {
    super();
    const user = config.user ?? {};
    this.networkClient = new TemplateServiceClient(user, setLoading);
    this.localStore = GalleryLocalStore.getStorage(
      user.serviceHost?.startsWith('stage') ? 'brimPatterns/stage' : 'brimPatterns',
    );
    this.syncEngine = new GallerySyncEngine(this.localStore, this.networkClient, this, user);
    if (!config.templates?.nux) this.refreshTimer = setTimeout(() => this.activateSync(true));
  }

  sync(): void {
    this.syncEngine.sync();
  }

  /** Syncs now, and again whenever the catalogue has grown old. */
  activateSync(force: boolean): void {
    if (force) this.syncEngine.forcePublicRefreshOnNextSync();
    this.once('sync.stop', (delay: number) => {
      clearTimeout(this.refreshTimer);
      this.refreshTimer = setTimeout(() => this.activateSync(true), delay);
    });
    this.sync();
  }

  /** Another store has taken its place. */
  deactivateSync(): void {
    clearTimeout(this.refreshTimer);
    this.remove('sync.stop');
  }

  private synced(): Promise<unknown> {
    return new Promise<void>(resolve => {
      const stop = this.once('synced', () => resolve());
      setTimeout(() => {
        stop();
        resolve();
      }, longestWait);
      this.sync();
    });
  }

  private async upToDate({ forcePublicRefresh, fast }: ListOptions): Promise<void> {
    if (forcePublicRefresh) this.syncEngine.forcePublicRefreshOnNextSync();
    if (!fast) await this.synced();
  }

  /** The series, with the templates that they name. */
  async listAllSeries(options: ListOptions = {}): Promise<SeriesRecord[]> {
    await this.upToDate(options);
    const [{ items: series }, { items: templates }] = await Promise.all([
      this.localStore.getSeriesCollection(),
      this.localStore.getTemplateCollection(),
    ]);
    const byId = new Map(templates.map(template => [template.templateId, template]));
    return series.map(record =>
      record.type === SeriesKind.baidu
        ? record
        : {
            ...record,
            subseriesInfo: (record.subseriesInfo ?? []).map(subseries => ({
              ...subseries,
              templates: (subseries.templates ?? []).flatMap(entry => {
                const template = byId.get(entry.templateId);
                return template ? [{ ...entry, ...template }] : [];
              }),
            })),
          },
    );
  }

  async listAllTemplates(options: ListOptions = {}): Promise<TemplateRecord[]> {
    await this.upToDate(options);
    return (await this.localStore.getTemplateCollection()).items;
  }

  async listAllBanners(options: ListOptions = {}): Promise<Banner[]> {
    await this.upToDate(options);
    return this.localStore.getBanners();
  }

  async getTemplate(id: number, options: NoteOptions = {}): Promise<TemplateRecord | undefined> {
    const template = await this.localStore.getTemplateItem(id);
    await Promise.all(
      notesOf(template?.construction).map(note => this.decorateItemWithContent(note, options)),
    );
    return template;
  }

  /** The template with all that the host needs to make notes of it. */
  async applyTemplate(id: number): Promise<TemplateRecord> {
    const complete = this.getTemplate(id, { waitForContent: true, waitForFormat: true });
    const template = await withTimeout(APPLY_TEMPLATE_TIMEOUT, complete);
    if (!template) throw new Error(`template ${id} doesn't exist`);
    return template;
  }

  /** Gives the note its export text, when there is one or somebody waits for it. */
  async decorateItemWithContent(
    note: TemplateNoteRef,
    { waitForContent, waitForFormat }: NoteOptions,
  ): Promise<TemplateNoteRef> {
    const key = `${note.noteid}-${note.version}`;
    const stored = await this.localStore.getTemplateContent(key);
    if (stored) note.content = stored.content;
    if (stored?.formatted) return note;
    const content = stored ? Promise.resolve(stored.content) : this.fetchContent(key, note);
    const formatted = content.then(text => this.format(key, note.version, text));
    if (waitForFormat) note.content = await formatted;
    else if (waitForContent) note.content = await content;
    // Nobody waits: the next one who asks tries again.
    formatted.catch(error => this.log.debug('note not complete', errorText(error)));
    return note;
  }

  private fetchContent(key: string, { noteurl, version }: TemplateNoteRef): Promise<string> {
    const fetchNote = async () => {
      const content = noteurl && (await this.networkClient.fetchNoteContent(noteurl));
      if (!content) throw new Error('content could not be null');
      await this.localStore.setNoteContent({ noteId: key, noteVersion: version, content, formatted: false });
      this.emitChange();
      return content;
    };
    return shared(this.contentPromise, key, fetchNote);
  }

  private format(key: string, version: number, text: string): Promise<string> {
    const complete = async () => {
      const { title, vqml, resources, metaData } = parseVqex(text, this.syncEngine.sig);
      const list = Object.values(resources);
      let content = text;
      if (list.length > 0 && vqml !== undefined) {
        const downloaded = await downloadResources(list, this.localStore, this.config.user?.authToken);
        content = buildVqex(title, vqml, downloaded, metaData);
        if (!content) throw new Error('note could not be written');
      }
      await this.localStore.setNoteContent({ noteId: key, noteVersion: version, content, formatted: true });
      return content;
    };
    return shared(this.formatPromise, key, complete);
  }
}

/** Who asks while the answer is on its way gets the same one. */
function shared(pending: Map<string, Promise<string>>, key: string, start: () => Promise<string>) {
  const answer = pending.get(key) ?? start().finally(() => pending.delete(key));
  pending.set(key, answer);
  return answer;
}
