import { LocalDatabase } from '../LocalDatabase';
import type { VqexResource } from '../vqex/parseVqex';
import type { Banner, Collection, SeriesRecord, TemplateRecord } from './catalogueTypes';

const stores = {
  templateRecords: 'templateId',
  seriesRecords: 'seriesId',
  noteContents: 'noteId',
  attachments: 'hash',
  banners: 'key',
};

export interface NoteContentRecord {
  /** The note's id and version. */
  noteId: string;
  noteVersion: number;
  content: string;
  /** Its resources are in the content. */
  formatted: boolean;
}

type Templates = Collection<TemplateRecord>;

/** The catalogue as the device keeps it, for all of its users. */
export class GalleryLocalStore extends LocalDatabase {
  constructor(name: string) {
    super(name, { version: 1, stores }, 0);
  }

  getTemplateCollection = () => this.readCollection<Templates>('templateRecords');
  getSeriesCollection = () => this.readCollection<Collection<SeriesRecord>>('seriesRecords');
  /** Takes a new one, or what makes it of the stored one: in one step, so that nobody's change is lost. */
  setTemplateCollection = (next: Templates | ((stored: Templates) => Templates)) =>
    this.changeCollection<Templates>('templateRecords', stored =>
      typeof next === 'function' ? next(stored) : next,
    );
  setSeriesCollection = (collection: Collection<SeriesRecord>) =>
    this.changeCollection('seriesRecords', () => collection);

  async getTemplateItem(id: number): Promise<TemplateRecord | undefined> {
    return id ? this.read('templateRecords', id) : undefined;
  }

  getTemplateContent = (noteId: string) => this.read<NoteContentRecord>('noteContents', noteId);
  setNoteContent = (record: NoteContentRecord) => this.write('noteContents', record.noteId, record);
  getAttachment = (hash: string) => this.read<VqexResource>('attachments', hash);
  setAttachment = (record: VqexResource) => this.write('attachments', record.hash, record);
  getBanners = async () => (await this.read<{ list: Banner[] }>('banners', 'banners'))?.list ?? [];
  setBanners = (list: Banner[] = []) => this.write('banners', 'banners', { list });
}
