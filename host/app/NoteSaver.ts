import type { Note } from '../programs/program';
import { notesClient, Refusal, type Write } from './notesClient';

/** What hadn't reached the disk when a tab closed waits in the browser for the next one. */
const draftPrefix = 'unsaved ';
const retryDelay = 2000;

interface Draft {
  note: Note;
  write: Write;
}

export interface SaveEvents {
  /** `former` is its guid before: another one if it went into a copy. */
  saved(note: Note, former: string): void;
  /** Nothing once all is well again. */
  trouble(message?: string): void;
}

/** Writes one open note: only what has changed, one write at a time, again and again until it is on the disk. */
export class NoteSaver {
  private readonly writer = crypto.randomUUID();
  private count = 0;
  /** What the server hasn't confirmed. */
  private unsaved: Partial<Note> = {};
  private writing?: Promise<boolean>;
  private retry?: number;

  constructor(
    /** With all changes, saved or not. */
    public note: Note,
    private readonly events: SaveEvents,
  ) {}

  /** Saves what closed tabs have left. */
  static async recover(events: SaveEvents): Promise<void> {
    for (const key of Object.keys(localStorage).filter(name => name.startsWith(draftPrefix))) {
      const { note, write }: Draft = JSON.parse(localStorage.getItem(key) ?? '');
      await writeOrCopy(note, write, events);
      localStorage.removeItem(key);
    }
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
    const draft: Draft = { note: this.note, write: this.nextWrite() };
    notesClient.write(this.note.guid, draft.write, { keepalive: true }).catch(() => {});
    try {
      localStorage.setItem(draftPrefix + this.writer, JSON.stringify(draft));
      return true;
    } catch {
      return false;
    }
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
        const [sent, former] = [this.unsaved, this.note.guid];
        const saved = await writeOrCopy(this.note, this.nextWrite(), this.events);
        const isLater = ([field, value]: [string, unknown]) => value !== sent[field as keyof Note];
        this.unsaved = Object.fromEntries(Object.entries(this.unsaved).filter(isLater));
        this.note = { ...saved, ...this.unsaved };
        if (saved.guid === former) this.events.trouble();
      }
      localStorage.removeItem(draftPrefix + this.writer);
      return true;
    } catch {
      this.events.trouble('This note could not be saved. Trying again…');
      this.retry = window.setTimeout(() => this.save(), retryDelay);
      return false;
    }
  }
}

/** If the note was changed or deleted elsewhere in the meantime, both versions stay. */
async function writeOrCopy(note: Note, write: Write, events: SaveEvents): Promise<Note> {
  const saved = await notesClient.write(note.guid, write).catch(async error => {
    if (!(error instanceof Refusal) || ![404, 409].includes(error.status)) throw error;
    const copy = await notesClient.create({ ...note, title: `${note.title || 'Untitled'} (copy)` });
    events.trouble(`The note was changed in another window. What you wrote here is in “${copy.title}”.`);
    return copy;
  });
  events.saved(saved, note.guid);
  return saved;
}
