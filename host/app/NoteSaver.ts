import { localStore } from '../../src/common/storage/localStore';
import type { Note } from '../programs/program';
import { notesClient, Refusal, type Write } from './notesClient';

/** What hadn't reached the disk when a tab closed waits in the browser for the next one. */
const draftPrefix = 'unsaved ';
const retryDelay = 2000;
export const notSaved = 'This note could not be saved. Trying again…';

interface Draft {
  note: Note;
  /** None if the text can only go into a copy. */
  write?: Write;
}

export interface SaveEvents {
  /** `former` is its guid before: another one if it went into a copy. */
  saved(note: Note, former: string): void;
  trouble(message: string): void;
  /** Saving works again. */
  recovered(): void;
}

/** Writes one open note: only what has changed, one write at a time, again and again until it is on the disk. */
export class NoteSaver {
  private readonly writer = crypto.randomUUID();
  private count = 0;
  /** What the server hasn't confirmed. */
  private unsaved: Partial<Note> = {};
  private writing?: Promise<boolean>;
  private retry?: number;
  private isCutOff = false;

  constructor(
    /** With all changes, saved or not. */
    public note: Note,
    private readonly events: SaveEvents,
  ) {}

  /** Saves what closed tabs have left. */
  static async recover(events: SaveEvents): Promise<void> {
    for (const key of localStore.keys().filter(name => name.startsWith(draftPrefix))) {
      const draft = localStore.getJson(key) as Draft | undefined;
      if (draft) await writeOrCopy(draft, events);
      localStore.removeItem(key);
    }
  }

  /**
   * A shared note is opened from its room, not from its file. What is written while the page can't reach the
   * room is therefore not saved until it can again.
   */
  setConnected(isConnected: boolean): void {
    this.isCutOff = !isConnected;
    if (isConnected) void this.save();
  }

  /** Whether no other window has changed the note since this one read it. */
  async isLatest(): Promise<boolean> {
    const { updated, writes } = await notesClient.read(this.note.guid);
    return updated === this.note.updated || writes?.[0].writer === this.writer;
  }

  /** Answers whether all is on the disk. */
  save(change: Partial<Note> = {}): Promise<boolean> {
    const news = Object.entries(change).filter(([field, value]) => value !== this.note[field as keyof Note]);
    this.note = { ...this.note, ...change };
    this.unsaved = { ...this.unsaved, ...Object.fromEntries(news) };
    this.writing ??= this.writeAll().finally(() => {
      this.writing = undefined;
    });
    // A change made in the very turn in which a write ended has none of its own yet.
    return this.writing.then(isSaved => (isSaved && this.hasUnsaved ? this.save() : isSaved));
  }

  /** The tab closes and waits for no answer. Answers whether the text is safe. */
  flush(): boolean {
    if (!this.hasUnsaved) return true;
    const draft: Draft = { note: this.note, write: this.isCutOff ? undefined : this.nextWrite() };
    if (draft.write) notesClient.write(this.note.guid, draft.write, { keepalive: true }).catch(() => {});
    return localStore.setItem(draftPrefix + this.writer, JSON.stringify(draft));
  }

  private get hasUnsaved(): boolean {
    return Object.keys(this.unsaved).length > 0;
  }

  private nextWrite(): Write {
    const { updated, shared } = this.note;
    return { ...this.unsaved, from: { updated, shared, writer: this.writer, count: ++this.count } };
  }

  private async writeAll(): Promise<boolean> {
    clearTimeout(this.retry);
    try {
      while (this.hasUnsaved) {
        if (this.isCutOff) throw new Error('The room is out of reach');
        const sent = this.unsaved;
        const saved = await writeOrCopy({ note: this.note, write: this.nextWrite() }, this.events);
        const isLater = ([field, value]: [string, unknown]) => value !== sent[field as keyof Note];
        this.unsaved = Object.fromEntries(Object.entries(this.unsaved).filter(isLater));
        this.note = { ...saved, ...this.unsaved };
        this.events.recovered();
      }
      localStore.removeItem(draftPrefix + this.writer);
      return true;
    } catch {
      this.events.trouble(notSaved);
      this.retry = window.setTimeout(() => this.save(), retryDelay);
      return false;
    }
  }
}

/** If the note was changed or deleted elsewhere in the meantime, both versions stay. */
async function writeOrCopy({ note, write }: Draft, events: SaveEvents): Promise<Note> {
  const copy = async (reason: string) => {
    const made = await notesClient.create({ ...note, title: `${note.title || 'Untitled'} (copy)` });
    events.trouble(`${reason} What you wrote is in “${made.title}”.`);
    return made;
  };
  const saved = write
    ? await notesClient.write(note.guid, write).catch(error => {
        if (!(error instanceof Refusal) || ![404, 409].includes(error.status)) throw error;
        return copy('The note was changed in another window.');
      })
    : await copy('A shared note was closed without a connection.');
  events.saved(saved, note.guid);
  return saved;
}
