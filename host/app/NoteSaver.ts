import { localStore } from '../../src/common/storage/localStore';
import type { Note } from '../programs/program';
import { notesClient, Refusal, type Write } from './notesClient';

/** What hadn't reached the disk when a tab closed waits in the browser for the next one. */
const draftPrefix = 'unsaved ';
export const retryDelay = 2000;

interface Draft {
  note: Note;
  /** None if the text can only go into a copy. */
  write?: Write;
}

export interface SaveEvents {
  /** `former` is its guid before: another one if it went into a copy. */
  saved(note: Note, former: string): void;
  /** The open note, which still has its old title, got another: as a copy, or in another window. */
  titled?(title: string): void;
  /** A copy was made, and why. */
  copied(message: string): void;
  /** It is tried again until it works. */
  notSaved(message: string): void;
  /** Saving works again. */
  recovered(): void;
}

export const reasonOf = (error: unknown) =>
  error instanceof Refusal ? error.message : 'the server can’t be reached';
const nameOf = ({ title }: Note) => title || 'Untitled';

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

  /** Saves what closed tabs have left. Answers whether that is all of it: what isn't saved stays in the browser. */
  static async recover(events: SaveEvents): Promise<boolean> {
    let isWhole = true;
    for (const key of localStore.keys().filter(name => name.startsWith(draftPrefix))) {
      const draft = localStore.getJson(key) as Draft | undefined;
      try {
        if (draft) await writeOrCopy(draft, events);
        localStore.removeItem(key);
      } catch (error) {
        isWhole = false;
        const name = nameOf((draft as Draft).note);
        events.notSaved(
          `What you last wrote in “${name}” isn’t saved yet: ${reasonOf(error)}. Trying again…`,
        );
      }
    }
    if (isWhole) events.recovered();
    return isWhole;
  }

  /**
   * A shared note is opened from its room, not from its file. What is written while the page can't reach the
   * room is therefore not saved until it can again.
   */
  setConnected(isConnected: boolean): void {
    this.isCutOff = !isConnected;
    if (isConnected) void this.save();
  }

  /** Whether no other window has changed the note since this one read it. A shared one takes over its title here. */
  async isLatest(): Promise<boolean> {
    const { updated, writes, title } = await notesClient.read(this.note.guid);
    if (this.note.shared) this.takeTitle(title);
    return updated === this.note.updated || writes?.[0]?.writer === this.writer;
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

  /** A title that was given here and isn't saved yet is the latest. */
  private takeTitle(title: string): void {
    if (title === this.note.title || this.unsaved.title !== undefined) return;
    this.events.titled?.(title);
    this.note = { ...this.note, title };
  }

  private nextWrite(): Write {
    const { updated, shared } = this.note;
    return { ...this.unsaved, from: { updated, shared, writer: this.writer, count: ++this.count } };
  }

  private async writeAll(): Promise<boolean> {
    clearTimeout(this.retry);
    try {
      while (this.hasUnsaved) {
        if (this.isCutOff) throw new Refusal(0, 'the others can’t be reached');
        const sent = this.unsaved;
        const saved = await writeOrCopy({ note: this.note, write: this.nextWrite() }, this.events);
        const isLater = ([field, value]: [string, unknown]) => value !== sent[field as keyof Note];
        this.unsaved = Object.fromEntries(Object.entries(this.unsaved).filter(isLater));
        this.takeTitle(saved.title);
        this.note = { ...saved, ...this.unsaved };
        this.events.recovered();
      }
      localStore.removeItem(draftPrefix + this.writer);
      return true;
    } catch (error) {
      this.events.notSaved(
        `This note could not be saved: ${reasonOf(error)}. It stays open until it is. Trying again…`,
      );
      this.retry = window.setTimeout(() => this.save(), retryDelay);
      return false;
    }
  }
}

/** "Bees (copy)", and then "Bees (copy 2)", whichever of them is copied. */
function titleOfCopy(note: Note, notes: Note[]): string {
  const name = nameOf(note).replace(/ \(copy(?: \d+)?\)$/, '');
  const taken = new Set(notes.map(({ title }) => title));
  for (let number = 1; ; number++) {
    const title = `${name} (copy${number > 1 ? ` ${number}` : ''})`;
    if (!taken.has(title)) return title;
  }
}

/** If the note was changed or deleted elsewhere in the meantime, both versions stay. */
async function writeOrCopy({ note, write }: Draft, events: SaveEvents): Promise<Note> {
  const copy = async (reason: string) => {
    const title = titleOfCopy(note, await notesClient.list());
    const made = await notesClient.create({ ...note, title });
    events.copied(`${reason} What you wrote is in “${title}”.`);
    return made;
  };
  const saved = write
    ? await notesClient.write(note.guid, write).catch(error => {
        const status = error instanceof Refusal && error.status;
        if (status === 404) return copy(`“${nameOf(note)}” was deleted in another window.`);
        if (status === 409) return copy(`“${nameOf(note)}” was changed in another window.`);
        throw error;
      })
    : await copy(`“${nameOf(note)}” is shared, and was closed without a connection.`);
  events.saved(saved, note.guid);
  return saved;
}
