import { createHash, randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { cp, mkdir, open, readdir, readFile, rename, rm } from 'node:fs/promises';
import path from 'node:path';

const guidForm = /^[\w-]{1,64}$/;
const hashForm = /^[0-9a-f]{32}$/;

/** A write that was made from an older version than the stored one. */
export class Conflict extends Error {}

/**
 * Notes as plain JSON files in one folder, with their pictures and attachments beside them, named by
 * their hash. A file is written whole or not at all: the last saved version stays until the new one
 * is on the disk.
 */
export class NotesFolder {
  /** The last of the changes that wait: each reads what the one before wrote. */
  changes = Promise.resolve();

  constructor(folder) {
    this.folder = path.resolve(folder);
    this.resources = path.join(this.folder, 'resources');
  }

  /** A new folder starts with the sample notes. */
  async prepare(samples) {
    if (!existsSync(this.folder)) await cp(samples, this.folder, { recursive: true });
    await mkdir(this.resources, { recursive: true });
  }

  async list() {
    const files = (await readdir(this.folder)).filter(name => name.endsWith('.json'));
    const notes = await Promise.all(files.map(name => this.read(name.slice(0, -'.json'.length))));
    return notes.filter(Boolean).sort((a, b) => b.updated - a.updated);
  }

  async read(guid) {
    if (!guidForm.test(guid)) return null;
    try {
      return JSON.parse(await readFile(this.fileOf(guid), 'utf8'));
    } catch {
      return null;
    }
  }

  async create({ title = '', vqml = '<vq-note></vq-note>', contentClass = '', resources = {} }) {
    return this.write({ guid: randomUUID(), title, vqml, contentClass, resources });
  }

  /**
   * Changes the given fields of a note; null when there is no such note. `from` says which version the change
   * was made from, and counts the writes of its window, which may overtake each other as the window closes.
   */
  update(guid, { from, ...change }) {
    return this.inTurn(async () => {
      const note = await this.read(guid);
      if (!note) return null;
      const { writer, count, updated, shared } = from ?? {};
      const writes = note.writes ?? [];
      if (writes.some(known => known.writer === writer && known.count >= count)) return note;
      // Those who edit together all write the same text.
      const isCurrent =
        !from || updated === note.updated || writes[0]?.writer === writer || (shared && note.shared);
      if (!isCurrent) throw new Conflict();
      const latest = [{ writer, count }, ...writes.filter(known => known.writer !== writer)];
      return this.write({ ...note, ...change, guid, writes: latest.slice(0, 5) });
    });
  }

  remove(guid) {
    return this.inTurn(() => guidForm.test(guid) && rm(this.fileOf(guid), { force: true }));
  }

  inTurn(change) {
    const done = this.changes.then(change);
    this.changes = done.catch(() => {});
    return done;
  }

  async addResource(bytes) {
    const hash = createHash('md5').update(bytes).digest('hex');
    await this.writeFile(path.join(this.resources, hash), bytes);
    return hash;
  }

  resourceFile(hash) {
    return hashForm.test(hash) ? path.join(this.resources, hash) : null;
  }

  fileOf(guid) {
    return path.join(this.folder, `${guid}.json`);
  }

  async write(note) {
    const saved = { ...note, updated: Math.max(Date.now(), (note.updated ?? 0) + 1) };
    await this.writeFile(this.fileOf(note.guid), JSON.stringify(saved, null, 2));
    return saved;
  }

  async writeFile(file, content) {
    const draft = `${file}.${randomUUID()}.draft`;
    const handle = await open(draft, 'w');
    try {
      await handle.writeFile(content);
      await handle.sync();
    } finally {
      await handle.close();
    }
    await rename(draft, file);
  }
}
