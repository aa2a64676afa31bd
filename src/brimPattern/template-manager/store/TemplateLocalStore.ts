/*
 * Keeps templates, their pictures, their content and some settings in four stores of one local
 * database. Pictures and content are kept apart from the items, and what is written to the items
 * is first stripped of both by `storable`. Changes that depend on the present value go through
 * `updateCollection` or `updateItem`, since a separate read and write could undo what another page
 * wrote in between.
 */
import { LocalDatabase } from '../../store/LocalDatabase';
import type { TemplateCollection, TemplateEntry } from './templateTypes';

const stores = { items: 'id', thumbnails: 'id', content: 'id', settings: 'key' };

/** The templates of one user as the device keeps them. */
export class TemplateLocalStore extends LocalDatabase {
  constructor(name: string) {
    super(name, { version: 1, stores }, '0');
  }

  getCollection = () => this.readCollection<TemplateCollection>('items');

  /** Changes the collection in one step: what others write meanwhile is not lost. */
  updateCollection(change: (collection: TemplateCollection) => TemplateCollection): Promise<void> {
    // The items are stripped after `change` has run, so callers may return entries that carry
    // pictures and content.
    return this.changeCollection<TemplateCollection>('items', before => {
      const collection = change(before);
      return { ...collection, items: collection.items.map(storable) };
    });
  }

  /** As `updateCollection`, for one template. */
  async updateItem(id: string, change: (entry?: TemplateEntry) => TemplateEntry | undefined): Promise<void> {
    await (await this.open()).updateItem<TemplateEntry>('items', id, record => {
      const changed = change(record);
      // An undefined result is handed on as it is; `storable` would fail on it.
      return changed && storable(changed);
    });
  }

  getItem = (id: string) => this.read<TemplateEntry>('items', id);

  setItem(id: string, entry: TemplateEntry): Promise<void> {
    // Writes the id into the caller's own entry, so that key and entry agree.
    entry.id = id;
    return this.write('items', id, storable(entry));
  }

  async removeItem(id: string): Promise<void> {
    const database = await this.open();
    // The three removals run side by side. If one fails, the promise rejects, but the others
    // aren't called back. Settings aren't touched.
    await Promise.all(['thumbnails', 'content', 'items'].map(store => database.removeItem(store, id)));
  }

  getThumbnail = async (id: string) =>
    (await this.read<{ thumbnail: ArrayBuffer }>('thumbnails', id))?.thumbnail;
  setThumbnail = (id: string, thumbnail: ArrayBuffer, size: string) =>
    this.write('thumbnails', id, { thumbnail, size });

  getTemplateContent = async (id: string) => (await this.read<{ content: string }>('content', id))?.content;
  setTemplateContent = (id: string, content: string) => this.write('content', id, { content });

  async getSetting(key: string, fallback?: unknown): Promise<unknown> {
    const record = await this.read<{ value: unknown }>('settings', key);
    // The fallback is for a key without a record. A stored false or null is returned as it is.
    return record ? record.value : fallback;
  }

  setSetting = (key: string, value: unknown) => this.write('settings', key, { value });
}

/** A picture's address means nothing once its page has gone, and the content has a store of its own. */
function storable(entry: TemplateEntry): TemplateEntry {
  // The rest goes into a new object, so the entry in the caller's hands keeps its picture and
  // content.
  const { previewImage: _image, content: _content, ...item } = entry.item;
  return { ...entry, item: item as TemplateEntry['item'] };
}
