import { inFlight } from '../../store/inFlight';
import { holdsNote } from '../../store/vqex/holdsNote';
import type { TemplateLocalStore } from './TemplateLocalStore';
import type { TemplateRestClient } from './TemplateRestClient';
import type { TemplateEntry, TemplateItem } from './templateTypes';

/** The service keeps no picture of older templates: 25 July 2018. */
const THUMBNAILS_AVAILABLE_SINCE = 1_532_560_000_000;
const thumbnailSize = 'large';

/** Gives templates their picture and content: from this page, else from the device, else from the service. */
export class TemplateDecorator {
  private readonly mappedPreviewImages = new Map<string, string>();
  private readonly mappedContent = new Map<string, string>();
  private readonly askedThumbnails = new Set<string>();
  private readonly contentPromise = new Map<string, Promise<string>>();

  constructor(
    private readonly localStore: TemplateLocalStore,
    private readonly networkClient: TemplateRestClient,
    private readonly emitChange: () => void,
  ) {}

  /** Pictures arrive when they do; content only holds the caller up who needs it. */
  async decorateItem(entry: TemplateEntry, waitForContent: boolean): Promise<TemplateItem> {
    const { item } = entry;
    const content = this.contentOf(entry).then(text => {
      // An entry that stands for an unknown id has nothing in its item yet.
      Object.assign(item, { content: text, id: entry.id, guid: entry.id });
    });
    if (waitForContent) await content;
    else content.catch(() => {});
    await this.decorateWithThumbnail(entry).catch(() => {});
    return item;
  }

  private async decorateWithThumbnail({ id, item }: TemplateEntry): Promise<void> {
    const changed = Boolean(item.contentChanged);
    const shown = this.mappedPreviewImages.get(id);
    if (shown) item.previewImage = shown;
    if (shown && !changed) return;
    const stored = shown ? undefined : await this.localStore.getThumbnail(id);
    if (stored) item.previewImage = this.showPicture(id, stored);
    if (stored && !changed) return;
    if (item.created_ts && Date.parse(item.created_ts) < THUMBNAILS_AVAILABLE_SINCE) return;
    this.fetchThumbnail(id, item);
  }

  private async fetchThumbnail(id: string, item: TemplateItem): Promise<void> {
    const version = `${id} ${item.last_edited_ts}`;
    if (this.askedThumbnails.has(version)) return;
    this.askedThumbnails.add(version);
    try {
      const bytes = item.public
        ? await this.networkClient.getPublicThumbnail(id, thumbnailSize)
        : await this.networkClient.getThumbnail(id, thumbnailSize);
      // Fails for anything else, a login page say, which would stay on the device for good.
      (await createImageBitmap(new Blob([bytes]))).close();
      this.showPicture(id, bytes);
      await this.localStore.setThumbnail(id, bytes, thumbnailSize).catch(() => {});
      this.emitChange();
    } catch {
      // The next list asks again.
      this.askedThumbnails.delete(version);
    }
  }

  private showPicture(id: string, bytes: ArrayBuffer): string {
    const before = this.mappedPreviewImages.get(id);
    if (before) URL.revokeObjectURL(before);
    const address = URL.createObjectURL(new Blob([bytes]));
    this.mappedPreviewImages.set(id, address);
    return address;
  }

  private async contentOf({ id, item }: TemplateEntry): Promise<string> {
    if (!item.contentChanged) {
      const known = this.mappedContent.get(id) ?? (await this.localStore.getTemplateContent(id));
      if (known) {
        this.mappedContent.set(id, known);
        return known;
      }
    }
    return inFlight(this.contentPromise, id, () => this.fetchContent(id, item));
  }

  private async fetchContent(id: string, item: TemplateItem): Promise<string> {
    const content = item.public
      ? await this.networkClient.getPublicTemplateContent(id)
      : await this.networkClient.getTemplateContent(id);
    if (!holdsNote(content)) throw new Error('Template content not available');
    this.mappedContent.set(id, content);
    await this.localStore.setTemplateContent(id, content);
    // In one step: the template may be renamed or deleted at this moment, here or in another page.
    await this.localStore.updateItem(id, entry =>
      entry?.item.contentChanged ? { ...entry, item: { ...entry.item, contentChanged: false } } : undefined,
    );
    this.emitChange();
    return content;
  }
}
