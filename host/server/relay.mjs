import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import * as decoding from 'lib0/decoding';
import * as encoding from 'lib0/encoding';
import { WebSocketServer } from 'ws';
import * as Y from 'yjs';
import { Presence } from './relayPresence.mjs';
import { Sessions } from './relaySessions.mjs';

const protocols = { note: 0, awareness: 1, convert: 4, online: 5, comments: 7, session: 8 };
const steps = { state: 0, missing: 1, update: 2 };
const converted = 100;
const saveDelay = 300;
const retryDelay = 2000;

/** Field 7 of a thread or comment: others see it only once it has been checked. */
const auditField = '7';
const passed = new Uint8Array([1]);

/** Applied as it is, an update with an empty part is taken without an error and can't be read from the file. */
function checked(update) {
  const { structs, ds } = Y.decodeUpdate(update);
  const parts = [...structs, ...[...ds.clients.values()].flat()];
  if (parts.some(part => !((part.length ?? part.len) > 0))) throw new Error('An update with an empty part');
  return update;
}

/** What the file is to hold, if it can be read back. */
function stateOf(doc) {
  const state = Y.encodeStateAsUpdate(doc);
  const copy = new Y.Doc({ gc: false });
  Y.applyUpdate(copy, state);
  copy.destroy();
  return state;
}

/** What the collaboration service keeps of one note. */
class Room {
  /** The sockets of those who have the note open, each with its client id. */
  members = new Map();
  /** Sockets that wait for the note to be read. */
  arriving = 0;
  presence = new Presence();
  note = new Y.Doc({ gc: false });
  comments = new Y.Doc({ gc: false });
  isChanged = false;
  isWriting = false;

  /** `onIdle` runs when nobody is left and all is on the disk. */
  constructor(guid, notes, onIdle) {
    this.guid = guid;
    this.notes = notes;
    this.onIdle = onIdle;
    this.ready = this.load();
  }

  async load() {
    const file = this.notes.sharedFile(this.guid);
    if (existsSync(file)) {
      const reader = decoding.createDecoder(new Uint8Array(await readFile(file)));
      Y.applyUpdate(this.note, decoding.readVarUint8Array(reader));
      Y.applyUpdate(this.comments, decoding.readVarUint8Array(reader));
    }
    this.sessions = new Sessions(this.note, (member, answer) =>
      member.send(wrapped(protocols.session, Buffer.from(JSON.stringify(answer)))),
    );
    const tell = (protocol, write) => (update, sender) => {
      const message = messageOf(protocol, steps.update, frame => write(frame, update));
      this.send(message, sender);
      this.isChanged = true;
      this.saveIn(saveDelay);
    };
    this.note.on('update', tell(protocols.note, encoding.writeVarUint8Array));
    this.comments.on('update', tell(protocols.comments, encoding.writeUint8Array));
  }

  /** A write that is due isn't put off by further typing. */
  saveIn(delay) {
    if (this.isClosed) return;
    this.saving ??= setTimeout(() => this.save(), delay).unref();
  }

  /** One write at a time. What couldn't be written stays here and is tried again. */
  async save() {
    clearTimeout(this.saving);
    this.saving = undefined;
    if (this.isWriting || this.isClosed) return;
    let delay = saveDelay;
    if (this.isChanged) {
      this.isChanged = false;
      this.isWriting = true;
      const { changes } = this.sessions;
      const file = encoding.createEncoder();
      try {
        encoding.writeVarUint8Array(file, stateOf(this.note));
        encoding.writeVarUint8Array(file, stateOf(this.comments));
      } catch (error) {
        console.error(`A shared note goes back to its last readable state: ${error.message}`);
        return this.close();
      }
      try {
        await this.notes.writeShared(this.guid, encoding.toUint8Array(file));
        this.sessions.wrote(changes);
      } catch (error) {
        console.error(`A shared note was not saved, and will be tried again: ${error.message}`);
        this.isChanged = true;
        delay = retryDelay;
      }
      this.isWriting = false;
    }
    if (this.isChanged) this.saveIn(delay);
    else if (!this.members.size && !this.arriving) this.onIdle();
  }

  /** Whoever comes back finds what is on the disk, and brings along what isn't. */
  close() {
    clearTimeout(this.saving);
    this.isClosed = true;
    this.onIdle();
    for (const member of this.members.keys()) member.close(1012);
  }

