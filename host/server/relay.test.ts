/*
 * Drives the rooms over real web sockets, with a server and a notes folder for each relay. Frames
 * are built by hand as the relay reads them: protocol, step, then payload. The tests send them,
 * leave, and wait until `rooms` is empty, which after an ordinary leave means that all is on the
 * disk. Whoever enters after that gets a room loaded from the file, so its text shows what was
 * really saved.
 */
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import fc from 'fast-check';
import * as decoding from 'lib0/decoding';
import * as encoding from 'lib0/encoding';
import { expect, onTestFinished, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import * as Y from 'yjs';
import { NotesFolder } from './notesFolder.mjs';
import { serveRooms } from './relay.mjs';

async function startRelay() {
  const notes = new NotesFolder(mkdtempSync(path.join(tmpdir(), 'relay-')));
  const { guid } = await notes.create({});
  const server = createServer();
  const rooms = serveRooms(server, notes, () => true);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => {
    errors.mockRestore();
    server.close();
  });
  // `once` rejects when the socket reports an error, so a refused upgrade makes `enter` fail. The
  // socket opens only after the room has loaded, so its note can be read right away.
  async function enter() {
    const socket = new WebSocket(
      `ws://127.0.0.1:${(server.address() as AddressInfo).port}/rooms/${guid}/s/t`,
    );
    await once(socket, 'open');
    return socket;
  }
  return { notes, guid, rooms, errors, enter };
}

/**
 * 0 is the relay's protocol for the note, and 2 its step for an update.
 */
const frameOf = (update: Uint8Array) =>
  encoding.encode(frame => {
    encoding.writeVarUint(frame, 0);
    encoding.writeVarUint(frame, 2);
    encoding.writeVarUint8Array(frame, update);
  });

function updateWith(text: string): Uint8Array {
  const doc = new Y.Doc();
  doc.getText().insert(0, text);
  return frameOf(Y.encodeStateAsUpdate(doc));
}

test('a room outlives a faulty frame and a failed write, and goes when it is empty and saved', async () => {
  const { notes, guid, rooms, errors, enter } = await startRelay();
  // The failed save keeps the room open, though nobody is in it, until the retry 2000 ms later.
  vi.spyOn(notes, 'writeFile').mockRejectedValueOnce(new Error('the disk is full'));
  const socket = await enter();
  socket.send(updateWith('kept'));
  // 200 has its top bit set and so promises another byte of the length. The frame ends there,
  // decoding throws, and the room closes this socket.
  socket.send(Uint8Array.of(0, 2, 200));
  await once(socket, 'close');
  await expect.poll(() => rooms.size).toBe(0);
  expect(errors).toHaveBeenCalledOnce();

  const again = await enter();
  expect(rooms.get(guid).note.getText().toString()).toBe('kept');
  again.close();
});

const pause = (time: number) => new Promise(resolve => setTimeout(resolve, time));

test('whoever comes, writes and leaves while the file is being written: each word is in it in the end', async () => {
  /** How long after the one before each visitor comes. */
  const rows = fc.sample(fc.array(fc.nat(60), { minLength: 2, maxLength: 6 }), {
    seed: Number(process.env.VITE_SEED ?? 1),
    numRuns: 20,
  });
  // The rows run side by side, each with a relay of its own. The seed makes them the same on every
  // run unless `VITE_SEED` changes it.
  const lost = rows.map(async pauses => {
    const { notes, guid, rooms, enter } = await startRelay();
    const { writeFile } = notes;
    // Held up by 40 ms, a write is often still under way when the next visitor comes or leaves.
    // `save` then returns at once, and the running write has to see to the rest when it ends.
    vi.spyOn(notes, 'writeFile').mockImplementation(async (file, content) => {
      await pause(40);
      return writeFile.call(notes, file, content);
    });
    for (const [visit, time] of pauses.entries()) {
      await pause(time);
      const socket = await enter();
      socket.send(updateWith(`[${visit}]`));
      socket.close();
    }
    await expect.poll(() => rooms.size).toBe(0);
    // This entry loads the file, and the text is read before the room can hear of the close.
    (await enter()).close();
    const text = rooms.get(guid).note.getText().toString();
    return pauses.every((_, visit) => text.includes(`[${visit}]`)) ? [] : [{ pauses, text }];
  });
  expect((await Promise.all(lost)).flat()).toEqual([]);
});

test('nobody enters a room whose file is unreadable', async () => {
  const { notes, guid, rooms, enter } = await startRelay();
  // The file starts with a length that breaks off, so `load` rejects and the room is forgotten.
  writeFileSync(path.join(notes.folder, `${guid}.shared`), Uint8Array.of(200));
  await expect(enter()).rejects.toThrow('500');
  expect(rooms.size).toBe(0);
});

test('an update that the file could not be read back with closes its sender, and changes nothing', async () => {
  const { guid, rooms, enter } = await startRelay();
  const socket = await enter();
  socket.send(updateWith('kept'));
  socket.send(frameOf(Buffer.from('01010000008000000101740068656c408000', 'hex')));
  await once(socket, 'close');
  await expect.poll(() => rooms.size).toBe(0);
  (await enter()).close();
  expect(rooms.get(guid).note.getText().toString()).toBe('kept');
});

test('a room whose state can no longer be read keeps its file, and lets everybody come in anew', async () => {
  const { notes, guid, rooms, errors, enter } = await startRelay();
  const socket = await enter();
  socket.send(updateWith('kept'));
  await expect.poll(() => existsSync(notes.sharedFile(guid))).toBe(true);
  // Applied straight to the document, this goes past `checked`. It still brings on a save, in
  // which `stateOf` can't read the state back, so the room closes without writing and the file
  // keeps the text saved above.
  Y.applyUpdate(rooms.get(guid).note, Buffer.from('01010000008000000101740068656c408000', 'hex'));
  await once(socket, 'close');
  expect(errors).toHaveBeenCalledOnce();
  (await enter()).close();
  expect(rooms.get(guid).note.getText().toString()).toBe('kept');
});

