import * as Y from 'yjs';

const version = 'relay 1';

const hasContent = (doc, name) => Boolean(doc.share.get(name)?._start);

/**
 * What the older editor's pages ask of a room beside its document: to come in, to begin the note, and to hear
 * when their changes are on the disk. That editor keeps its comments and users in the note's own document.
 */
export class Sessions {
  greeted = new Map();
  /** Those who wait for a write, each with the number of changes that it must hold. */
  waiting = [];
  changes = 0;
  written = 0;
  savedAt = 0;

  constructor(note, answer) {
    this.note = note;
    this.answer = answer;
    note.on('update', () => this.changes++);
  }

  get holds() {
    if (hasContent(this.note, 'prosemirror')) return 'other form';
    return this.note.getMap('metadata').has('copy') ? 'note' : 'nothing';
  }

  /** A page of the other editor would begin a second note in the same room. */
  admits(member) {
    return this.holds !== 'note' || this.greeted.has(member);
  }

  /** `readDocument` reads the note that comes with a request to begin it. */
  hear(request, readDocument, member) {
    if (request.type === 'hello') {
      this.greeted.set(member, { id: String(request.userID), name: String(request.name) });
      this.welcome(member);
    } else if (!this.greeted.has(member)) member.close(1008);
    else if (request.type === 'create') {
      // Of two who open a note at once, one begins it.
      if (this.holds === 'nothing') Y.applyUpdate(this.note, readDocument());
      this.welcome(member);
    } else if (request.type === 'confirm') {
      this.waiting.push({ member, count: request.count, needs: this.changes });
      this.confirm();
    } else if (request.type === 'delete')
      for (const other of this.greeted.keys()) if (other !== member) this.answer(other, { type: 'deleted' });
  }

  leave(member) {
    this.greeted.delete(member);
    this.waiting = this.waiting.filter(each => each.member !== member);
  }

  welcome(member) {
    const { holds } = this;
    if (holds === 'note') this.listUser(this.greeted.get(member));
    const copy = this.note.getMap('metadata').get('copy');
    this.answer(member, { type: 'welcome', holds, copy, version, ...this.syncMetadata() });
  }

  /** This service has no accounts: it believes a page who its user is. */
  listUser({ id, name }) {
    const metadata = this.note.getMap('metadata');
    const mapIn = (map, key) => (map?.get(key) instanceof Y.Map ? map.get(key) : undefined);
    const known = mapIn(metadata, 'Users');
    if (!id || mapIn(known, id)?.get('Name') === name) return;
    this.note.transact(() => {
      const users = known ?? metadata.set('Users', new Y.Map());
      const username = name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '') || id;
      users.set(id, new Y.Map(Object.entries({ id, Name: name, username })));
    });
  }

  /** Others see a comment only once the service has taken it. */
  acceptComments() {
    const entries = [...this.note.getMap('comments').values()];
    const fresh = entries.filter(entry => entry instanceof Y.Map && entry.get('saved') === false);
    if (fresh.length) this.note.transact(() => fresh.map(entry => entry.set('saved', true)));
  }

  /** So many changes are on the disk now. */
  wrote(changes) {
    this.written = changes;
    this.savedAt = Date.now();
    this.confirm();
  }

  confirm() {
    const due = this.waiting.filter(({ needs }) => needs <= this.written);
    this.waiting = this.waiting.filter(each => !due.includes(each));
    for (const { member, count } of due)
      this.answer(member, { type: 'saved', count, ...this.syncMetadata() });
  }

  syncMetadata() {
    const clocks = [...Y.decodeStateVector(Y.encodeStateVector(this.note)).values()];
    return { revision: clocks.reduce((sum, clock) => sum + clock, 0), savedAt: this.savedAt };
  }
}