  join(member, clientID) {
    this.members.set(member, clientID);
    const states = this.presence.statesFor(clientID);
    if (states) member.send(wrapped(protocols.awareness, states));
    member.on('message', message => {
      try {
        this.receive(new Uint8Array(message), member);
      } catch {
        member.close(1007);
      }
    });
    member.on('error', () => member.terminate());
    member.on('close', () => this.leave(member));
  }

  leave(member) {
    const clientID = this.members.get(member);
    this.members.delete(member);
    this.sessions.leave(member);
    const offline = this.presence.dropDevice(member);
    if (offline) this.send(wrapped(protocols.online, offline));
    const isBack = [...this.members.values()].includes(clientID);
    const removal = !isBack && this.presence.dropState(clientID);
    if (removal) this.send(wrapped(protocols.awareness, removal));
    if (!this.members.size) this.save();
  }

  send(message, except) {
    for (const member of this.members.keys()) if (member !== except) member.send(message);
  }

  receive(message, member) {
    const reader = decoding.createDecoder(message);
    const protocol = decoding.readVarUint(reader);
    if (protocol === protocols.session)
      this.sessions.hear(
        JSON.parse(decoding.readVarString(reader)),
        () => checked(decoding.readVarUint8Array(reader)),
        member,
      );
    else if (!this.sessions.admits(member)) member.close(1008);
    else if (protocol === protocols.note) this.syncNote(reader, member);
    else if (protocol === protocols.comments) this.syncComments(reader, member);
    else if (protocol === protocols.online) {
      this.presence.hearDevice(decoding.readVarUint8Array(reader), member);
      this.send(message, member);
    } else if (protocol === protocols.awareness) {
      this.presence.hearStates(decoding.readVarUint8Array(reader));
      // The sender hears it too: so each knows that the connection stands.
      this.send(message);
    } else if (protocol === protocols.convert) {
      decoding.readVarUint(reader);
      Y.applyUpdate(this.note, checked(decoding.readVarUint8Array(reader)), member);
      member.send(messageOf(protocol, 0, frame => encoding.writeVarUint(frame, converted)));
    }
  }

  syncNote(reader, member) {
    const step = decoding.readVarUint(reader);
    const payload = decoding.readVarUint8Array(reader);
    if (step !== steps.state) {
      Y.applyUpdate(this.note, checked(payload), member);
      this.sessions.acceptComments();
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
      Y.applyUpdate(this.comments, checked(payload), member);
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
    const mapsIn = map => [...map.values()].filter(value => value instanceof Y.Map);
    const threads = mapsIn(this.comments.getMap('threads'));
    const comments = mapsIn(this.comments.getMap('comments')).flatMap(mapsIn);
    const waiting = [...threads, ...comments].filter(record => !record.has(auditField));
    if (!waiting.length) return;
    this.comments.transact(() => {
      for (const record of waiting) record.set(auditField, passed);
    });
  }
}

function wrapped(protocol, bytes) {
  const frame = encoding.createEncoder();
  encoding.writeVarUint(frame, protocol);
  encoding.writeVarUint8Array(frame, bytes);
  return encoding.toUint8Array(frame);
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
 * have the note open hear each other. `isKnown` says whether a request may come in. Answers the rooms that are
 * open, by their note's guid.
 */
export function serveRooms(server, notes, isKnown) {
  const rooms = new Map();
  const sockets = new WebSocketServer({ noServer: true, clientTracking: false });
  notes.on('removed', guid => rooms.get(guid)?.close());
  server.on('upgrade', async (request, socket, head) => {
    socket.on('error', () => socket.destroy());
    const refuse = status => socket.end(`HTTP/1.1 ${status}\r\n\r\n`);
    const [, guid, query] = /^\/rooms\/([^/?]+)[^?]*(.*)/.exec(request.url) ?? [];
    if (!guid || !isKnown(request) || !(await notes.read(guid))) return refuse('403 Forbidden');
    const forget = () => rooms.get(guid) === room && rooms.delete(guid);
    const room = rooms.get(guid) ?? new Room(guid, notes, forget);
    rooms.set(guid, room);
    room.arriving++;
    try {
      await room.ready;
    } catch (error) {
      // An empty room would be written over what couldn't be read.
      console.error(`A shared note could not be read: ${error.message}`);
      forget();
      return refuse('500 Internal Server Error');
    }
    if (room.isClosed) return refuse('503 Service Unavailable');
    const clientID = Number(new URLSearchParams(query).get('clientID'));
    sockets.handleUpgrade(request, socket, head, member => room.join(member, clientID));
    room.arriving--;
    if (!room.members.size) room.save();
  });
  return rooms;
}
