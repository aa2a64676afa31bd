import { lazyDatabase } from '../../store/openIndexedDb';
import type { TemplateCollection, TemplateEntry } from './templateTypes';

const stores = { items: 'id', thumbnails: 'id', content: 'id', settings: 'key' };
/** The record of the collection itself, among those of its templates. */
const header = '0';
const opened = new Map<string, TemplateLocalStore>();

/** The templates of one user as the device keeps them. */
export class TemplateLocalStore {
  private readonly open: ReturnType<typeof lazyDatabase>;

  static getStorage(name: string, kind = 'template'): TemplateLocalStore {
    const database = `${name}.${kind}`;
    const store = opened.get(database) ?? new TemplateLocalStore(database);
    opened.set(database, store);
    return store;
  }

  private constructor(name: string) {
    this.open = lazyDatabase(name, { version: 1, stores });
  }

  async getCollection(): Promise<TemplateCollection> {
    return toCollection(await (await this.open()).getAll('items'));
  }

  /** Changes the collection in one step: what others write meanwhile is not lost. */
  async updateCollection(change: (collection: TemplateCollection) => TemplateCollection): Promise<void> {
    await (await this.open()).updateAll('items', records => {
      const { items, ...fields } = change(toCollection(records));
      return [{ ...fields, id: header }, ...items.map(storable)];
    });
  }

  /** As `updateCollection`, for one template. */
  async updateItem(id: string, change: (entry?: TemplateEntry) => TemplateEntry | undefined): Promise<void> {
    await (await this.open()).updateItem('items', id, record => {
      const changed = change(record);
      return changed && storable(changed);
    });
  }

  async getItem(id: string): Promise<TemplateEntry | undefined> {
    return (await this.open()).getItem('items', id);
  }

  async setItem(id: string, entry: TemplateEntry): Promise<void> {
    entry.id = id;
    await (await this.open()).setItem('items', id, storable(entry));
  }

  async removeItem(id: string): Promise<void> {
    const database = await this.open();
    await Promise.all([database.removeItem('thumbnails', id), database.removeItem('items', id)]);
  }

  async getThumbnail(id: string): Promise<ArrayBuffer | undefined> {
    return (await (await this.open()).getItem('thumbnails', id))?.thumbnail;
  }

  async setThumbnail(id: string, thumbnail: ArrayBuffer, size: string): Promise<void> {
    await (await this.open()).setItem('thumbnails', id, { thumbnail, size });
  }

  async getTemplateContent(id: string): Promise<string | undefined> {
    return (await (await this.open()).getItem('content', id))?.content;
  }

  async setTemplateContent(id: string, content: string): Promise<void> {
    await (await this.open()).setItem('content', id, { content });
  }

  async getSetting<Value>(key: string, fallback?: Value): Promise<Value | undefined> {
    const record = await (await this.open()).getItem('settings', key);
    return record ? record.value : fallback;
  }

  async setSetting(key: string, value: unknown): Promise<void> {
    await (await this.open()).setItem('settings', key, { value });
  }
}

function toCollection(records: any[]): TemplateCollection {
  const { id: _id, ...fields } = records.find(({ id }) => id === header) ?? {};
  return { ...fields, items: records.filter(({ id }) => id !== header) };
}

/** A picture's address means nothing once its page has gone, and the content has a store of its own. */
function storable(entry: TemplateEntry): TemplateEntry {
  const { previewImage: _image, content: _content, ...item } = entry.item;
  return { ...entry, item: item as TemplateEntry['item'] };
}
