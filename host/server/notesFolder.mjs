import { createHash, randomUUID } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { existsSync } from 'node:fs';
import { cp, mkdir, open, readdir, readFile, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';

const guidForm = /^[\w-]{1,64}$/;
const hashForm = /^[0-9a-f]{32}$/;
const draftForm = /\.[0-9a-f-]{36}\.draft$/;

/** A write that was made from an older version than the stored one. */
export class Conflict extends Error {}

const isRecord = value => typeof value === 'object' && value !== null && !Array.isArray(value);

const isNote = record =>
  isRecord(record) &&
  ['title', 'vqml', 'contentClass'].every(field => typeof record[field] === 'string') &&
  isRecord(record.resources) &&
  Object.values(record.resources).every(isRecord);

/** Tells whether a file is as this app wrote it: another program leaves the seal, and changes the rest. */
const sealOf = ({ seal: _seal, ...note }) => createHash('md5').update(JSON.stringify(note)).digest('hex');

/**
 * Notes as plain JSON files in one folder, with their pictures and attachments beside them, named by
 * their hash. A file is written whole or not at all: the last saved version stays until the new one
 * is on the disk. Tells of a deleted note by the event `removed`, with its guid.
 */
export class NotesFolder extends EventEmitter {
  /** The last of the changes that wait: each reads what the one before wrote. */
  changes = Promise.resolve();

  constructor(folder) {
    super();
    this.folder = path.resolve(folder);
    this.resources = path.join(this.folder, 'resources');
  }

  /** A new folder starts with the sample notes. Half-written files of a server that was killed go. */
  async prepare(samples) {
    const isNew = !existsSync(this.folder);
    if (isNew) await cp(samples, this.folder, { recursive: true });
    await mkdir(this.resources, { recursive: true });
    for (const folder of [this.folder, this.resources])
      for (const name of await readdir(folder))
        if (draftForm.test(name)) await rm(path.join(folder, name), { force: true });
    // With a seal they keep their dates, and so their order.
    if (isNew)
      for (const name of (await readdir(this.folder)).filter(each => each.endsWith('.json')))
        await this.seal(JSON.parse(await readFile(path.join(this.folder, name), 'utf8')));
  }

  /** Other JSON files may lie in the folder too. */
  async list() {
    const files = (await readdir(this.folder)).filter(name => name.endsWith('.json'));
    const notes = await Promise.all(files.map(name => this.read(name.slice(0, -'.json'.length))));
    return notes.filter(Boolean).sort((a, b) => b.updated - a.updated);
  }

  /** What another program has written is a version of its own, whatever the file says. */
  async read(guid) {
    if (!guidForm.test(guid)) return null;
    try {
      const file = this.fileOf(guid);
      const record = JSON.parse(await readFile(file, 'utf8'));
      const note = { title: '', contentClass: '', resources: {}, ...record, guid };
      if (!isNote(note)) return null;
      if (record.guid === guid && record.seal === sealOf(record)) return note;
      return { ...note, updated: Math.floor((await stat(file)).mtimeMs), writes: [] };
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
      const changed = { ...note, ...change, guid, writes: latest.slice(0, 5) };
      // What a closing window sends once more is no new version: the next one writes on from what it has read.
      const isNew = Object.keys(change).some(
        field => JSON.stringify(changed[field]) !== JSON.stringify(note[field]),
      );
      return isNew ? this.write(changed) : this.seal(changed);
    });
  }

  /** With all that was shared of it. */
  remove(guid) {
    return this.inTurn(async () => {
      if (!guidForm.test(guid)) return;
      await rm(this.fileOf(guid), { force: true });
      await rm(this.sharedFile(guid), { force: true });
      this.emit('removed', guid);
    });
  }

  /** What the collaboration service keeps of a note. */
  sharedFile(guid) {
    return path.join(this.folder, `${guid}.shared`);
  }

  /** A note that is gone isn't written anew. */
  writeShared(guid, bytes) {
    return this.inTurn(() => existsSync(this.fileOf(guid)) && this.writeFile(this.sharedFile(guid), bytes));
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
    if (!isNote(note)) throw new SyntaxError('This is no note');
    return this.seal({ ...note, updated: Math.max(Date.now(), (note.updated ?? 0) + 1) });
  }

  async seal(note) {
    const { seal: _seal, ...content } = note;
    // As the file will tell it: without fields that have no value.
    const saved = JSON.parse(JSON.stringify(content));
    saved.seal = sealOf(saved);
    await this.writeFile(this.fileOf(saved.guid), JSON.stringify(saved, null, 2));
    return saved;
  }

  async writeFile(file, content) {
    const draft = `${file}.${randomUUID()}.draft`;
    try {
      const handle = await open(draft, 'w');
      try {
        await handle.writeFile(content);
        await handle.sync();
      } finally {
        await handle.close();
      }
      await rename(draft, file);
    } catch (error) {
      // On a full disk it would take the room that the next try needs.
      await rm(draft, { force: true }).catch(() => {});
      throw error;
    }
  }
}
