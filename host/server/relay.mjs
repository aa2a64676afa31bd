import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import * as decoding from 'lib0/decoding';
import * as encoding from 'lib0/encoding';
import * as Y from 'yjs';
import { acceptWebSocket } from './webSocket.mjs';

const protocols = { note: 0, awareness: 1, convert: 4, online: 5, comments: 7 };
const steps = { state: 0, missing: 1, update: 2 };
const converted = 100;
const saveDelay = 300;

/** Field 7 of a thread or comment: others see it only once it has been checked. */
const auditField = '7';
const passed = new Uint8Array([1]);

/** What the collaboration service keeps of one note. */
class Room {
  members = new Set();
  note = new Y.Doc({ gc: false });
  comments = new Y.Doc({ gc: false });

  constructor(guid, notes) {
    this.file = path.join(notes.folder, `${guid}.shared`);
    this.notes = notes;
    this.ready = this.load();
  }

  async load() {
    if (existsSync(this.file)) {
      const reader = decoding.createDecoder(new Uint8Array(await readFile(this.file)));
      Y.applyUpdate(this.note, decoding.readVarUint8Array(reader));
      Y.applyUpdate(this.comments, decoding.readVarUint8Array(reader));
    }
    const tell = (protocol, write) => (update, sender) => {
      const message = messageOf(protocol, steps.update, frame => write(frame, update));
      this.send(message, sender);
      clearTimeout(this.saving);
      this.saving = setTimeout(() => this.save(), saveDelay);
    };
    this.note.on('update', tell(protocols.note, encoding.writeVarUint8Array));
    this.comments.on('update', tell(protocols.comments, encoding.writeUint8Array));
  }

  save() {
    const file = encoding.createEncoder();
    encoding.writeVarUint8Array(file, Y.encodeStateAsUpdate(this.note));
    encoding.writeVarUint8Array(file, Y.encodeStateAsUpdate(this.comments));
    return this.notes.writeFile(this.file, encoding.toUint8Array(file));
  }

  send(message, except) {
    for (const member of this.members) if (member !== except) member.send(message);
  }

  receive(message, member) {
    const reader = decoding.createDecoder(message);
    const protocol = decoding.readVarUint(reader);
    if (protocol === protocols.note) this.syncNote(reader, member);
    else if (protocol === protocols.comments) this.syncComments(reader, member);
    else if (protocol === protocols.online) this.send(message, member);
    // The sender hears it too: so each knows that the connection stands.
    else if (protocol === protocols.awareness) this.send(message);
    else if (protocol === protocols.convert) {
      decoding.readVarUint(reader);
      Y.applyUpdate(this.note, decoding.readVarUint8Array(reader), member);
      member.send(messageOf(protocol, 0, frame => encoding.writeVarUint(frame, converted)));
    }
  }

  syncNote(reader, member) {
    const step = decoding.readVarUint(reader);
    const payload = decoding.readVarUint8Array(reader);
    if (step !== steps.state) {
      Y.applyUpdate(this.note, payload, member);
      return;
    }
    const answer = (kind, bytes) =>
      member.send(messageOf(protocols.note, kind, frame => encoding.writeVarUint8Array(frame, bytes)));
    answer(steps.missing, Y.encodeStateAsUpdate(this.note, payload));
    answer(steps.state, Y.encodeStateVector(this.note));
  }

  syncComments(reader, member) {
    const step = decoding.readVarUint(reader);
    const payload = decoding.readTailAsUint8Array(reader);
    if (step !== steps.state) {
      Y.applyUpdate(this.comments, payload, member);
      this.audit();
      return;
    }
    const answer = (kind, bytes) =>
      member.send(messageOf(protocols.comments, kind, frame => encoding.writeUint8Array(frame, bytes)));
    const had = Y.encodeStateVector(Y.decodeSnapshot(payload).sv);
    answer(steps.missing, Y.encodeStateAsUpdate(this.comments, had));
    answer(steps.state, Y.encodeSnapshot(Y.snapshot(this.comments)));
  }

  /** This service passes every comment. */
  audit() {
    const threads = [...this.comments.getMap('threads').values()];
    const comments = [...this.comments.getMap('comments').values()].flatMap(thread => [...thread.values()]);
    const waiting = [...threads, ...comments].filter(record => !record.has(auditField));
    if (!waiting.length) return;
    this.comments.transact(() => {
      for (const record of waiting) record.set(auditField, passed);
    });
  }
}

function messageOf(protocol, step, write) {
  const frame = encoding.createEncoder();
  encoding.writeVarUint(frame, protocol);
  encoding.writeVarUint(frame, step);
  write(frame);
  return encoding.toUint8Array(frame);
}

/**
 * Stands where the collaboration service stands: `/rooms/GUID/SHARD/TOKEN` is a web socket on which all who
 * have the note open hear each other. `isKnown` says whether a request may come in.
 */
export function serveRooms(server, notes, isKnown) {
  const rooms = new Map();
  server.on('upgrade', async (request, socket) => {
    const [, area, guid] = new URL(request.url, 'http://localhost').pathname.split('/');
    const note = area === 'rooms' && isKnown(request) ? await notes.read(guid) : null;
    if (!note) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    if (!rooms.has(guid)) rooms.set(guid, new Room(guid, notes));
    const room = rooms.get(guid);
    const early = [];
    let isReady = false;
    const member = acceptWebSocket(request, socket, {
      onMessage: message => (isReady ? room.receive(message, member) : early.push(message)),
      onClose: () => room.members.delete(member),
    });
    await room.ready;
    isReady = true;
    room.members.add(member);
    for (const message of early) room.receive(message, member);
  });
}