test('a deleted note takes what was shared of it along', async () => {
  const { notes, guid, rooms, enter } = await startRelay();
  const socket = await enter();
  socket.send(updateWith('secret'));
  await expect.poll(() => existsSync(notes.sharedFile(guid))).toBe(true);
  socket.send(updateWith('more'));
  // The second update has come in, but its save is due only 300 ms later: so the note is deleted
  // while a write is waiting, which `close` must cancel.
  await expect.poll(() => rooms.get(guid).isChanged).toBe(true);
  notes.remove(guid);
  await once(socket, 'close');
  expect([rooms.size, readdirSync(notes.folder)]).toEqual([0, []]);
});

test.each(['a text', new Y.Map([['7', 'a text']])])(
  'whoever lists its users wrongly locks nobody out',
  async users => {
    const { guid, rooms, enter } = await startRelay();
    const socket = await enter();
    const { note } = rooms.get(guid);
    note.getMap('metadata').set('copy', 'c');
    note.getMap('metadata').set('Users', users);
    socket.send(
      encoding.encode(frame => {
        encoding.writeVarUint(frame, 8);
        encoding.writeVarString(frame, JSON.stringify({ type: 'hello', userID: '7', name: 'Ann' }));
        encoding.writeVarUint8Array(frame, new Uint8Array());
      }),
    );
    // Until the hello is taken in, a text stands where a map is expected. It has no `get`, so the
    // optional calls give undefined and the poll goes on.
    await expect.poll(() => note.getMap('metadata').get('Users').get?.('7')?.get?.('Name')).toBe('Ann');
    socket.close();
  },
);

/**
 * Bytes get their length in front, except as `rest`: the relay reads the payload of a comments
 * frame up to its end.
 */
const messageOf = (protocol: number, ...parts: (number | string | Uint8Array | { rest: Uint8Array })[]) =>
  encoding.encode(frame => {
    encoding.writeVarUint(frame, protocol);
    for (const part of parts)
      if (typeof part === 'number') encoding.writeVarUint(frame, part);
      else if (typeof part === 'string') encoding.writeVarString(frame, part);
      else if (part instanceof Uint8Array) encoding.writeVarUint8Array(frame, part);
      else encoding.writeUint8Array(frame, part.rest);
  });

/** Takes in what the room sends of its note (0) or its comments (7), and asks for what it has. */
function follow(socket: WebSocket, protocol: 0 | 7): Y.Doc {
  const doc = new Y.Doc({ gc: false });
  socket.on('message', message => {
    const reader = decoding.createDecoder(new Uint8Array(message as Buffer));
    // Each read moves the reader on, so the protocol must be read before the step. Step 0 is the
    // room asking for our state, and its payload is no update.
    if (decoding.readVarUint(reader) !== protocol || decoding.readVarUint(reader) === 0) return;
    const update = protocol ? decoding.readTailAsUint8Array(reader) : decoding.readVarUint8Array(reader);
    Y.applyUpdate(doc, update);
  });
  // The relay expects a snapshot for comments and a state vector for the note. Sent from an empty
  // document, either brings all that the room has.
  socket.send(
    protocol
      ? messageOf(protocol, 0, { rest: Y.encodeSnapshot(Y.snapshot(doc)) })
      : messageOf(protocol, 0, Y.encodeStateVector(doc)),
  );
  return doc;
}

const hello = messageOf(8, JSON.stringify({ type: 'hello', userID: '7', name: 'Ann' }), new Uint8Array());
/**
 * Each way names the protocol on which the others follow, and the frames that carry the update.
 * The room applies steps 1 and 2 alike. A shared note goes out on protocol 4 but changes the note,
 * so it is followed on 0.
 */
const ways: [string, 0 | 7, (update: Uint8Array) => Uint8Array[]][] = [
  ['a change of the note', 0, update => [messageOf(0, 2, update)]],
  ['what a page had and the room lacked', 0, update => [messageOf(0, 1, update)]],
  ['a comment', 7, update => [messageOf(7, 2, { rest: update })]],
  ['comments that the room lacked', 7, update => [messageOf(7, 1, { rest: update })]],
  ['a note that is shared', 0, update => [messageOf(4, 1, update)]],
  [
    'a note that the older editor shares',
    0,
    update => [hello, messageOf(8, JSON.stringify({ type: 'create' }), update)],
  ],
];

test.each(ways)('%s reaches who is there, who comes later, and who comes back', async (_, protocol, send) => {
  const { rooms, enter } = await startRelay();
  const doc = new Y.Doc();
  doc.getMap('threads').set('t', new Y.Map([['text', 'kept']]));
  const [writer, reader] = [await enter(), await enter()];
  const there = follow(reader, protocol);
  for (const message of send(Y.encodeStateAsUpdate(doc))) writer.send(message);
  // `audit` sets field 7 on each thread that lacks it, so those who follow the comments see one
  // field more than was sent.
  const isIn = (seen: Y.Doc) =>
    expect
      .poll(() => seen.getMap('threads').toJSON())
      .toEqual({ t: { text: 'kept', ...(protocol && { 7: expect.anything() }) } });
  await isIn(there);
  const later = await enter();
  await isIn(follow(later, protocol));
  for (const socket of [writer, reader, later]) socket.close();
  // Once the room is gone, the one who comes back is served from the file, not from memory.
  await expect.poll(() => rooms.size).toBe(0);
  const back = await enter();
  await isIn(follow(back, protocol));
  back.close();
});
