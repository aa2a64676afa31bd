import { lazyDatabase } from '../openIndexedDb';
import type { VqexResource } from '../vqex/parseVqex';
import type { Banner, Collection, SeriesRecord, TemplateRecord } from './catalogueTypes';

const stores = {
  templateRecords: 'templateId',
  seriesRecords: 'seriesId',
  noteContents: 'noteId',
  attachments: 'hash',
  banners: 'key',
};
const opened = new Map<string, GalleryLocalStore>();

export interface NoteContentRecord {
  /** The note's id and version. */
  noteId: string;
  noteVersion: number;
  content: string;
  /** Its resources are in the content. */
  formatted: boolean;
}

/** The catalogue as the device keeps it, for all of its users. */
export class GalleryLocalStore {
  private readonly open: ReturnType<typeof lazyDatabase>;

  static getStorage(name: string, kind = 'template'): GalleryLocalStore {
    const database = `${name}.${kind}`;
    const store = opened.get(database) ?? new GalleryLocalStore(database);
    opened.set(database, store);
    return store;
  }

  private constructor(name: string) {
    this.open = lazyDatabase(name, { version: 1, stores });
  }

  getTemplateCollection = () => this.collection<TemplateRecord>('templateRecords');
  getSeriesCollection = () => this.collection<SeriesRecord>('seriesRecords');
  setTemplateCollection = (collection: Collection<TemplateRecord>) =>
    this.setCollection('templateRecords', collection);
  setSeriesCollection = (collection: Collection<SeriesRecord>) =>
    this.setCollection('seriesRecords', collection);

  async getTemplateItem(id: number): Promise<TemplateRecord | undefined> {
    return id ? (await this.open()).getItem('templateRecords', id) : undefined;
  }

  async getTemplateContent(noteId: string): Promise<NoteContentRecord | undefined> {
    return (await this.open()).getItem('noteContents', noteId);
  }

  async setNoteContent(record: NoteContentRecord): Promise<void> {
    await (await this.open()).setItem('noteContents', record.noteId, record);
  }

  async getAttachment(hash: string): Promise<VqexResource | undefined> {
    return (await this.open()).getItem('attachments', hash);
  }

  async setAttachment(record: VqexResource): Promise<void> {
    await (await this.open()).setItem('attachments', record.hash, record);
  }

  async getBanners(): Promise<Banner[]> {
    return (await (await this.open()).getItem('banners', 'banners'))?.list ?? [];
  }

  async setBanners(list: Banner[] = []): Promise<void> {
    await (await this.open()).setItem('banners', 'banners', { list });
  }

  /** The record under key 0 is that of the collection itself. */
  private async collection<Item>(store: 'templateRecords' | 'seriesRecords'): Promise<Collection<Item>> {
    const records = await (await this.open()).getAll(store);
    const { [stores[store]]: _key, ...fields } = records[0]?.[stores[store]] === 0 ? records.shift() : {};
    return { ...fields, items: records };
  }

  private async setCollection(
    store: 'templateRecords' | 'seriesRecords',
    { items, ...fields }: Collection<object>,
  ): Promise<void> {
    await (await this.open()).replaceAll(store, [{ ...fields, [stores[store]]: 0 }, ...items]);
  }
}
