import { once } from 'node:events';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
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
  async function enter() {
    const socket = new WebSocket(
      `ws://127.0.0.1:${(server.address() as AddressInfo).port}/rooms/${guid}/s/t`,
    );
    await once(socket, 'open');
    return socket;
  }
  return { notes, guid, rooms, errors, enter };
}

function updateWith(text: string): Uint8Array {
  const doc = new Y.Doc();
  doc.getText().insert(0, text);
  return encoding.encode(frame => {
    encoding.writeVarUint(frame, 0);
    encoding.writeVarUint(frame, 2);
    encoding.writeVarUint8Array(frame, Y.encodeStateAsUpdate(doc));
  });
}

test('a room outlives a faulty frame and a failed write, and goes when it is empty and saved', async () => {
  const { notes, guid, rooms, errors, enter } = await startRelay();
  vi.spyOn(notes, 'writeFile').mockRejectedValueOnce(new Error('the disk is full'));
  const socket = await enter();
  socket.send(updateWith('kept'));
  socket.send(Uint8Array.of(0, 2, 200));
  await once(socket, 'close');
  await expect.poll(() => rooms.size).toBe(0);
  expect(errors).toHaveBeenCalledOnce();

  const again = await enter();
  expect(rooms.get(guid).note.getText().toString()).toBe('kept');
  again.close();
});

test('nobody enters a room whose file is unreadable', async () => {
  const { notes, guid, rooms, enter } = await startRelay();
  writeFileSync(path.join(notes.folder, `${guid}.shared`), Uint8Array.of(200));
  await expect(enter()).rejects.toThrow('500');
  expect(rooms.size).toBe(0);
});
