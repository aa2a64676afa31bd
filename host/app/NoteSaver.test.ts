import { AsyncLocalStorage } from 'node:async_hooks';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { NotesFolder } from '../server/notesFolder.mjs';
import { createHostServer } from '../server/server.mjs';

/** Whether a tab is gone: its requests, timers and writes to the storage then come to nothing. */
interface Tab {
  isClosed: boolean;
}
const tabs = new AsyncLocalStorage<Tab>();
const isGone = () => tabs.getStore()?.isClosed === true;
const never = new Promise<never>(() => {});

/** What the server does with a request: the last two have it on the disk when the window hears nothing of it. */
type Fault = 'none' | 'refuses' | 'is late' | 'answers nobody' | 'is late and answers nobody';
let fault: Fault = 'none';

const stored = new Map<string, string>();
const storage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void (isGone() || stored.set(key, value)),
  removeItem: (key: string) => void (isGone() || stored.delete(key)),
};
vi.stubGlobal(
  'localStorage',
  new Proxy(storage, {
    ownKeys: () => [...stored.keys()],
    getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
  }),
);
// Its next try comes sooner here.
vi.stubGlobal('window', { setTimeout: (run: () => void) => setTimeout(run, 5) });

const notes = new NotesFolder(path.join(mkdtempSync(path.join(tmpdir(), 'saver-')), 'notes'));
await notes.prepare(mkdtempSync(path.join(tmpdir(), 'none-')));
const server = createHostServer({ app: '', pages: '', notes });
await once(server.listen(0, '127.0.0.1'), 'listening');
const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
const { fetch } = globalThis;
const pause = (time: number) => new Promise(resolve => setTimeout(resolve, time));

vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
  if (isGone()) return never;
  const now = fault;
  if (now === 'refuses') return new Response('the disk is full', { status: 500 });
  if (now.startsWith('is late')) await pause(8);
  const answer = await fetch(origin + address, options);
  if (now.endsWith('answers nobody')) throw new TypeError('Failed to fetch');
  return isGone() ? never : answer;
});

const { NoteSaver } = await import('./NoteSaver');

const events = { saved() {}, copied() {}, notSaved() {}, recovered() {} };

/** A tab of the app with the note open, in which somebody writes on. */
class Writer implements Tab {
  isClosed = false;
  saver?: InstanceType<typeof NoteSaver>;

  run<Result>(act: () => Result): Result {
    return tabs.run(this, act);
  }

  open(guid: string): Promise<void> {
    return this.run(async () => {
      await NoteSaver.recover(events);
      this.saver = new NoteSaver(await notes.read(guid), events);
    });
  }

  write(text: string): void {
    const { saver } = this;
    if (saver) this.run(() => void saver.save({ vqml: saver.note.vqml + text }));
  }

  close(): void {
    this.run(() => this.saver?.flush());
    // What it had sent by then still arrives.
    this.isClosed = true;
  }
}

const step = fc.record({
  tab: fc.nat(1),
  act: fc.constantFrom('write', 'write', 'wait', 'come back'),
  fault: fc.constantFrom<Fault>(
    'none',
    'none',
    'none',
    'none',
    'refuses',
    'is late',
    'answers nobody',
    'is late and answers nobody',
  ),
});

test('whatever windows and server do, each text is in some note in the end', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 16, size: 'max' }), async steps => {
      fault = 'none';
      stored.clear();
      for (const { guid } of await notes.list()) await notes.remove(guid);
      const { guid } = await notes.create({ title: 'Bees', vqml: '' });
      const open: Writer[] = [];
      for (let i = 0; i < 2; i++) {
        open.push(new Writer());
        await open[i].open(guid);
      }
      for (const [number, { tab, act, fault: next }] of steps.entries()) {
        fault = next;
        if (act === 'write') open[tab].write(`[${number}]`);
        else if (act === 'wait') await pause(12);
        else {
          open[tab].close();
          open[tab] = new Writer();
          await open[tab].open(guid);
        }
      }
      for (const writer of open) writer.close();
      await pause(10);
      fault = 'none';
      await new Writer().open(guid);
      const texts = (await notes.list()).map(({ vqml }) => vqml).join();
      const written = steps.flatMap(({ act }, number) => (act === 'write' ? [`[${number}]`] : []));
      expect(written.filter(text => !texts.includes(text))).toEqual([]);
    }),
    { seed: Number(process.env.VITE_SEED ?? 1), numRuns: 80 },
  );
}, 120_000);

test('a change made in the very turn in which a write ends is saved too', async () => {
  fault = 'none';
  const { guid } = await notes.create({ vqml: '' });
  for (let turns = 0; turns < 8; turns++) {
    let isWritten = false;
    const writeAgain = async () => {
      if (isWritten) return;
      isWritten = true;
      for (let turn = 0; turn < turns; turn++) await null;
      saver.save({ vqml: `after ${turns}` });
    };
    const saver = new NoteSaver(await notes.read(guid), { ...events, recovered: writeAgain });
    await saver.save({ vqml: `before ${turns}` });
    await expect.poll(async () => (await notes.read(guid)).vqml).toBe(`after ${turns}`);
  }
});
