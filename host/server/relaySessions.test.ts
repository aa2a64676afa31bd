/*
 * Runs a room's server over a real WebSocket and checks that a "saved" answer comes only when the
 * change it counts can be read back from the note's file. The client says hello, then sends forty
 * pairs of a change and a request to confirm it. The wrapped `writeFile` makes writing slow and
 * lets one write fail, while the message listener reads the file at the moment each answer
 * arrives.
 */
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import * as decoding from 'lib0/decoding';
import * as encoding from 'lib0/encoding';
import { expect, onTestFinished, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import * as Y from 'yjs';
import { NotesFolder } from './notesFolder.mjs';
import { serveRooms } from './relay.mjs';

const request = (content: object) =>
  encoding.encode(frame => {
    encoding.writeVarUint(frame, 8);
    encoding.writeVarString(frame, JSON.stringify(content));
    encoding.writeVarUint8Array(frame, new Uint8Array());
  });

/**
 * Each change comes from a new document, so the forty are concurrent insertions at the start of
 * the text. Their order after merging isn't fixed, which is why the test looks for `[7]` anywhere
 * in the text.
 */
const changeThatWrites = (text: string) =>
  encoding.encode(frame => {
    const doc = new Y.Doc();
    doc.getText().insert(0, text);
    encoding.writeVarUint(frame, 0);
    encoding.writeVarUint(frame, 2);
    encoding.writeVarUint8Array(frame, Y.encodeStateAsUpdate(doc));
  });

test('who is told that a change is saved finds it in the file, however slow or full the disk is', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const notes = new NotesFolder(mkdtempSync(path.join(tmpdir(), 'relay-')));
  const { guid } = await notes.create({});
  const { writeFile } = notes;
  let writes = 0;
  vi.spyOn(notes, 'writeFile').mockImplementation(async (file, content) => {
    writes++;
    // Changes come about 20 ms apart, so several arrive while one write of 100 ms is still under
    // way.
    await pause(100);
    // This write fails before it touches the file, so what it should have held has to reach the
    // disk by a later one.
    if (writes === 2) throw new Error('the disk is full');
    return writeFile.call(notes, file, content);
  });
  const server = createServer();
  serveRooms(server, notes, () => true);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const socket = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}/rooms/${guid}/s/t`);
  onTestFinished(() => {
    errors.mockRestore();
    socket.close();
    server.close();
  });
  await once(socket, 'open');

  const savedText = () => {
    const file = notes.sharedFile(guid);
    const doc = new Y.Doc();
    // Before the first finished write there may be no file. The text is then empty, and an answer
    // that came so early lands in `missing`.
    if (existsSync(file))
      Y.applyUpdate(
        doc,
        decoding.readVarUint8Array(decoding.createDecoder(new Uint8Array(readFileSync(file)))),
      );
    return doc.getText().toString();
  };
  const told: number[] = [];
  const missing: string[] = [];
  socket.on('message', message => {
    const reader = decoding.createDecoder(new Uint8Array(message as Buffer));
    if (decoding.readVarUint(reader) !== 8) return;
    const { type, count } = JSON.parse(decoding.readVarString(reader));
    if (type !== 'saved') return;
    told.push(count);
    if (!savedText().includes(`[${count}]`)) missing.push(`${count} after ${writes} writes`);
  });
  socket.send(request({ type: 'hello', userID: '7', name: 'Ann' }));
  for (let count = 0; count < 40; count++) {
    socket.send(changeThatWrites(`[${count}]`));
    socket.send(request({ type: 'confirm', count }));
    await pause(20);
  }
  // The exact list also rules out answers that are lost, repeated or out of order.
  await expect.poll(() => told).toEqual(Array.from({ length: 40 }, (_, count) => count));
  expect(missing).toEqual([]);
  expect(errors).toHaveBeenCalledOnce();
});
