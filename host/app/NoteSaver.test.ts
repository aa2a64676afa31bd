/*
 * Drives NoteSaver against a real server on a temporary folder, with the browser's storage, timer
 * and fetch replaced. Each simulated tab runs its code inside an AsyncLocalStorage context, by
 * which the replacements know whose call it is and fall silent once that tab is closed. The
 * storage, the notes and the current fault are shared by all tabs, so the tests reset what an
 * earlier run has left. Two tests go through random steps; the other two fix a narrow timing and
 * the messages about copies.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import type { Note } from '../programs/program';
import { NotesFolder } from '../server/notesFolder.mjs';
import { createHostServer } from '../server/server.mjs';

/** Whether a tab is gone: its requests, timers and writes to the storage then come to nothing. */
interface Tab {
  isClosed: boolean;
}
/**
 * The context follows awaits and timers, so work that a tab began long ago still finds its own tab
 * object, and sees when that is marked as closed.
 */
const tabs = new AsyncLocalStorage<Tab>();
/**
 * Outside of a tab there is no store, and the call counts as one of an open window.
 */
const isGone = () => tabs.getStore()?.isClosed === true;
/**
 * Code that awaits this gets neither an answer nor an error, so a closed tab stops at its next
 * request.
 */
const never = new Promise<never>(() => {});

/** What the server does with a request: the last two have it on the disk when the window hears nothing of it. */
type Fault = 'none' | 'refuses' | 'is late' | 'answers nobody' | 'is late and answers nobody';
/**
 * Holds for every tab, and is read when a request starts: a retry of an earlier write meets the
 * fault of the step that runs by then.
 */
let fault: Fault = 'none';

/**
 * Outlives the tabs, as a browser's storage does: what one leaves behind, the next can recover.
 */
const stored = new Map<string, string>();
const storage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void (isGone() || stored.set(key, value)),
  removeItem: (key: string) => void (isGone() || stored.delete(key)),
};
vi.stubGlobal(
  'localStorage',
  new Proxy(storage, {
    // Without this, listing the keys would give the three method names instead of what is stored.
    ownKeys: () => [...stored.keys()],
    // Object.keys leaves out a key without an enumerable descriptor. It must be configurable too,
    // as a proxy may not report a fixed property that its target lacks.
    getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
  }),
);
// Its next try comes sooner here.
vi.stubGlobal('window', { setTimeout: (run: () => void) => setTimeout(run, 5) });

const notes = new NotesFolder(path.join(mkdtempSync(path.join(tmpdir(), 'saver-')), 'notes'));
await notes.prepare(mkdtempSync(path.join(tmpdir(), 'none-')));
const server = createHostServer({ app: '', pages: '', notes });
// Port 0 lets the system choose a free one, which is known once the server listens.
await once(server.listen(0, '127.0.0.1'), 'listening');
const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
/**
 * Taken before the stub replaces it, which would otherwise call itself.
 */
const { fetch } = globalThis;
const pause = (time: number) => new Promise(resolve => setTimeout(resolve, time));

vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
  if (isGone()) return never;
  // Kept for the whole request, since the next step may set another fault while this one waits.
  const now = fault;
  if (now === 'refuses') return new Response('the disk is full', { status: 500 });
  // Covers both late faults. A tab may close during these 8 ms, and its request is still sent
  // afterwards, perhaps when the next tab has already read the note.
  if (now.startsWith('is late')) await pause(8);
  const answer = await fetch(origin + address, options);
  // Thrown after the server has answered: the text can be on the disk while the sender takes the
  // write for failed and repeats it.
  if (now.endsWith('answers nobody')) throw new TypeError('Failed to fetch');
  return isGone() ? never : answer;
});

/**
 * Imported after the stubs are in place, so that whatever the modules take from the globals as
 * they load is already replaced.
 */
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
      // Comes before the read, so that the saver starts from a note that already has the recovered
      // text.
      await NoteSaver.recover(events);
      this.saver = new NoteSaver(await notes.read(guid), events);
    });
  }

  write(text: string): void {
    const { saver } = this;
    // Appends to the saver's own note, which includes what isn't saved yet. Nobody waits for the
    // save, so later steps can overlap with it.
    if (saver) this.run(() => void saver.save({ vqml: saver.note.vqml + text }));
  }

  close(): void {
    // Has to come before the tab is marked as closed, or the storage would drop the draft and the
    // last request would not be sent.
    this.run(() => this.saver?.flush());
    // What it had sent by then still arrives.
    this.isClosed = true;
  }
}

/**
 * Repeated values weigh more: half of the steps write, and half have no fault.
 */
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
        // The brackets keep the marks apart: "[1]" is not found within "[11]".
        if (act === 'write') open[tab].write(`[${number}]`);
        else if (act === 'wait') await pause(12);
        else {
          open[tab].close();
          open[tab] = new Writer();
          await open[tab].open(guid);
        }
      }
      for (const writer of open) writer.close();
      // Longer than the 8 ms that a late request is held back, so those of the closed tabs go out
      // before the last tab recovers the drafts.
      await pause(10);
      fault = 'none';
      await new Writer().open(guid);
      const texts = (await notes.list()).map(({ vqml }) => vqml).join();
      const written = steps.flatMap(({ act }, number) => (act === 'write' ? [`[${number}]`] : []));
      // A text may be there twice, in the note and in a copy; what counts is that none is lost.
      expect(written.filter(text => !texts.includes(text))).toEqual([]);
    }),
    { seed: Number(process.env.VITE_SEED ?? 1), numRuns: 80 },
  );
}, 120_000);

test('a change made in the very turn in which a write ends is saved too', async () => {
  fault = 'none';
  const { guid } = await notes.create({ vqml: '' });
  // With 0 turns the change comes before the write loop checks again, with 1 after that check but
  // before `writing` is cleared. More turns go past that gap.
  for (let turns = 0; turns < 8; turns++) {
    let isWritten = false;
    const writeAgain = async () => {
      // Each successful write reports `recovered`, the second one too, and only the first may lead
      // to another change.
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

const aloneStep = fc.record({
  act: fc.constantFrom('write', 'write', 'rename', 'wait', 'lose the others', 'find the others', 'come back'),
  fault: fc.constantFrom<Fault>('none', 'none', 'refuses', 'is late', 'answers nobody'),
});

test('one window writes its note, never a copy, says what is true, and leaves nothing in the browser', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(aloneStep, { minLength: 2, maxLength: 12, size: 'max' }), async steps => {
      fault = 'none';
      stored.clear();
      for (const { guid } of await notes.list()) await notes.remove(guid);
      const { guid } = await notes.create({ title: 'Bees', vqml: '' });
      let told: string[] = [];
      const listener = {
        // A guid that differs from the former one means that the text went into a copy, which one
        // window alone must not cause.
        saved: (note: Note, former: string) => void (note.guid === former || told.push('another note')),
        copied: () => void told.push('copied'),
        notSaved: () => void told.push('not saved'),
        recovered: () => void told.push('recovered'),
      };
      const open = async () => {
        expect(await NoteSaver.recover(listener), 'whether all is recovered').toBe(true);
        expect([...stored.keys()], 'left of closed windows').toEqual([]);
        return new NoteSaver(await notes.read(guid), listener);
      };
      let tab: Tab = { isClosed: false };
      let saver = await open();
      // What the note should hold after the steps so far, compared with the disk whenever a save
      // claims success.
      const wanted = { title: 'Bees', vqml: '' };
      let isConnected = true;
      let isDisturbed = false;
      const connect = (is: boolean) => {
        isConnected = is;
        tabs.run(tab, () => saver.setConnected(is));
      };
      const isOnDisk = async () => {
        const { title, vqml } = await notes.read(guid);
        return title === wanted.title && vqml === wanted.vqml;
      };
      for (const [number, { act, fault: next }] of steps.entries()) {
        fault = next;
        // Lateness is no excuse, as it only delays the answer. The excuse lasts until a save
        // succeeds, since an earlier failure can still be under way.
        isDisturbed ||= !isConnected || next === 'refuses' || next === 'answers nobody';
        if (act === 'write' || act === 'rename') {
          const field = act === 'write' ? 'vqml' : 'title';
          wanted[field] += `[${number}]`;
          const isSaved = await tabs.run(tab, () => saver.save({ [field]: wanted[field] }));
          // A try of the step before can still be under way.
          if (!isSaved) expect(isDisturbed, 'a reason not to save').toBe(true);
          isDisturbed &&= !isSaved;
          if (isSaved) expect(await isOnDisk(), 'saved as said').toBe(true);
          expect(told.at(-1)).toBe(isSaved ? 'recovered' : 'not saved');
        } else if (act === 'wait') await pause(12);
        else if (act === 'come back') {
          // A flush while cut off would leave a draft without a write, which recovery turns into a
          // copy.
          connect(true);
          expect(
            tabs.run(tab, () => saver.flush()),
            'whether the text is safe',
          ).toBe(true);
          tab.isClosed = true;
          fault = 'none';
          // A new object, so that the old tab's timers and requests stay silent.
          tab = { isClosed: false };
          saver = await open();
          expect(await isOnDisk(), 'recovered').toBe(true);
        } else connect(act === 'find the others');
      }
      fault = 'none';
      connect(true);
      // By itself, and only once.
      await expect.poll(isOnDisk).toBe(true);
      await expect.poll(() => tabs.run(tab, () => saver.save())).toBe(true);
      expect([...stored.keys()], 'left in the browser').toEqual([]);
      expect(told.filter(each => /another|copied/.test(each))).toEqual([]);
      expect(await notes.list()).toHaveLength(1);
      told = [];
      // The values equal those of the note, so nothing counts as changed, and neither a write nor
      // an event follows.
      await tabs.run(tab, () => saver.save(wanted));
      tab.isClosed = true;
      expect(told, 'nothing new is not written').toEqual([]);
    }),
    { seed: Number(process.env.VITE_SEED ?? 1), numRuns: 40 },
  );
}, 120_000);

// Being cut off is tried with closing alone: an open tab keeps the text and tries again instead of
// making a copy.
test.each([
  ['changed', 'save', '“Bees” was changed in another window. What you wrote is in “Bees (copy)”.'],
  ['deleted', 'save', '“Bees” was deleted in another window. What you wrote is in “Bees (copy)”.'],
  ['changed', 'close', '“Bees” was changed in another window. What you wrote is in “Bees (copy)”.'],
  ['deleted', 'close', '“Bees” was deleted in another window. What you wrote is in “Bees (copy)”.'],
  [
    'cut off',
    'close',
    '“Bees” is shared, and was closed without a connection. What you wrote is in “Bees (copy)”.',
  ],
])(
  'a note that was %s meanwhile: on %s the text goes into a copy, which is told',
  async (change, end, message) => {
    fault = 'none';
    stored.clear();
    for (const { guid } of await notes.list()) await notes.remove(guid);
    const { guid } = await notes.create({ title: 'Bees', vqml: 'old' });
    const told: unknown[] = [];
    const listener = {
      ...events,
      saved: (note: Note, former: string) => void told.push([note.title, note.vqml, former === guid]),
      copied: (text: string) => void told.push(text),
    };
    const tab: Tab = { isClosed: false };
    const saver = new NoteSaver(await notes.read(guid), listener);
    // Another saver has its own writer id and moves the note on, so the first one's write starts
    // from an outdated version.
    if (change === 'changed') await new NoteSaver(await notes.read(guid), events).save({ vqml: 'theirs' });
    else if (change === 'deleted') await notes.remove(guid);
    else saver.setConnected(false);
    if (end === 'save') expect(await saver.save({ vqml: 'mine' })).toBe(true);
    else {
      // Keeps the text off the disk, so that the draft in the storage is all that recovery has.
      fault = 'refuses';
      tabs.run(tab, () => {
        void saver.save({ vqml: 'mine' });
        saver.flush();
      });
      tab.isClosed = true;
      // Recovery may take only keys with the draft prefix, and must leave this one.
      stored.set('another program', 'x');
      fault = 'none';
      expect(await NoteSaver.recover(listener)).toBe(true);
      expect([...stored.keys()]).toEqual(['another program']);
    }
    // The copy is announced before it is reported as saved, and `former` still names the original
    // note.
    expect(told.slice(0, 2)).toEqual([message, ['Bees (copy)', 'mine', true]]);
    const texts = (await notes.list()).map(({ vqml }) => vqml).sort();
    // The note that was cut off has no entry here and takes the fallback: the original stays as it
    // was, beside the copy.
    expect(texts).toEqual({ changed: ['mine', 'theirs'], deleted: ['mine'] }[change] ?? ['mine', 'old']);
  },
);
